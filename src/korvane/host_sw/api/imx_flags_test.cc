#include "korvane/host_sw/api/imx_flags.h"

#include <iterator>

#include "base/log_capture.h"
#include "gtest/gtest.h"

namespace {

TEST(ImxFlagsTest, OptionsSetWhatTheyNameForGood) {
  const char* const options[] = {"program", "--job_execute_loop_count=3",
                                 "--dump_path=a=b"};
  EXPECT_EQ(ImxSetCommandLineOptions(options, std::size(options)), IMX_SUCCESS);
  EXPECT_EQ(ImxSetCommandLineOptions(nullptr, 0), IMX_SUCCESS);
  EXPECT_EQ(FLAGS_job_execute_loop_count, 3);
  EXPECT_EQ(FLAGS_dump_path, "a=b");
}

TEST(ImxFlagsTest, BadOptionsAreLoggedAndLeftOut) {
  const char* const options[] = {"program",
                                 "--no_such_flag=1",
                                 "--vram_image_sets=many",
                                 "vram_image_sets=4",
                                 "--=4",
                                 "--",
                                 "-=",
                                 nullptr,
                                 "--execute_first_stripe_only=true"};
  const base::LogCapture log;
  EXPECT_EQ(ImxSetCommandLineOptions(options, std::size(options)), IMX_SUCCESS);
  EXPECT_EQ(log.Errors().size(), 7u);
  EXPECT_EQ(FLAGS_vram_image_sets, 2);
  EXPECT_TRUE(FLAGS_execute_first_stripe_only);
}

}  // namespace
