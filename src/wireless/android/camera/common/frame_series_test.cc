#include <cstring>
#include <memory>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/egl_test_host.h"
#include "wireless/android/camera/common/data_series.h"
#include "wireless/android/camera/common/lib_aion/aion.h"
#include "wireless/android/camera/common/lib_aion/aion_standin.h"

namespace wireless_android_camera {
namespace common {
namespace {

using testing::Each;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;

// Sets only the size, so that stride and scanline fall back to width and height unless a test adds
// them.
void SetPlane(DataSeriesBase& series, uint32_t plane, uint32_t width,
              uint32_t height) {
  series.SetSideInfo(PlaneKey("width", plane), width);
  series.SetSideInfo(PlaneKey("height", plane), height);
}

// The series starts without side info, so that a test can also ask for a frame before it is
// described.
class FrameSeriesTest : public testing::Test {
 protected:
  // Two planes, as for 4:2:0.
  void Describe640x480() {
    series_.SetSideInfo("num_planes", 2);
    SetPlane(series_, 0, 640, 480);
    SetPlane(series_, 1, 320, 240);
  }

  DataSeries<QuillFrame> series_;
};

TEST_F(FrameSeriesTest, LaysPlanesOutInOneBlock) {
  Describe640x480();
  series_.SetSideInfo("hal_format", 35);
  const base::LogCapture log;
  // The first access lays the frame out, so the log has to be captured before it.
  const QuillFrame& frame = series_[0];
  EXPECT_EQ(frame.initialized, 1);
  EXPECT_EQ(frame.hal_format, 35u);
  EXPECT_EQ(frame.num_planes, 2u);
  EXPECT_THAT(frame.width, ElementsAre(640, 320, 0, 0));
  EXPECT_THAT(frame.height, ElementsAre(480, 240, 0, 0));
  EXPECT_THAT(frame.stride, ElementsAre(640, 320, 0, 0));
  EXPECT_THAT(frame.scanline, ElementsAre(480, 240, 0, 0));
  // Plane 1 begins where plane 0 ends, at 640 * 480 = 307200. Planes that are not described stay
  // null.
  EXPECT_THAT(frame.base_ptr, ElementsAre(frame.buffer, frame.buffer + 307200,
                                          nullptr, nullptr));
  EXPECT_THAT(
      log.Infos(),
      ElementsAre(
          "stride is not properly set. use width as default.",
          "scanline is not properly set. use height as default.",
          "stride[1] is not properly set. use width[1] as default.",
          "scanline[1] is not properly set. use height[1] as default."));
  // The address sanitizer knows the size of the block.
  std::memset(frame.buffer, 1, 384000);
}

TEST_F(FrameSeriesTest, StrideAndScanlineSizeThePlane) {
  Describe640x480();
  series_.SetSideInfo("stride", 1280);
  series_.SetSideInfo("scanline", 500);
  const QuillFrame& frame = series_[0];
  EXPECT_EQ(frame.stride[0], 1280u);
  EXPECT_EQ(frame.scanline[0], 500u);
  // The offset follows the padded size, 1280 * 500 = 640000 bytes, and not the visible 640 * 480.
  EXPECT_EQ(frame.base_ptr[1], frame.base_ptr[0] + 1280 * 500);
}

TEST_F(FrameSeriesTest, PlaneWithoutASizeHasNoPixels) {
  Describe640x480();
  // The width of 320 remains, so a single zero dimension is enough to leave the plane without an
  // address.
  series_.SetSideInfo(PlaneKey("height", 1), 0);
  const QuillFrame& frame = series_[0];
  EXPECT_THAT(frame.base_ptr,
              ElementsAre(frame.buffer, nullptr, nullptr, nullptr));
}

TEST_F(FrameSeriesTest, LaterIdsReuseTheRecordAndItsMemory) {
  Describe640x480();
  // A copy and not a reference, since the record itself is about to serve another id.
  const QuillFrame first = series_[0];
  DataInterface* const interface = series_.GetDataInterface();
  // Lets go of id 0, so that its record is free for id 1.
  interface->release_before(interface, 0);
  // Set after the layout on purpose: a record that has its memory keeps the width of 640.
  series_.SetSideInfo("width", 1920);
  const base::LogCapture log;
  const QuillFrame& second = series_[1];
  EXPECT_EQ(second.buffer, first.buffer);
  EXPECT_EQ(second.width[0], 640u);
  // No messages about defaults means that the layout was not worked out a second time.
  EXPECT_THAT(log.Infos(), IsEmpty());
}

TEST_F(FrameSeriesTest, FrameWithoutASizeWaitsForOne) {
  EXPECT_EQ(series_[0].buffer, nullptr);
  // A missing size is no error. The record counts as initialized, though it has no buffer.
  EXPECT_EQ(series_[0].initialized, 1);
  DataInterface* const interface = series_.GetDataInterface();
  interface->release_before(interface, 0);
  Describe640x480();
  EXPECT_NE(series_[1].buffer, nullptr);
  // The capacity of 1 shows that id 1 got the record that had been blank, and that it was given
  // memory on reuse.
  EXPECT_EQ(interface->get_capacity(interface), 1u);
}

// A frame is refused as a whole: one bad value leaves the strides and addresses of the good plane
// blank too. The limit lies below what 32 bits can hold, since 640 * 1048576 = 671088640 bytes are
// already too many.
TEST_F(FrameSeriesTest, ImpossibleDescriptionsLeaveTheFrameBlank) {
  struct {
    const char* key;
    uint32_t value;
    const char* error;
  } const cases[] = {
      {"num_planes", 5, "A frame cannot have 5 planes."},
      // 2^32 + 640 * 480 bytes.
      {"stride[1]", 1u << 31,
       "A frame of 2147483648 x 240 bytes is too large."},
      {"scanline", 1u << 20, "A frame of 640 x 1048576 bytes is too large."},
      {"scanline", 4294967295u,
       "A frame of 640 x 4294967295 bytes is too large."}};
  for (const auto& c : cases) {
    // A new series for each case, so that neither side info nor a laid out record carries over.
    DataSeries<QuillFrame> series;
    series.SetSideInfo("num_planes", 2);
    SetPlane(series, 0, 640, 480);
    SetPlane(series, 1, 320, 240);
    // Comes after the valid description, so that this one value is what spoils it.
    series.SetSideInfo(c.key, c.value);
    const base::LogCapture log;
    const QuillFrame& frame = series[0];
    EXPECT_THAT(log.Errors(), ElementsAre(c.error));
    EXPECT_EQ(frame.initialized, 0);
    EXPECT_THAT(frame.stride, Each(0));
    EXPECT_THAT(frame.base_ptr, Each(nullptr));
  }
}

TEST_F(FrameSeriesTest, HostsRecordStaysTheHosts) {
  // Declared outside the block so that it can be examined after the series has ended.
  QuillFrame hosts;
  hosts.width[0] = 1920;
  {
    DataSeries<QuillFrame> series(1);
    DataInterface* const interface = series.GetDataInterface();
    // From here on id 4 stands for the host's own record, and both ways of access return its
    // address.
    interface->bind(interface, 4, &hosts);
    EXPECT_EQ(series.Read(4), &hosts);
    EXPECT_EQ(&series[4], &hosts);
  }
  EXPECT_EQ(hosts.width[0], 1920u);
  // Still 0, so the series neither laid out planes in the host's record nor marked it.
  EXPECT_EQ(hosts.initialized, 0);
}

TEST_F(FrameSeriesTest, ValuesAreNotCopied) {
  QuillFrame frame;
  const base::LogCapture log;
  // Both directions are refused although the types in the message agree, 9 and 9: frames are
  // handed over by address.
  EXPECT_FALSE(series_.WriteData(&frame, kReferenceCode, 1, 0, 0));
  EXPECT_FALSE(series_.ReadData(&frame, kReferenceCode, 1, 0, 0));
  EXPECT_THAT(
      log.Errors(),
      Each("Call ArrayStaticCastCopy with imcompatible types: 9 vs. 9"));
}

TEST(IonFrameSeriesTest, FramesAreTexturesInIonMemory) {
  const platform::EglTestHost host;
  const aion::Standin ion;
  aion::Init();
  {
    DataSeries<QuillFrame> series(2);
    SetPlane(series, 0, 640, 480);
    EXPECT_NE(series[0].texture_id, 0u);
    // Two ids held at once need a texture and a block of memory each.
    EXPECT_NE(series[1].texture_id, series[0].texture_id);
    EXPECT_EQ(ion.counts().blocks, 2);
  }
  // The series has ended while the library is still open, and has given back its blocks and native
  // buffers.
  EXPECT_EQ(ion.counts().blocks, 0);
  EXPECT_EQ(ion.counts().native_buffers, 0);
  aion::Deinit();
}

// A node closes the ION library before its members end.
TEST(IonFrameSeriesTest, FramesOutliveTheUseOfTheLibrary) {
  const aion::Standin ion;
  auto series = std::make_unique<DataSeries<QuillFrame>>(1);
  SetPlane(*series, 0, 640, 480);
  // The library opens after the series is made but before its first frame, which is when memory is
  // needed.
  aion::Init();
  std::memset(series->Write(0)->buffer, 1, 640 * 480);
  // Closed while the series still holds a frame. The block has to be given back afterwards, and
  // the session must not stay open because of it.
  aion::Deinit();
  series = nullptr;
  EXPECT_EQ(ion.counts().blocks, 0);
  EXPECT_EQ(ion.counts().sessions, 0);
}

}  // namespace
}  // namespace common
}  // namespace wireless_android_camera
