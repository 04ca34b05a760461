#include "base/card_values.h"

#include <gtest/gtest.h>

#include <functional>

#include "base/files.h"
#include "support/fatal_message.h"
#include "support/temp_folder.h"

namespace kor {
namespace {

// A stream that stands behind its first line, as a card reader finds it.
text_stream card(const std::string& text) {
    text_stream cards = text_stream::from_text(text, "case.korcards");
    std::string_view line;
    cards.next_line(line);
    return cards;
}

TEST(CardValues, RealNumbersComeInTheTargetUnit) {
    const struct {
        const char *line, *default_unit, *target_unit;
        float value;
    } cases[] = {
        {"N 0.025", "m", "m", 0.025f},  {"N 2 ! a remark", "days", "hours", 48},
        {"N 2 min", "days", "s", 120},  {"N 1 'ft'", "m", "m", 0.3048f},
        {"N -9999 m", "m", "m", -9999},
    };
    for (const auto& c : cases) {
        text_stream cards = card(c.line);
        EXPECT_FLOAT_EQ(card_read_real(cards, c.default_unit, c.target_unit), c.value) << c.line;
    }
    for (const char* line : {"N", "N -9999", "N abc", "N ,", "N ,, m", "N 1 furlong", "N 1 s"}) {
        text_stream cards = card(std::string(line) + "\n7 m");
        EXPECT_THROW(card_read_real(cards, "m", "m"), fatal_stop) << line;
    }
}

TEST(CardValues, SwitchesTakeOnAndOffOnly) {
    const struct {
        const char* line;
        bool before, after;
        int status;
    } cases[] = {{"N on", false, true, 0},     {"N ONE", false, true, 0}, {"N Offset", true, false, 0},
                 {"N TRUE", false, false, -2}, {"N 0", true, true, -2},   {"N", true, true, -1}};
    for (const auto& c : cases) {
        text_stream cards = card(c.line);
        bool flag = c.before;
        EXPECT_EQ(card_read_onoff(cards, flag), c.status) << c.line;
        EXPECT_EQ(flag, c.after) << c.line;
    }
}

TEST(CardValues, ACardWithoutItsValueLeavesTheNextOneAlone) {
    const auto next = [](text_stream& cards) {
        std::string_view line;
        cards.next_line(line);
        return std::string(line);
    };
    bool flag = false;
    text_stream switch_card = card("N\nBOUNDARY_BEGIN");
    EXPECT_EQ(card_read_onoff(switch_card, flag), -2);
    EXPECT_EQ(next(switch_card), "BOUNDARY_BEGIN");
    text_stream before_lookalike = card("N\nOFFSHORE_SED_TRANS_SCALE_FACTOR 2");
    flag = true;
    EXPECT_EQ(card_read_onoff(before_lookalike, flag), -2);
    EXPECT_TRUE(flag);
    EXPECT_EQ(next(before_lookalike), "OFFSHORE_SED_TRANS_SCALE_FACTOR 2");
    flag = false;
    text_stream split_card = card("N\nON\nBOUNDARY_BEGIN");
    EXPECT_EQ(card_read_onoff(split_card, flag), 0);
    EXPECT_TRUE(flag);
    EXPECT_EQ(next(split_card), "BOUNDARY_BEGIN");

    std::string word = "kept", path;
    text_stream text_card = card("N\nBOUNDARY_BEGIN");
    EXPECT_THROW(card_read(text_card, word), fatal_stop);
    text_stream dataset_card = card("N grid.h5\nBOUNDARY_BEGIN");
    EXPECT_THROW(card_read_dataset(dataset_card, "", "", word, path), fatal_stop);
}

TEST(CardValues, DatasetsAreFoundAsWrittenOrBesideTheCardFile) {
    const temp_folder folder;
    const std::string dir = folder.path().string() + "/";
    folder.write("grid.h5", "");
    folder.write("table.xys", "");
    std::string file, path;
    const auto read = [&](const char* line) {
        path = "kept";
        text_stream cards = card(line);
        card_read_dataset(cards, "none.h5", dir, file, path);
    };
    read("N Depth");
    EXPECT_EQ(file, "none.h5");
    EXPECT_EQ(path, "Depth");
    read("N grid.h5 'Root/Depth'");
    EXPECT_EQ(file, dir + "grid.h5");
    EXPECT_EQ(path, "Root/Depth");
    folder.write("GRID.H5", "");
    read("N GRID.H5 Depth");
    EXPECT_EQ(path, "Depth");
    read("N table.xys");
    EXPECT_EQ(file, dir + "table.xys");
    EXPECT_EQ(path, "kept");
    EXPECT_THROW(read("N absent.xys"), fatal_stop);

    // A file of the same bare name in the working directory is another case's. A name with a folder means
    // there what it means for an output.
    const temp_folder elsewhere;
    for (const char* name : {"table.xys", "data/tide.xys", "data/only.here.xys", "only.here.xys", "here.bid"})
        elsewhere.write(name, "");
    for (const char* name : {"strings.bid", "data/tide.xys", "data/strings.bid"}) folder.write(name, "");
    const std::filesystem::path before = std::filesystem::current_path();
    std::filesystem::current_path(elsewhere.path());
    folder.write("data/table.xys", "");
    for (const std::string name : {"table.xys", "data/table.xys"}) {
        read(("N '" + name + "'").c_str());
        EXPECT_EQ(file, dir + name);
    }
    for (const std::string name : {"only.here.xys", "data/only.here.xys", "data/tide.xys"}) {
        read(("N '" + name + "'").c_str());
        EXPECT_EQ(file, name);
    }
    for (const std::string name : {"strings.bid", "data/strings.bid", "here.bid"}) {
        text_stream string = card(("N '" + name + "' 1").c_str());
        int bid = 0;
        card_read_bid(string, dir, file, path, bid);
        EXPECT_EQ(file, name == "here.bid" ? name : dir + name);
    }
    std::filesystem::current_path(dir + "..");
    const std::string front = folder.path().filename().string() + "/";
    EXPECT_EQ(found_file("table.xys", front), front + "table.xys");
    folder.write(front + "table.xys", "");
    EXPECT_EQ(found_file(front + "table.xys", front), front + "table.xys") << "found before";
    std::filesystem::current_path(before);
}

TEST(CardValues, ASlashOutsideQuotationMarksTakesNoValueAwayInSilence) {
    const temp_folder folder;
    folder.write("x.h5", "");
    const std::string dir = folder.path().string() + "/";
    std::string a, b;
    int n = 0;
    const std::function<void(text_stream&)> text = [&](text_stream&in) { card_read(in, a); },
                                            texts = [&](text_stream&in) { card_read(in, a, b); },
                                            number = [&](text_stream&in) { card_read(in, n); },
                                            real = [](text_stream&in) { card_read_real(in, "m", "m"); },
                                            dataset = [&](text_stream&in) {
                                                card_read_dataset(in, "none.h5", dir, a, b);
                                            };
    const struct {
        const char* line;
        const std::function<void(text_stream&)>& read;
        bool stops;
    } cases[] = {
        {"N /data/run/", text, true},    {"N run/", text, true},         {"N '/data/run/'", text, false},
        {"N run / why", text, false},    {"N x.h5 /Lats", texts, true},  {"N x.h5 Grid/Lats", texts, true},
        {"N / 3", number, true},         {"N 3 / 4", number, false},     {"N 3 m/s", real, true},
        {"N 1/40", number, true},        {"N 1/6 m", real, true},        {"N 3/", number, false},
        {"N 3 ! and/or", real, false},   {"N 3 / why", real, false},     {"N x.h5 /Lats", dataset, true},
        {"N sub/x.h5 a", dataset, true}, {"N Grid/Lats", dataset, true}, {"N x.h5 'a/b' /", dataset, false},
    };
    for (const auto& c : cases) {
        text_stream cards = card(std::string(c.line) + "\nNEXT 5");
        const std::string message = fatal_message([&] { c.read(cards); });
        EXPECT_EQ(message.find("quotation marks") != message.npos, c.stops) << c.line << "\n" << message;
        EXPECT_EQ(message.empty(), !c.stops) << c.line << "\n" << message;
    }
}

TEST(CardValues, DatesHaveAFixedLayout) {
    text_stream cards = card("STARTING_DATE_TIME 2010-01-05  7:30:00");
    const date_time date = card_read_date(cards);
    EXPECT_EQ(date.year, 2010);
    EXPECT_EQ(date.month, 1);
    EXPECT_EQ(date.day, 5);
    EXPECT_EQ(date.hour, 7);
    EXPECT_EQ(date.minute, 30);
    EXPECT_EQ(date.second, 0);
    text_stream without_seconds = card("N 2012-02-29 07:45");
    EXPECT_EQ(card_read_date(without_seconds).minute, 45);
    for (const char* line : {"N 2010-1-5 07:30:00", "N 2010-01-05", "N -", "N :", "N 2010-20-05 07:30:00",
                             "N 2010-02-29 07:30:00", "N 2010-01-05 07:61:00", "N 2010-01-05 25:00:00"}) {
        text_stream bad = card(line);
        EXPECT_THROW(card_read_date(bad), fatal_stop) << line;
    }
}

TEST(CardValues, BoundaryStringsHaveANumber) {
    const std::pair<const char*, int> cases[] = {
        {"a/Cellstring (12)", 12}, {"a (7)/b", 1}, {"x#3", 3}, {"x(4", 1}, {"", 1}};
    for (const auto& [text, id] : cases) EXPECT_EQ(bound_id_suffix(text), id) << text;
    EXPECT_THROW(bound_id_suffix("x#y"), fatal_stop);

    const temp_folder folder;
    const std::string dir = folder.path().string() + "/";
    folder.write("strings.BID", "");
    std::string file, text;
    int bid = 0;
    text_stream cards = card("CELLSTRING strings.BID 5");
    card_read_bid(cards, dir, file, text, bid);
    EXPECT_EQ(file, dir + "strings.BID");
    EXPECT_EQ(bid, 5);

    folder.write("strings.txt", "");
    const std::pair<const char*, const char*> refused[] = {
        {"N absent.bid 1", "Could not find Boundary ID file:"},
        {"N 'sub/absent.bid' 1", "Could not find Boundary ID file:\nsub/"},
        {"N strings.txt 1", "Unsupported Boundary ID File type:"},
        {"N strings.BID west", "whole number"},
    };
    for (const auto& c : refused) {
        text_stream bad = card(c.first);
        const std::string message = fatal_message([&] { card_read_bid(bad, dir, file, text, bid); });
        EXPECT_NE(message.find(c.second), std::string::npos) << c.first << message;
    }
}

TEST(CardTable, BlocksEndAtTheirEndCardAndSkipWhatTheyDoNotKnow) {
    int zone = 0;
    std::string_view line;
    const card_table table = {
        {{"ZONE", "COORDINATE_ZONE"}, [&](text_stream& cards) { card_read(cards, zone); }}};
    text_stream cards = card("BEGIN\n! ZONE 1\nOTHER 3\nCOORDINATE_ZONE 18\nEND\nNEXT");
    EXPECT_TRUE(read_card_block(cards, table, {"END"}, 10));
    EXPECT_EQ(zone, 18);
    cards.next_line(line);
    EXPECT_EQ(line, "NEXT");
    text_stream unended = card("BEGIN\nZONE 2");
    EXPECT_FALSE(read_card_block(unended, table, {"END"}, 10));
    text_stream bad = card("ZONE\nx");
    EXPECT_THROW(table.read(bad, "ZONE"), fatal_stop);
    EXPECT_FALSE(table.read(bad, "zone"));
}

}  // namespace
}  // namespace kor
