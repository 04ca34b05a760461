#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <random>

#include "datafile/geom_paths.h"
#include "datafile/zelb.h"
#include "support/temp_folder.h"

// Stands in for the system's call, so that a test can have a quota, which no other call tells of. The
// flags that come with HDF5 can rename the call; through fcntl.h they rename this as well.
static bool quota_is_used_up = false;
extern "C" int fallocate(int descriptor, int mode, off_t start, off_t length) {
    if (!quota_is_used_up) return static_cast<int>(::syscall(SYS_fallocate, descriptor, mode, start, length));
    errno = EDQUOT;
    return -1;
}

namespace kor {
namespace {

// Lets no file grow beyond a size while it lives, like a full disk.
class full_disk {
  public:
    explicit full_disk(rlim_t bytes) {
        std::signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &before_);
        const rlimit limit{bytes, before_.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~full_disk() {
        setrlimit(RLIMIT_FSIZE, &before_);
        std::signal(SIGXFSZ, SIG_DFL);
    }

  private:
    rlimit before_;
};

struct failed_write : testing::TestWithParam<int> {};

TEST_P(failed_write, leaves_the_steps_before_it_readable) {
    constexpr int n = 50000;
    const temp_folder folder;
    const std::string name = folder.file("full.h5");
    std::vector<float> values(n);
    std::mt19937 random;
    for (float& v : values) v = static_cast<float>(random());  // hardly compressible
    zl_id status = 0;
    int written = 0;
    {
        const full_disk disk(1000000);
        zl_file file;
        zl_group dataset;
        zelb_create_file(name, true, file, status);
        zelb_create_scalar_dataset(file, "Depth", "m", "Hours", GetParam(), dataset, status);
        while (written < 20) {
            zelb_write_scalar_timestep(dataset, written, n, values, status);
            if (status < 0) break;
            ++written;
        }
        EXPECT_GE(written, 4);
        EXPECT_LT(written, 20);
    }
    zl_file file;
    zl_group dataset;
    zelb_open_file(name, zelb_read_only, file, status);
    ASSERT_GT(status, 0);
    zelb_open_group(file, "Depth", dataset, status);
    int count = 0;
    zelb_get_dataset_num_times(dataset, count, status);
    EXPECT_EQ(count, written);
    std::vector<float> back(n);
    for (int t = 1; t <= count; ++t) {
        zelb_read_scalar_values_timestep(dataset, t, n, back, status);
        EXPECT_EQ(back, values);
    }
}

INSTANTIATE_TEST_SUITE_P(compression, failed_write, testing::Values(-1, 1));

TEST(no_room, nothing_is_begun_and_the_file_stays_as_it_was) {
    const temp_folder folder;
    const std::string name = folder.file("full.h5");
    const float depth = 2;
    const double location[] = {1, 2, 3};
    const unsigned char active = 1;
    zl_file file;
    zl_group dataset, paths, other;
    zlCreateFile(name, file.out(), true);
    zlCreateScalarDataset(file, "Depth", "m", "Hours", -1, dataset.out());
    zlCreateGeomPathGroup(file, "Paths", "id", -1, paths.out(), -999);
    ASSERT_GE(zlWriteScalarTimestep(dataset, 0, 1, &depth), 0);
    const auto close_all = [&] {
        dataset.reset();
        paths.reset();
        EXPECT_GE(zlCloseFile(file.release()), 0);
    };
    close_all();
    const std::string before = read_text_file(name);

    for (const bool by_quota : {false, true}) {
        SCOPED_TRACE(by_quota ? "quota" : "size limit");
        const full_disk disk(before.size() + (by_quota ? 1000000 : 100));
        zlOpenFile(name, file.out(), false);
        zlOpenGroup(file, "Depth", dataset.out());
        zlOpenGroup(file, "Paths", paths.out());
        quota_is_used_up = by_quota;
        EXPECT_LT(zlWriteScalarTimestep(dataset, 1, 1, &depth), 0);
        EXPECT_LT(zlWriteActivityTimestep(dataset, 1, &active), 0);
        EXPECT_LT(zlWriteScalarTimestepPortion(dataset, 2, 1, 1, &depth), 0);
        EXPECT_LT(zlWriteReftime(dataset, 2451545.0), 0);
        EXPECT_LT(zlWriteFloatProperty(dataset, "nullvalue", 1, &depth, -1), 0);
        EXPECT_LT(zlCreateVectorDataset(file, "Run/Current", "m/s", "Hours", -1, other.out()), 0);
        EXPECT_LT(zlWriteGeomPathTimestep(paths, 3, 0, 1, location), 0);
        quota_is_used_up = false;
        close_all();
        EXPECT_TRUE(read_text_file(name) == before);
    }
}

}  // namespace
}  // namespace kor
