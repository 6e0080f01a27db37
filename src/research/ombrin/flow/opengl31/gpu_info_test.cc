/*
 * Reads the properties of a live GL context and compares them with GL's own answer and with lower
 * bounds, then covers the failing read and the mapping from renderer names to vendors. Only the
 * first test makes a context, and it lives no longer than that test.
 */
#include "research/ombrin/flow/opengl31/gpu_info.h"

#include <GLES3/gl31.h>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/egl_test_host.h"

namespace research::ombrin::flow::opengl {
namespace {

TEST(GpuInfoTest, DescribesTheCurrentContext) {
  const platform::EglTestHost host;
  GpuInfo info;
  ASSERT_TRUE(ReadGpuInfo(&info).ok());
  EXPECT_EQ(info.renderer_name,
            reinterpret_cast<const char*>(glGetString(GL_RENDERER)));
  EXPECT_THAT(info.version, testing::StartsWith("OpenGL ES 3."));
  EXPECT_EQ(info.major_version, 3);
  EXPECT_THAT(info.extensions, testing::Contains("GL_OES_EGL_image"));
  // The least that the standard asks for.
  EXPECT_GE(info.max_ssbo_bindings, 4);
  EXPECT_GE(info.max_image_units, 4);
  EXPECT_GE(info.max_work_group_size[0], 128);
  EXPECT_GE(info.max_work_group_size[2], 64);
  EXPECT_GE(info.max_work_group_invocations, 128);
  EXPECT_GE(info.max_texture_size, 2048);
  EXPECT_GE(info.max_3d_texture_size, 256);
}

TEST(GpuInfoTest, FailsWithoutContext) {
  GpuInfo info;
  // A value set beforehand shows that a failed read leaves this field alone.
  info.renderer_name = "kept";
  EXPECT_FALSE(ReadGpuInfo(&info).ok());
  EXPECT_EQ(info.renderer_name, "kept");
}

TEST(GpuInfoTest, FirstKnownNameIsTheVendor) {
  EXPECT_EQ(VendorOfRenderer("Mali-G78"), GpuVendor::kMali);
  EXPECT_EQ(VendorOfRenderer("Adreno (TM) 630"), GpuVendor::kAdreno);
  EXPECT_EQ(VendorOfRenderer("PowerVR Rogue"), GpuVendor::kPowerVR);
  // Both names are known and NVIDIA stands first in the text, yet kIntel is expected: the order of
  // the lookup decides, not the position. The next case shows that lower case matches too.
  EXPECT_EQ(VendorOfRenderer("NVIDIA over INTEL"), GpuVendor::kIntel);
  EXPECT_EQ(VendorOfRenderer("nvidia"), GpuVendor::kNvidia);
  EXPECT_EQ(VendorOfRenderer("llvmpipe"), GpuVendor::kUnknown);
}

}  // namespace
}  // namespace research::ombrin::flow::opengl
