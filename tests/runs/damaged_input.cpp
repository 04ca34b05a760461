#include "damaged_input.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <random>

namespace kor {

namespace {

class damager {
  public:
    explicit damager(unsigned seed) : random_(seed) {}

    // Damages one file and tells how.
    std::string damage(input_files& files, std::size_t which) {
        std::string& content = files[which].content;
        if (content.find('\0') == std::string::npos && below(4) != 0) return damage_text(content);
        const std::size_t at = below(content.size());
        switch (below(10)) {
            case 0:
                content.clear();
                return "emptied";
            case 1:
            case 2:
                content.resize(at);
                return "cut after " + std::to_string(at) + " bytes";
            case 3: {
                const std::size_t other = (which + 1 + below(files.size() - 1)) % files.size();
                content = files[other].content;
                return "replaced by " + files[other].name;
            }
            case 4:
            case 5: {
                const std::size_t length = std::min(content.size() - at, std::size_t{1} << below(10));
                const char filler = below(2) == 0 ? '\0' : '\xff';
                std::fill_n(content.begin() + std::ptrdiff_t(at), length, filler);
                return std::to_string(length) + " bytes overwritten after " + std::to_string(at);
            }
            default:
                content[at] = char(below(256));
                return "byte " + std::to_string(at) + " changed to " +
                       std::to_string(static_cast<unsigned char>(content[at]));
        }
    }

  private:
    std::size_t below(std::size_t n) { return random_() % n; }

    std::string damage_text(std::string& text) {
        const std::size_t at = below(text.size());
        const std::size_t start = at == 0 ? 0 : text.rfind('\n', at - 1) + 1;
        const std::size_t end = std::min(text.find('\n', at), text.size() - 1) + 1;
        const std::string line = text.substr(start, end - start);
        switch (below(8)) {
            case 0:
                text.erase(start, end - start);
                return "without the line " + line;
            case 1:
                text.insert(start, line);
                return "twice the line " + line;
            default:
                return replace_word(text, start, end);
        }
    }

    std::string replace_word(std::string& text, std::size_t start, std::size_t end) {
        static constexpr std::array words = {
            "0",     "-1",        "1",   "2147483647", "-2147483648", "99999999999", "1e9", "1e38",
            "-1e38", "1e-30",     "NaN", "Infinity",   "word",        "\"",          "/",   ",,",
            "7*3",   "9999999*0", "",    "0.001",      "-0.5",        "1000"};
        std::vector<std::pair<std::size_t, std::size_t>> found;
        for (std::size_t at = start; at < end;) {
            const std::size_t first = text.find_first_not_of(" \n", at);
            if (first >= end) break;
            at = std::min(text.find_first_of(" \n", first), end);
            found.emplace_back(first, at - first);
        }
        if (found.empty()) return "unchanged";
        const auto [at, length] = found[below(found.size())];
        const std::string word = words[below(words.size())], old = text.substr(at, length);
        text.replace(at, length, word);
        const std::size_t from = text.rfind('\n', at) + 1;
        return old + " changed to " + word + " in " + text.substr(from, text.find('\n', from) - from);
    }

    std::mt19937 random_;
};

// The limit is on the processor's time, which does not depend on what else the computer does.
constexpr int out_of_time = 128 + SIGXCPU;

// The sanitizers reserve addresses without end, so a limit of them holds for the normal program only. They
// would also find fault with how HDF5 reads a damaged file's texts.
#ifdef __SANITIZE_ADDRESS__
constexpr const char* limits =
    "ulimit -c 0 && ulimit -St 60 && ASAN_OPTIONS=replace_str=0 OMP_NUM_THREADS=1 ";
#else
constexpr const char* limits = "ulimit -c 0 && ulimit -St 10 && ulimit -v 1000000 && OMP_NUM_THREADS=1 ";
#endif

int setting(const char* name, int otherwise) {
    const char* value = std::getenv(name);
    return value ? std::atoi(value) : otherwise;
}

}  // namespace

input_files read_files(const temp_folder& folder) {
    input_files files;
    for (const auto& entry : std::filesystem::directory_iterator(folder.path()))
        files.push_back({entry.path().filename().string(), read_text_file(entry.path().string())});
    std::sort(files.begin(), files.end(),
              [](const input_file& a, const input_file& b) { return a.name < b.name; });
    return files;
}

std::string without_line(std::string text, const std::string& start) {
    const std::size_t at = text.find("\n" + start);
    return text.erase(at, text.find('\n', at + 1) - at);
}

program_run run_case(const std::string& cards, const input_files& files) {
    const temp_folder folder;
    for (const input_file& file : files) folder.write(file.name, file.content);
    return run_kor(folder, cards, "", limits);
}

bool contains(const std::string& text, std::string_view part) { return text.find(part) != std::string::npos; }

// A run may finish; one that stops must name a file or speak of the flow. Damaged cards may ask for anything,
// also for a long run: there, it is enough that the message is no bare text of an exception.
bool ended_well(const program_run& run, const input_files& files, const input_file& damaged) {
    const bool cards = damaged.name.ends_with(".korcards");
    if (run.status == 0) return true;
    if (run.status == out_of_time) return cards && contains(run.console, "ntime= ");
    const std::size_t at = run.console.find("\nERROR: ");
    if (run.status != 1 || at == std::string::npos || contains(run.console, "Sanitizer")) return false;
    const std::string message = run.console.substr(at);
    if (cards) return !contains(message, "::") && !contains(message, "ERROR: sto");
    return contains(message, "Model is divergent") || contains(message, "EC2001") ||
           std::any_of(files.begin(), files.end(),
                       [&](const input_file& file) { return contains(message, file.name); });
}

void expect_damage_is_survived(const std::string& cards, const input_files& files) {
    const int runs = setting("KOR_DAMAGED_RUNS", 3);
    static damager damager(unsigned(setting("KOR_DAMAGE_SEED", 1)));
    const program_run whole = run_case(cards, files);
    ASSERT_EQ(whole.status, 0) << whole.console;
    for (std::size_t which = 0; which < files.size(); ++which)
        for (int n = 0; n < runs; ++n) {
            input_files damaged = files;
            const std::string what = files[which].name + " " + damager.damage(damaged, which);
            const program_run run = run_case(cards, damaged);
            if (!ended_well(run, files, files[which]))
                ADD_FAILURE() << what << "\nstatus " << run.status << "\n"
                              << run.console.substr(run.console.size() -
                                                    std::min<std::size_t>(run.console.size(), 1500));
        }
}

}  // namespace kor
