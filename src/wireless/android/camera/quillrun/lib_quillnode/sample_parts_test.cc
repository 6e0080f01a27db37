/*
 * Sends single-letter tags for frame 7 and notes after each one whether the samples are complete,
 * first for a new frame, then for one already used.
 */
#include "wireless/android/camera/quillrun/lib_quillnode/sample_parts.h"

#include <string>
#include <string_view>

#include "gtest/gtest.h"
#include "wireless/android/camera/common/data_series.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

TEST(SamplePartsTest, NewOnesWaitForEachOther) {
  common::DataSeries<float> x, y;
  common::DataSeries<long long> times;
  common::DataSeries<uint32_t> used;
  SampleParts parts{{{'x', &x}, {'y', &y}, {'t', &times}}, &used};
  // What becomes complete when the host sends these.
  const auto send = [&](std::string_view tags) {
    std::string complete;
    for (const char tag : tags) {
      if (tag == 'x') x[7] = 0;
      if (tag == 'y') y[7] = 0;
      if (tag == 't') times[7] = 0;
      complete += parts.AreCompleteWith(tag, 0, 7) ? '+' : '-';
    }
    return complete;
  };
  EXPECT_EQ(send("txy"), "--+");
  // From here on all three series hold values for frame 7, so only the count of parts that came
  // again can hold back the answer.
  used[7] = 1;
  EXPECT_EQ(send("txy"), "--+");
  EXPECT_EQ(send("xty"), "--+");
  EXPECT_EQ(send("xyt"), "--+");
  // Two unknown tags, and one part of three.
  EXPECT_EQ(send("lux"), "---");
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
