#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>
#include <random>

#include "datafile/zelb.h"
#include "support/temp_folder.h"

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

}  // namespace
}  // namespace kor
