/*
 * Checks which arguments make the pool reuse a texture and which make it map a new one, and what
 * clearing and failed mappings leave behind. Each test starts with an empty pool and one 4096-byte
 * block from the fixture. Captured log lines show how often a mapping was started, and the counts
 * of `ion_` show how many native buffers are alive.
 */
#include "wireless/android/camera/common/gl/texture_pool.h"

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/egl_test_host.h"
#include "wireless/android/camera/common/lib_aion/aion.h"
#include "wireless/android/camera/common/lib_aion/aion_standin.h"

namespace wireless_android_camera {
namespace common {
namespace gl {
namespace {

using testing::ElementsAre;
using testing::StartsWith;

constexpr int32_t kLuma = 0x10D;

class SharedAionTexturePoolTest : public testing::Test {
 protected:
  SharedAionTexturePoolTest() {
    aion::Init();
    block_ = aion::Alloc(kSize);
  }
  ~SharedAionTexturePoolTest() override {
    // The pool member is destroyed only after this body has run, so without this call its textures
    // would outlive both the block and the library.
    pool_.Clear();
    aion::Free(block_);
    aion::Deinit();
  }

  static constexpr size_t kSize = 4 * 1024;

  // Members are built in this order and destroyed in reverse, so the EGL host is there before the
  // pool and outlasts it.
  const platform::EglTestHost host_;
  const aion::Standin ion_;
  void* block_;
  SharedAionTexturePool pool_;
};

TEST_F(SharedAionTexturePoolTest, MapsEachLayoutOnce) {
  base::LogCapture log;
  Texture2D* const texture =
      pool_.GetOrCreate(block_, 8, 4, 64, 4, kLuma, kSize, 0);
  ASSERT_NE(texture, nullptr);
  EXPECT_EQ(texture->width(), 8);
  EXPECT_EQ(pool_.GetOrCreate(block_, 8, 4, 64, 4, kLuma, kSize, 0), texture);
  // The size is 256 here instead of 4096, yet the texture is the same because the key leaves the
  // size out.
  EXPECT_EQ(pool_.GetOrCreate(block_, 8, 4, 64, 4, kLuma, 64 * 4, 0), texture);
  // Three calls, but one line: the two repeats were found in the map and never reached the log
  // statement.
  EXPECT_THAT(log.Infos(), ElementsAre(StartsWith("New AIonTexture for 0x")));
  EXPECT_THAT(
      log.Infos()[0],
      testing::EndsWith(
          " width = 8 height = 4 stride = 64 scanline = 4 size = 4096"));
}

// One variation of the base call (offset 0, 8, 4, 64, 4, kLuma, 0). Each row below changes a
// single field, so a failure names the part of the key that was ignored.
struct OtherLayout {
  const char* name;
  int offset, width, height, stride, scanline, hal_format, extra;
};

class OtherLayoutTest : public SharedAionTexturePoolTest,
                        public testing::WithParamInterface<OtherLayout> {};

TEST_P(OtherLayoutTest, HasItsOwnTexture) {
  Texture2D* const texture =
      pool_.GetOrCreate(block_, 8, 4, 64, 4, kLuma, kSize, 0);
  const OtherLayout& c = GetParam();
  Texture2D* const other = pool_.GetOrCreate(
      static_cast<char*>(block_) + c.offset, c.width, c.height, c.stride,
      c.scanline, c.hal_format, kSize, c.extra);
  EXPECT_NE(other, nullptr);
  EXPECT_NE(other, texture);
}

INSTANTIATE_TEST_SUITE_P(
    SharedAionTexturePool, OtherLayoutTest,
    testing::Values(OtherLayout{"Buffer", 64, 8, 4, 64, 4, kLuma, 0},
                    OtherLayout{"Width", 0, 9, 4, 64, 4, kLuma, 0},
                    OtherLayout{"Height", 0, 8, 3, 64, 4, kLuma, 0},
                    OtherLayout{"Stride", 0, 8, 4, 128, 4, kLuma, 0},
                    OtherLayout{"Scanline", 0, 8, 4, 64, 5, kLuma, 0},
                    OtherLayout{"Format", 0, 8, 4, 64, 4, 1, 0},
                    OtherLayout{"Extra", 0, 8, 4, 64, 4, kLuma, 1}),
    [](const auto& info) { return std::string(info.param.name); });

TEST_F(SharedAionTexturePoolTest, ClearUnmaps) {
  pool_.GetOrCreate(block_, 8, 4, 64, 4, kLuma, kSize, 0);
  EXPECT_EQ(ion_.counts().native_buffers, 1);
  pool_.Clear();
  EXPECT_EQ(ion_.counts().native_buffers, 0);
  const base::LogCapture log;
  // The same arguments as before the clear must map and log anew, which shows that no entry
  // survived.
  EXPECT_NE(pool_.GetOrCreate(block_, 8, 4, 64, 4, kLuma, kSize, 0), nullptr);
  EXPECT_EQ(ion_.counts().native_buffers, 1);
  EXPECT_THAT(log.Infos(), ElementsAre(StartsWith("New AIonTexture for 0x")));
}

TEST_F(SharedAionTexturePoolTest, FailedMappingIsTriedAgain) {
  // An array on the stack did not come from aion::Alloc, so it cannot be mapped, and the repeated
  // call must not find a texture either.
  char not_ion[64];
  EXPECT_EQ(pool_.GetOrCreate(not_ion, 8, 1, 64, 1, kLuma, 64, 0), nullptr);
  EXPECT_EQ(pool_.GetOrCreate(not_ion, 8, 1, 64, 1, kLuma, 64, 0), nullptr);
}

}  // namespace
}  // namespace gl
}  // namespace common
}  // namespace wireless_android_camera
