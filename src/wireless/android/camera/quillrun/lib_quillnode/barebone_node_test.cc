#include "wireless/android/camera/quillrun/lib_quillnode/barebone_node.h"

#include <algorithm>
#include <cstdint>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/egl_test_host.h"
#include "wireless/android/camera/common/gl/gl_framebuffer.h"
#include "wireless/android/camera/common/gl/gl_texture.h"
#include "wireless/android/camera/common/lib_aion/aion.h"
#include "wireless/android/camera/common/lib_aion/aion_standin.h"
#include "wireless/android/camera/quillrun/lib_quillnode/test_host.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using common::QuillFrame;
using testing::Each;
using testing::ElementsAre;
using testing::IsEmpty;

// Gives an 8 x 4 frame colours in an ION block of their own, which the GPU sees
// as a texture.
class ColoursOnGpu {
 public:
  // The colour plane of an 8 x 4 frame in 4:2:0 has 2 rows of 8 bytes, hence a texture of 8 x 2
  // over a block of 2 * 64 = 128 bytes. From here on the frame's second plane points into this
  // block, so the frame must not be used once this object is gone.
  explicit ColoursOnGpu(QuillFrame* frame) {
    EXPECT_TRUE(texture_.CreateFromIon(block_, 8, 2, kStride, 2,
                                       /*hal_format=*/0, kSize, false));
    EXPECT_TRUE(framebuffer_.Create());
    frame->base_ptr[1] = block_;
    frame->stride[1] = kStride;
  }
  // The texture lies over the block's memory and has to go before the block is freed.
  ~ColoursOnGpu() {
    texture_.Release();
    aion::Free(block_);
  }

  // Clears through the framebuffer, with no CPU write to the block. A value of 1 becomes 255 in
  // the red channel, the only one set.
  void Paint(float value) const {
    framebuffer_.AttachTexture(GL_COLOR_ATTACHMENT0, texture_.texture());
    glClearColor(value, 0, 0, 0);
    glClear(GL_COLOR_BUFFER_BIT);
    framebuffer_.DetachTexture(GL_COLOR_ATTACHMENT0);
  }
  // Reads the last pixel, (7, 1), so a copy that stops short of the final column or row shows up.
  int Look() const {
    framebuffer_.AttachTexture(GL_COLOR_ATTACHMENT0, texture_.texture());
    uint8_t rgba[4] = {};
    glReadPixels(7, 1, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, rgba);
    framebuffer_.DetachTexture(GL_COLOR_ATTACHMENT0);
    return rgba[0];
  }

 private:
  static constexpr int kStride = 64, kSize = 2 * kStride;

  // Must stay above the texture: members are initialised in this order, and the constructor's body
  // hands the block to the texture.
  uint8_t* const block_ = static_cast<uint8_t*>(aion::Alloc(kSize));
  common::gl::Texture2D texture_;
  common::gl::Framebuffer framebuffer_;
};

class BareboneNodeTest : public testing::Test {
 protected:
  // A failed ASSERT leaves only this helper. The test is marked as failed but carries on.
  void Bind(const char* port, int64_t id, HostFrame* frame) {
    ASSERT_TRUE(node_.HALBindFrame(port, id, &frame->record));
  }

  // Declared before the node, so it is there when the node is built and still there when the node
  // is destroyed.
  aion::Standin ion_;
  BareboneNode node_;
};

// All three pairs are bound before the first is processed, so each call must pick its pair by
// number. Input n is filled with n + 1, which would expose a mix-up. HALGetFrame must then hand
// back the host's own output memory.
TEST_F(BareboneNodeTest, CopiesFramesThatWereBoundAhead) {
  HostFrame inputs[] = {{8, 4, 1}, {8, 4, 2}, {8, 4, 3}};
  HostFrame outputs[] = {{8, 4, 0}, {8, 4, 0}, {8, 4, 0}};
  for (int id = 0; id < 3; ++id) {
    Bind("frame_in", id, &inputs[id]);
    Bind("frame_out", id, &outputs[id]);
  }
  const base::LogCapture log;
  for (int id = 0; id < 3; ++id) {
    node_.ProcessFrame(id);
    EXPECT_EQ(outputs[id].pixels, inputs[id].pixels);
    QuillFrame result;
    EXPECT_TRUE(node_.HALGetFrame("frame_out", id, &result));
    EXPECT_EQ(result.base_ptr[0], outputs[id].pixels.data());
  }
  EXPECT_THAT(log.Errors(), IsEmpty());
}

TEST_F(BareboneNodeTest, SharesColoursInABlockOfTheirOwnWithTheGpu) {
  // Comes first so that it is destroyed last: the textures and framebuffers below need it while
  // they are released.
  const platform::EglTestHost gpu;
  HostFrame input(8, 4, 1), output(8, 4, 0);
  const ColoursOnGpu from(&input.record), to(&output.record);
  from.Paint(1);
  Bind("frame_in", 0, &input);
  Bind("frame_out", 0, &output);
  node_.ProcessFrame(0);
  EXPECT_EQ(to.Look(), 255);
}

TEST(BareboneNodeWithoutIonTest, CopiesWithoutComplaint) {
  BareboneNode node;
  HostFrame input(8, 4, 1), output(8, 4, 0);
  const base::LogCapture log;
  node.HALBindFrame("frame_in", 0, &input.record);
  node.HALBindFrame("frame_out", 0, &output.record);
  node.ProcessFrame(0);
  EXPECT_THAT(output.pixels, Each(1));
  EXPECT_THAT(log.Errors(), IsEmpty());
}

// Frame 0 has an output but no input. Processing frame 1 must neither fill that output nor be held
// up by it.
TEST_F(BareboneNodeTest, LeavesOutputsAloneThatHaveNoInput) {
  HostFrame input(8, 4, 1), lonely(8, 4, 9), output(8, 4, 0);
  Bind("frame_out", 0, &lonely);
  Bind("frame_in", 1, &input);
  Bind("frame_out", 1, &output);
  node_.ProcessFrame(1);
  EXPECT_THAT(lonely.pixels, Each(9));
  EXPECT_THAT(output.pixels, Each(1));
}

// The numbers step by one, leap ahead (8 to 58 to 109), fall back to 0, repeat and reach 2^62.
// Each round binds a new output, so a pixel left over from an earlier round cannot pass for a
// copy.
TEST_F(BareboneNodeTest, CopiesEveryFrameWhateverItsNumber) {
  constexpr int64_t kMax = int64_t{1} << 62;
  HostFrame input(8, 4, 1);
  const base::LogCapture log;
  for (const int64_t id : {int64_t{7}, int64_t{8}, int64_t{58}, int64_t{109},
                           int64_t{0}, int64_t{1}, int64_t{0}, int64_t{0}, kMax,
                           kMax - 1, int64_t{5000}, int64_t{4900}}) {
    HostFrame output(8, 4);
    Bind("frame_in", id, &input);
    Bind("frame_out", id, &output);
    node_.ProcessFrame(id);
    EXPECT_THAT(output.pixels, Each(1)) << id;
  }
  EXPECT_THAT(log.Errors(), IsEmpty());
}

// Frame 1 gets an input but no output, so the node has to supply a frame itself, described with
// two planes like frame 0. The comparison runs over all of next.pixels from base_ptr[0], so the
// colours must follow the brightness in memory.
TEST_F(BareboneNodeTest, DescribesLaterFramesLikeTheFirst) {
  HostFrame input(8, 4, 1), output(8, 4, 0), next(8, 4, 5);
  Bind("frame_in", 0, &input);
  Bind("frame_out", 0, &output);
  node_.ProcessFrame(0);
  Bind("frame_in", 1, &next);
  node_.ProcessFrame(1);
  QuillFrame result;
  ASSERT_TRUE(node_.HALGetFrame("frame_out", 1, &result));
  ASSERT_EQ(result.num_planes, 2u);
  EXPECT_TRUE(
      std::equal(next.pixels.begin(), next.pixels.end(), result.base_ptr[0]));
}

TEST_F(BareboneNodeTest, GoesOnAfterFramesThatItCannotCopy) {
  HostFrame inputs[] = {{8, 4, 1}, {8, 4, 2}, {8, 4, 3}};
  HostFrame outputs[] = {{8, 4, 0}, {6, 4, 0}, {8, 4, 0}};
  // Only the record loses its pointer. The pixels stay, so the test can see that nothing was
  // written to them.
  outputs[0].record.base_ptr[1] = nullptr;
  const base::LogCapture log;
  for (int id = 0; id < 3; ++id) {
    Bind("frame_in", id, &inputs[id]);
    Bind("frame_out", id, &outputs[id]);
    node_.ProcessFrame(id);
  }
  EXPECT_THAT(outputs[0].pixels, Each(0));
  EXPECT_THAT(outputs[1].pixels, Each(0));
  EXPECT_THAT(outputs[2].pixels, Each(3));
  // Exactly two errors in this order: frame 0 lacks its colour plane, frame 1 is 6 wide instead of
  // 8, and frame 2 logs nothing.
  EXPECT_THAT(log.Errors(),
              ElementsAre("No 4:2:0 frame, because not base_ptr_uv != nullptr.",
                          "Cannot copy a frame of (8, 4) pixels to one of "
                          "(6, 4)."));
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
