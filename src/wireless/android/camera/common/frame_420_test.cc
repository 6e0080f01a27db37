/*
 * Checks that views point at the right rows of the caller's memory, that copies fill the target's
 * own memory, and that unusable descriptions give no view and one exact log line. Records are
 * filled by hand over a vector of pixels, so expected addresses follow from the strides. The
 * parameterized cases at the end call FromPlanes directly and take one condition each.
 */
#include "wireless/android/camera/common/frame_420.h"

#include <string>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace common {
namespace {

using testing::ElementsAre;

TEST(Frame420Test, ViewsThePlanesOfARecord) {
  // Luma takes 2048 * 1080 bytes and chroma half as many rows of the same stride, 2048 * 540,
  // which together make the factor 3 / 2.
  std::vector<uint8_t> pixels(2048 * 1080 * 3 / 2);
  QuillFrame record;
  record.width[0] = 1920;
  record.height[0] = 1080;
  record.stride[0] = record.stride[1] = 2048;
  record.base_ptr[0] = pixels.data();
  record.base_ptr[1] = pixels.data() + 2048 * 1080;
  const std::optional<Frame420> frame = Frame420::FromQuillFrame(record);
  ASSERT_TRUE(frame.has_value());
  EXPECT_EQ(frame->y.Size(), (Vector2_32i{1920, 1080}));
  EXPECT_EQ(frame->uv.Size(), (Vector2_32i{960, 540}));
  EXPECT_EQ(frame->y.Row(1), pixels.data() + 2048);
  // Chroma row 1 lies one stride of 2048 bytes, or 1024 pairs, after the chroma's start at 2048 *
  // 1080. A stride taken as 2048 pairs would land a row too far.
  EXPECT_EQ(frame->uv.Row(1), pixels.data() + 2048 * 1081);
}

TEST(Frame420Test, ReadsNoMoreChromaThanTheRecordHas) {
  // Four rows of luma and a single row of chroma, where a height of 4 needs two.
  std::vector<uint8_t> pixels(8 * 4 + 8);
  QuillFrame record;
  record.width[0] = record.stride[0] = record.stride[1] = 8;
  record.height[0] = 4;
  // The larger of the two values counts, so both are held at 1 to make the record fall short.
  record.height[1] = record.scanline[1] = 1;
  record.base_ptr[0] = pixels.data();
  record.base_ptr[1] = pixels.data() + 8 * 4;
  const base::LogCapture log;
  EXPECT_FALSE(Frame420::FromQuillFrame(record));
  EXPECT_THAT(log.Errors(), ElementsAre("No 4:2:0 frame, because 4 rows come "
                                        "with 1 of chroma."));
}

TEST(Frame420Test, MixesNoColoursUp) {
  std::vector<uint8_t> pixels(9 * 6);
  QuillFrame record;
  record.width[0] = 8;
  record.height[0] = 4;
  // Nine bytes are enough for the four pairs of a row, so it is the odd number that is refused,
  // not the length.
  record.stride[0] = record.stride[1] = 9;
  record.base_ptr[0] = pixels.data();
  record.base_ptr[1] = pixels.data() + 9 * 4;
  const base::LogCapture log;
  EXPECT_FALSE(Frame420::FromQuillFrame(record));
  EXPECT_THAT(log.Errors(), ElementsAre("No 4:2:0 frame, because rows of "
                                        "chroma pairs begin 9 bytes apart."));
  // Ten bytes make five whole pairs, more than the four needed. Nothing else in the record
  // changes.
  record.stride[1] = 10;
  EXPECT_TRUE(Frame420::FromQuillFrame(record));
}

// A frame that owns its pixels.
Frame420 MakeFrame(int32_t width, int32_t height, uint8_t value) {
  // These planes get a size and no pointer. The chroma size counts pairs, so a 4 x 2 frame has 2 x
  // 1 of them.
  Frame420 frame{{width, height}, {width / 2, height / 2}};
  frame.y.Fill(value);
  frame.uv.Fill(value);
  return frame;
}

TEST(Frame420Test, CopiesPixelsIntoTheOtherFramesMemory) {
  const Frame420 from = MakeFrame(4, 2, 9);
  Frame420 to = MakeFrame(4, 2, 0);
  // The address is kept to show that the copy writes through it and does not replace the pointer.
  const uint8_t* const memory = to.y.data;
  EXPECT_TRUE(from.CopyTo(&to));
  EXPECT_EQ(to.y.data, memory);
  EXPECT_EQ(to.y.At(3, 1), 9);
  // Checks the second value of the last pair, the final byte of a 2 x 1 chroma plane.
  EXPECT_EQ(to.uv.At(1, 0)[1], 9);
}

TEST(Frame420Test, RefusesToCopyToAnotherSize) {
  Frame420 to = MakeFrame(4, 4, 0);
  const base::LogCapture log;
  EXPECT_FALSE(MakeFrame(4, 2, 9).CopyTo(&to));
  // The sizes are compared before the first byte is written, so the target keeps its zeros.
  EXPECT_EQ(to.y.At(0, 0), 0);
  EXPECT_THAT(log.Errors(),
              ElementsAre("Cannot copy a frame of (4, 2) pixels to one of "
                          "(4, 4)."));
}

// One description that breaks the condition quoted in `broken`. Conditions that stand earlier in
// the list have to hold, because the first failure is the one reported.
struct BadFrameCase {
  const char* name;
  int32_t width, height, stride_y, stride_uv;
  bool has_y, has_uv;
  const char* broken;
};

class BadFrameTest : public testing::TestWithParam<BadFrameCase> {};

TEST_P(BadFrameTest, GivesNoView) {
  const BadFrameCase& c = GetParam();
  // One byte is enough for all the cases, since they are refused before a pixel is touched.
  uint8_t pixel = 0;
  const base::LogCapture log;
  EXPECT_FALSE(Frame420::FromPlanes(c.has_y ? &pixel : nullptr,
                                    c.has_uv ? &pixel : nullptr, c.width,
                                    c.height, c.stride_y, c.stride_uv));
  EXPECT_THAT(log.Errors(), ElementsAre("No 4:2:0 frame, because not " +
                                        std::string(c.broken) + "."));
}

INSTANTIATE_TEST_SUITE_P(
    Frame420, BadFrameTest,
    testing::Values(
        BadFrameCase{"OddWidth", 7, 4, 8, 4, true, true, "width % 2 == 0"},
        BadFrameCase{"OddHeight", 8, 3, 8, 4, true, true, "height % 2 == 0"},
        BadFrameCase{"NoWidth", 0, 4, 8, 4, true, true, "width >= 2"},
        BadFrameCase{"NegativeHeight", 8, -4, 8, 4, true, true, "height >= 1"},
        BadFrameCase{"ShortStride", 8, 4, 7, 4, true, true,
                     "stride_y >= width"},
        BadFrameCase{"ShortChromaStride", 8, 4, 8, 3, true, true,
                     "stride_uv >= width / 2"},
        BadFrameCase{"NoLuma", 8, 4, 8, 4, false, true,
                     "base_ptr_y != nullptr"},
        BadFrameCase{"NoChroma", 8, 4, 8, 4, true, false,
                     "base_ptr_uv != nullptr"}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace common
}  // namespace wireless_android_camera
