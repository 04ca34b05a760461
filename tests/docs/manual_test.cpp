// The manual keeps up with the program: it has every word that a card reader knows and every dataset of the
// solution, and its links lead somewhere.
//
// Many tables of cards exist only while their block is read, so the words are taken from the source: every
// text in capitals in a file that reads cards, or in a header, where the tables of choice words stand.
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <set>
#include <utility>

#include "base/card_choices.h"
#include "output/solution/solution_datasets.h"
#include "state/output_state.h"
#include "state/wind_state.h"
#include "support/program_run.h"

namespace kor {
namespace {

namespace fs = std::filesystem;
using words = std::set<std::string>;

constexpr std::string_view card_letters = "ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789_-";

bool is_card_letter(char c) { return card_letters.find(c) != card_letters.npos; }

std::vector<fs::path> files_below(const fs::path& folder) {
    std::vector<fs::path> files;
    for (const auto& entry : fs::recursive_directory_iterator(folder))
        if (entry.is_regular_file()) files.push_back(entry.path());
    return files;
}

// The runs of card letters in the pieces between backticks.
words words_of_page(const std::string& page) {
    words found;
    std::string word;
    bool quoted = false;
    for (const char c : page) {
        if (quoted && is_card_letter(c)) {
            word += c;
            continue;
        }
        if (!word.empty()) found.insert(std::exchange(word, ""));
        if (c == '`') quoted = !quoted;
    }
    return found;
}

std::string without_comments(std::string source) {
    for (std::size_t at = 0; (at = source.find("// ", at)) != source.npos;)
        source.erase(at, source.find('\n', at) - at);
    return source;
}

// A name's beginning or end is enough where the reader looks no further, or builds its names from pieces.
words missing_words(const std::string& source, const words& manual) {
    words missing;
    for (std::size_t at = source.find('"'); at != source.npos; at = source.find('"', at + 1)) {
        const std::size_t end = source.find_first_not_of(card_letters, at + 1);
        if (end == source.npos || source[end] != '"') continue;
        const std::string word = source.substr(at + 1, end - at - 1);
        if (word.size() < 2 || word.find_first_not_of("0123456789_-") == word.npos) continue;
        const bool is_piece = std::string_view(source).substr(0, at).ends_with("s_with(") ||
                              word.front() == '_' || word.back() == '_';
        const auto holds_it = [&](const std::string& known) { return known.find(word) != known.npos; };
        if (is_piece ? std::ranges::none_of(manual, holds_it) : !manual.contains(word)) missing.insert(word);
    }
    return missing;
}

bool reads_cards(const fs::path& file, const std::string& source) {
    if (file.parent_path().filename() == "datafile") return false;
    const auto uses = [&](const char* name) { return source.find(name) != source.npos; };
    return file.extension() == ".h" || uses("card_table") || uses("card_entry") || uses("card_choice") ||
           uses("card_read") || uses("text_stream& cards");
}

TEST(Manual, AWordWithoutItsPageIsNoticed) {
    const std::string source = R"(table = {value_card({"OLD", "NEW-2"}, x), {{"IN_PROSE", "BLOCK"}, take}};
        if (word.starts_with("LAG") || word.ends_with("_END") || word == "OL") say("Some TEXT", "12");)";
    EXPECT_EQ(missing_words(source, words_of_page("`OLD` IN_PROSE, `LAGRANGIAN` and `BLOCK_END 3`")),
              (words{"BLOCK", "IN_PROSE", "NEW-2", "OL"}));
}

TEST(Manual, HasEveryWordOfTheCardReaders) {
    words manual;
    for (const fs::path& page : files_below(source_folder() / "docs/cards"))
        manual.merge(words_of_page(read_text_file(page)));
    std::size_t checked = 0;
    for (const fs::path& file : files_below(source_folder() / "src")) {
        const std::string source = without_comments(read_text_file(file));
        if (!reads_cards(file, source)) continue;
        checked += missing_words(source, {}).size();
        std::string missing;
        for (const std::string& word : missing_words(source, manual)) missing += " " + word;
        EXPECT_EQ(missing, "") << "of " << file << " stand on no page of docs/cards, in backticks";
    }
    EXPECT_GT(checked, 1000u);  // the search still finds the readers
}

// Percentiles and size classes have a row for all of them.
TEST(Manual, HasEveryDatasetOfTheSolution) {
    const std::string page = read_text_file(source_folder() / "docs/files/solution.md");
    for (const bool gridded_wind : {false, true}) {
        wind.wind_field_on = gridded_wind;
        for (int group = 1; group <= output_group_count; ++group)
            for (const dataset_row& row : solution_datasets(group))
                EXPECT_TRUE(group == group_bedcomp || page.find("`" + row.name + "`") != page.npos)
                    << row.name << " is not in docs/files/solution.md";
    }
    wind.wind_field_on = false;
}

TEST(Manual, LinksLeadToFilesAndTheIndexHasEveryPage) {
    const fs::path docs = source_folder() / "docs";
    const std::string index = read_text_file(docs / "README.md");
    for (const fs::path& page : files_below(docs)) {
        if (page.extension() != ".md") continue;
        const std::string name = page.lexically_relative(docs), text = read_text_file(page);
        EXPECT_TRUE(name == "README.md" || index.find("(" + name + ")") != index.npos)
            << name << " is not in docs/README.md";
        for (std::size_t at = text.find("]("); at != text.npos; at = text.find("](", at + 1)) {
            const std::string target = text.substr(at + 2, text.find_first_of("#)", at) - at - 2);
            EXPECT_TRUE(fs::exists(page.parent_path() / target)) << name << " links to " << target;
        }
    }
}

}  // namespace
}  // namespace kor
