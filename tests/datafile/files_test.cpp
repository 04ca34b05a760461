#include <sys/file.h>

#include <atomic>
#include <chrono>
#include <filesystem>
#include <thread>

#include "base/descriptor.h"
#include "datafile/zelb.h"
#include "plain_hdf5.h"

namespace kor {
namespace {

struct data_files : testing::Test {
    temp_folder folder;
    std::string name = folder.file("a.h5");
    zl_id status = 0;
};

std::string plain_grouptype(zl_id file, const char* path) {
    const zl_handle<H5Gclose> group(H5Gopen2(file, path, H5P_DEFAULT));
    return plain_attribute_value(group, "Grouptype");
}

TEST_F(data_files, new_file_is_stamped_as_other_tools_expect) {
    zl_id file = 0;
    zelb_create_file(name + "   ", false, file, status);
    ASSERT_GT(status, 0);
    EXPECT_EQ(status, file);
    zelb_close_file(file, status);

    const hid_t plain = H5Fopen(name.c_str(), H5F_ACC_RDONLY, H5P_DEFAULT);
    EXPECT_EQ(plain_dataset(plain, "File Type"), "text5 [1]");
    EXPECT_EQ(plain_dataset(plain, "File Version"), "float [1]");
    EXPECT_EQ(plain_values(plain, "File Version"), std::vector<double>{2});
    char text[5] = "";
    const hid_t dataset = H5Dopen2(plain, "File Type", H5P_DEFAULT), type = H5Dget_type(dataset);
    H5Dread(dataset, type, H5S_ALL, H5S_ALL, H5P_DEFAULT, text);
    EXPECT_STREQ(text, "Zelb");
    H5Tclose(type);
    H5Dclose(dataset);
    H5Fclose(plain);
}

TEST_F(data_files, unfit_files_give_their_status_and_stay_as_they_are) {
    const std::string text = folder.write("text.h5", "no data file");
    const std::string plain = folder.file("plain.h5"), blank = folder.file("blank.h5");
    H5Fclose(H5Fcreate(plain.c_str(), H5F_ACC_TRUNC, H5P_DEFAULT, H5P_DEFAULT));
    const hid_t other = H5Fcreate(blank.c_str(), H5F_ACC_TRUNC, H5P_DEFAULT, H5P_DEFAULT);
    const hid_t type = H5Tcopy(H5T_C_S1);
    H5Tset_size(type, 6);
    write_plain(other, "File Type", type, {1}, "Zelb ");
    H5Tclose(type);
    H5Fclose(other);

    zl_file whole;
    zelb_create_file(name, true, whole, status);
    whole.reset();
    const std::string damaged = folder.write("damaged.h5", read_text_file(name).substr(0, 600));

    const std::pair<std::string, zl_id> cases[] = {{folder.file("missing.h5"), zl_not_hdf5},
                                                   {text, zl_not_hdf5},
                                                   {plain, zl_not_zelb},
                                                   {blank, zl_not_zelb},
                                                   {damaged, zl_not_zelb}};
    for (const auto& [file_name, expected] : cases) {
        zl_id file = 7;
        zelb_open_file(file_name, false, file, status);
        EXPECT_EQ(status, expected) << file_name;
        EXPECT_EQ(file, -1);
        int open = 0;
        EXPECT_EQ(zlGetNumOpenIdentifiers(zl_all_files, open), 0) << file_name;
        if (!std::filesystem::exists(file_name)) continue;
        const std::string before = read_text_file(file_name);
        zelb_create_file(file_name, false, file, status);
        EXPECT_LT(status, 0);
        EXPECT_EQ(read_text_file(file_name), before);
    }
}

TEST_F(data_files, stamps_of_other_programs_may_have_any_kind_of_text) {
    const char* const any_length = "Zelb";
    const struct {
        std::size_t room;
        H5T_cset_t letters;
        std::vector<hsize_t> size;
        const void* text;
    } cases[] = {{H5T_VARIABLE, H5T_CSET_UTF8, {}, &any_length},
                 {H5T_VARIABLE, H5T_CSET_ASCII, {1}, &any_length},
                 {4, H5T_CSET_UTF8, {}, any_length},
                 {9, H5T_CSET_ASCII, {1}, "Zelb\0\0\0\0\0"}};
    for (const auto& c : cases) {
        const hid_t plain = H5Fcreate(name.c_str(), H5F_ACC_TRUNC, H5P_DEFAULT, H5P_DEFAULT);
        const hid_t type = H5Tcopy(H5T_C_S1);
        H5Tset_size(type, c.room);
        H5Tset_cset(type, c.letters);
        write_plain(plain, "File Type", type, c.size, c.text);
        H5Tclose(type);
        H5Fclose(plain);
        zl_file file;
        zelb_open_file(name, true, file, status);
        EXPECT_GE(status, 0) << &c - cases;
    }
}

TEST_F(data_files, file_held_by_another_program_is_not_emptied) {
    zl_file file;
    zelb_create_file(name, true, file, status);
    file.reset();
    const std::string before = read_text_file(name);
    descriptor other(::open(name.c_str(), O_RDONLY));
    ASSERT_EQ(::flock(other, LOCK_EX), 0);
    zelb_create_file(name, true, file, status);
    EXPECT_LT(status, 0);
    EXPECT_EQ(zlWriteFailureCause(name), "The file is locked by another program");
    zelb_open_file(name, true, file, status);
    EXPECT_EQ(zlOpenFailureCause(name, status), "It is in use by another program");
    EXPECT_EQ(read_text_file(name), before);
    other.close();
    zelb_create_file(name, true, file, status);
    EXPECT_GT(status, 0);
}

TEST_F(data_files, file_that_another_program_writes_is_named_once_and_waited_for) {
    zl_file file;
    zelb_create_file(name, true, file, status);
    file.reset();
    // It writes with the lock of HDF5, or beside readers with that of this library.
    for (const bool beside_readers : {false, true}) {
        descriptor reader(::open(name.c_str(), O_RDONLY)), writer(::open(name.c_str(), O_RDWR));
        struct flock whole_file {};
        whole_file.l_type = F_WRLCK;
        ASSERT_EQ(beside_readers ? ::fcntl(writer, F_OFD_SETLK, &whole_file) : ::flock(writer, LOCK_EX), 0);
        if (beside_readers) ASSERT_EQ(::flock(reader, LOCK_SH), 0);
        std::atomic<bool> writes = true;
        const std::jthread end([&] {
            std::this_thread::sleep_for(std::chrono::milliseconds(250));
            writes = false;
            writer.close();
        });
        testing::internal::CaptureStdout();
        zelb_open_file(name, false, file, status);
        EXPECT_FALSE(writes);
        EXPECT_EQ(count_of(testing::internal::GetCapturedStdout(), name), 1);
        EXPECT_GT(status, 0);
        file.reset();
    }
}

TEST_F(data_files, file_that_this_program_reads_itself_cannot_be_written) {
    zl_file file, reader;
    zelb_create_file(name, true, file, status);
    file.reset();
    zelb_open_file(name, true, reader, status);
    zelb_open_file(name, false, file, status);
    EXPECT_EQ(status, zl_not_zelb);
}

TEST_F(data_files, file_is_written_beside_readers_by_one_writer_at_a_time) {
    zl_file file;
    zelb_create_file(name, true, file, status);
    file.reset();
    descriptor reader(::open(name.c_str(), O_RDONLY));
    ASSERT_EQ(::flock(reader, LOCK_SH), 0);
    zelb_open_file(name, false, file, status);
    ASSERT_GT(status, 0);

    // Neither another program of this kind, which sees the readers, nor one that waits for their end comes
    // in.
    const descriptor other(::open(name.c_str(), O_RDWR));
    struct flock whole_file {};
    whole_file.l_type = F_WRLCK;
    EXPECT_NE(::fcntl(other, F_OFD_SETLK, &whole_file), 0);
    reader.close();
    EXPECT_NE(::flock(other, LOCK_EX | LOCK_NB), 0);
    file.reset();
    EXPECT_EQ(::flock(other, LOCK_EX | LOCK_NB), 0);
}

TEST_F(data_files, file_is_written_while_a_reader_comes_and_goes) {
    zl_file file;
    zelb_create_file(name, true, file, status);
    file.reset();
    const std::jthread reader([this](const std::stop_token& stop) {
        const int descriptor = ::open(name.c_str(), O_RDONLY);
        while (!stop.stop_requested()) {
            ::flock(descriptor, LOCK_SH);
            ::flock(descriptor, LOCK_UN);
        }
        ::close(descriptor);
    });
    for (int opened = 0; opened < 300; ++opened) {
        zelb_open_file(name, false, file, status);
        ASSERT_GT(status, 0) << opened;
        file.reset();
    }
}

TEST_F(data_files, group_paths_are_tagged_at_their_end_and_checked_when_they_exist) {
    zl_file file;
    zelb_create_file(name, true, file, status);
    zl_group run, again, grid;
    zelb_create_generic_group(file, "Results/Run1", run, status);
    EXPECT_GT(status, 0);
    zelb_create_generic_group(file, "Results/Run1", again, status);
    EXPECT_GT(status, 0);
    zelb_create_grid_group(file, "Results/Run1", grid, status);
    EXPECT_LT(status, 0);
    EXPECT_EQ(plain_grouptype(file, "Results/Run1"), "Generic");
    EXPECT_EQ(H5Aexists_by_name(file, "Results", "Grouptype", H5P_DEFAULT), 0);

    // The group itself, by an empty path: a mismatch must not close the caller's own group.
    zelb_create_grid_group(run, "", grid, status);
    EXPECT_LT(status, 0);
    zelb_create_generic_group(run, "", grid, status);
    EXPECT_GT(status, 0);
    EXPECT_NE(zl_id(grid), zl_id(run));
    int length = 0;
    std::string path;
    zelb_get_group_path_size(run, length, status);
    zelb_get_group_path(run, length, path, status);
    EXPECT_EQ(path, "Results/Run1");

    zl_id coordinates = 0;
    EXPECT_EQ(zlCreateCoordinateGroup(file, coordinates), 1);
    EXPECT_EQ(plain_grouptype(file, "Coordinates"), "Coordinates");
    EXPECT_LT(zlCreateCoordinateGroup(-1, coordinates), 0);
}

TEST_F(data_files, search_passes_untagged_and_generic_groups_and_ends_on_circles) {
    zl_file file;
    zelb_create_file(name, true, file, status);
    for (const char* path : {"M1", "G/M2", "X/M3", "D/M4"}) {
        zl_group generic, grid, mesh;
        if (path[0] == 'G') zelb_create_generic_group(file, "G", generic, status);
        if (path[0] == 'D') zelb_create_grid_group(file, "D", grid, status);
        zelb_create_mesh_group(file, path, mesh, status);
        ASSERT_GT(status, 0) << path;
    }
    H5Lcreate_hard(file, "/", file, "X/Top", H5P_DEFAULT, H5P_DEFAULT);

    int count = 0, length = 0;
    zelb_get_group_paths_size_for_meshes(file, count, length, status);
    EXPECT_EQ(count, 3);
    EXPECT_EQ(length, 5);
    std::vector<std::string> paths;
    zelb_get_group_paths_for_meshes(file, count, length, paths, status);
    EXPECT_EQ(paths, (std::vector<std::string>{"G/M2", "M1", "X/M3"}));
    std::vector<std::string> short_paths(3, "-");
    zelb_get_group_paths_for_meshes(file, count, 4, short_paths, status);
    EXPECT_EQ(short_paths, (std::vector<std::string>{"M1", "-", "-"}));

    zl_group folder_x;
    zelb_open_group(file, "X", folder_x, status);
    zelb_get_group_paths_for_meshes(folder_x, 1, 5, paths, status);
    EXPECT_EQ(paths[0], "M3");
}

TEST_F(data_files, failures_are_listed_until_the_next_file_and_lost_identifiers_can_be_closed) {
    zl_id file = 0, group = 0;
    zelb_create_file(name, true, file, status);
    std::vector<std::string> texts;
    int count = 0;
    EXPECT_EQ(zlGetErrorMessages(0, texts), zl_failed);
    zelb_create_generic_group(file, "G", group, status);
    EXPECT_EQ(zlGetNumErrorMessages(count), 0) << "probing for the group must leave no message";

    for (int i = 0; i < 300; ++i) H5Dopen2(group, "missing", H5P_DEFAULT);
    ASSERT_EQ(zlGetNumErrorMessages(count), 256);
    ASSERT_EQ(zlGetErrorMessages(count, texts), 1);
    EXPECT_EQ(texts[0].rfind("  #000: ", 0), 0u) << texts[0];
    EXPECT_EQ(texts[1].rfind("    major(", 0), 0u) << texts[1];
    EXPECT_EQ(texts[2].rfind("    minor(", 0), 0u) << texts[2];
    EXPECT_EQ(texts[3].rfind("  #001: ", 0), 0u) << texts[3];

    zlCreateCoordinateGroup(file, group);
    H5Aopen(group, "Version", H5P_DEFAULT);
    H5Dopen2(file, "File Type", H5P_DEFAULT);
    EXPECT_EQ(zlCloseOpenIdentifiers(file), 1);
    EXPECT_EQ(zlGetNumOpenIdentifiers(zl_all_files, count), 0);
    EXPECT_EQ(zlGetNumErrorMessages(count), 0);
    EXPECT_EQ(zlCloseOpenIdentifiers(zl_all_files), 1);
}

TEST_F(data_files, file_in_memory_never_reaches_the_disk) {
    zl_file file;
    EXPECT_GT(zlCreateInMemoryFile(name, file.out()), 0);
    float version = 0;
    zelb_get_file_version(file, version, status);
    EXPECT_EQ(version, 2.0f);
    file.reset();
    EXPECT_FALSE(std::filesystem::exists(name));
}

}  // namespace
}  // namespace kor
