#include "datafile/multi_datasets.h"

#include <filesystem>

#include "datafile/properties.h"
#include "plain_hdf5.h"

namespace kor {
namespace {

struct multi_datasets : testing::Test {
    temp_folder folder;
    std::string name = folder.file("results.h5");
    zl_id status = 0;

    // The members that a set-up leaves below a sub-path, or the failure.
    std::string members_after(int mode, const std::string& guid, const std::string& subpath) {
        zl_file file;
        zl_group group;
        zelb_setup_to_write_datasets(name, "Mesh/Datasets", subpath, guid, mode, file, group, status);
        int open = 0;
        if (status < 0) return zlGetNumOpenIdentifiers(zl_all_files, open) == 0 ? "refused" : "left open";
        std::string found;
        H5Literate(
            group, H5_INDEX_NAME, H5_ITER_INC, nullptr,
            [](hid_t, const char* member, const H5L_info_t*, void* text) {
                *static_cast<std::string*>(text) += std::string(member) + " ";
                return herr_t{0};
            },
            &found);
        return found;
    }
    void fill(const std::string& subpath, const char* item) {
        zl_file file;
        zl_group group;
        zelb_setup_to_write_datasets(name, "Mesh/Datasets", subpath, "id-1", zl_keep_all, file, group,
                                     status);
        const int value = 1;
        zlWriteIntProperty(group, item, 1, &value, -1);
    }
};

TEST_F(multi_datasets, mode_and_identifier_decide_what_stays) {
    fill("", "Top");
    fill("Runs/A", "Depth");
    EXPECT_EQ(members_after(zl_keep_all, "id-1", ""), "Guid Runs Top ");
    EXPECT_EQ(members_after(zl_keep_all, "id-1", "Runs/A"), "Depth ");
    EXPECT_EQ(members_after(zl_keep_all, "id-2", ""), "refused");
    EXPECT_EQ(members_after(zl_empty_group, "id-2", ""), "refused");
    EXPECT_EQ(members_after(zl_empty_group, "id-1", "Runs/A"), "");
    EXPECT_EQ(members_after(zl_keep_all, "id-1", ""), "Guid Runs Top ");
    EXPECT_EQ(members_after(zl_empty_group, "id-1", ""), "Guid ");
    EXPECT_EQ(members_after(zl_keep_all, "id-1", ""), "Guid ");
    fill("", "Top");
    EXPECT_EQ(members_after(zl_new_file, "id-2", ""), "Guid ");
    EXPECT_EQ(members_after(zl_keep_all, "id-2", ""), "Guid ");

    const std::string too_long(37, 'g');
    EXPECT_EQ(members_after(zl_new_file, too_long, ""), "Guid ");
    EXPECT_EQ(members_after(zl_keep_all, too_long, ""), "refused");
}

TEST_F(multi_datasets, foreign_file_is_never_replaced) {
    folder.write("results.h5", "my notes");
    for (const int mode : {zl_keep_all, zl_empty_group}) {
        EXPECT_EQ(members_after(mode, "id-1", ""), "refused");
        EXPECT_EQ(status, zl_not_hdf5);
        zl_id file = 7, group = 7;  // of something else that is open
        EXPECT_EQ(zlSetupToWriteDatasets(name, "Mesh/Datasets", "", "id-1", mode, file, group), zl_not_hdf5);
        EXPECT_EQ(std::pair(file, group), std::pair(zl_id(-1), zl_id(-1)));
    }
    EXPECT_EQ(read_text_file(name), "my notes");
}

TEST_F(multi_datasets, mesh_hands_its_identifier_to_its_datasets) {
    zl_file file;
    zl_group plain, marked, grid, properties, datasets, other;
    std::string guid;
    zlCreateFile(name, file.out(), true);
    zlCreateMeshGroup(file, "Plain", plain.out());
    zelb_open_datasets_group(plain, datasets, status);
    EXPECT_GT(status, 0);
    EXPECT_EQ(plain_dataset(datasets, "Guid"), "missing");
    zelb_open_datasets_group(plain, datasets, status);
    EXPECT_GT(status, 0) << "opens the one that is there";

    zlCreateMeshGroup(file, "Marked", marked.out());
    zlCreatePropertyGroup(marked, properties.out());
    zlWriteOneStringProperty(properties, "Guid", "id-7");
    zelb_open_datasets_group(marked, datasets, status);
    EXPECT_GT(status, 0);
    zelb_read_multi_datasets_guid(datasets, guid, status);
    EXPECT_EQ(guid, "id-7");
    zelb_open_datasets_group(properties, other, status);
    EXPECT_EQ(status, zl_failed);

    int count = 0, length = 0;
    std::vector<std::string> paths;
    zelb_get_group_paths_size_for_multi_datasets(marked, count, length, status);
    EXPECT_EQ(count, 1);
    zelb_get_group_paths_for_multi_datasets(marked, count, length, paths, status);
    EXPECT_EQ(paths, std::vector<std::string>{"Datasets"});
}

}  // namespace
}  // namespace kor
