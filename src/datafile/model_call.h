#pragma once

#include <string>
#include <type_traits>

#include "base/crash_report.h"
#include "datafile/handle.h"

// The calls that the models make. Each library operation zlSomeWords has its twin zelb_some_words, an object
// of one line made from the operation itself: it takes the same arguments as plain strings and containers,
// cuts the trailing blanks of texts and stores the operation's result in one more argument, the status.

namespace kor {

// A text as a model holds it, maybe padded with blanks.
class model_text {
  public:
    template <class Text>
    requires std::is_convertible_v<const Text&, std::string> model_text(const Text& text) : text_(text) {
        text_.resize(text_.find_last_not_of(' ') + 1);
        text_.resize(text_.find('\0') == std::string::npos ? text_.size() : text_.find('\0'));
    }
    operator const std::string&() const { return text_; }

  private:
    std::string text_;
};

// The first element of an array, given as a pointer or as any container that lies in one piece.
template <class T>
class model_array {
  public:
    model_array(T* first) : first_(first) {}
    template <class Container>
    requires requires(Container& c) { static_cast<T*>(c.data()); }
    model_array(Container&& values) : first_(values.data()) {}
    operator T*() const { return first_; }

  private:
    T* first_;
};

// Where a new identifier goes: a plain variable or a handle that closes itself.
class model_handle_out {
  public:
    model_handle_out(zl_id& id) : id_(id) {}
    template <auto close>
    model_handle_out(zl_handle<close>& handle) : id_(handle.out()) {}
    operator zl_id&() const { return id_; }

  private:
    zl_id& id_;
};

template <class T>
struct model_argument {
    using type = T;
};
template <>
struct model_argument<const std::string&> {
    using type = const model_text&;
};
template <class T>
struct model_argument<T*> {
    using type = model_array<T>;
};
template <>
struct model_argument<zl_id&> {
    using type = model_handle_out;
};

template <auto operation, class Signature = decltype(operation)>
struct model_call;
template <auto operation, class... Arguments>
struct model_call<operation, zl_id (*)(Arguments...)> {
    void operator()(typename model_argument<Arguments>::type... arguments, zl_id& status) const {
        const crash_report over_file;
        status = operation(arguments...);
    }
};

}  // namespace kor
