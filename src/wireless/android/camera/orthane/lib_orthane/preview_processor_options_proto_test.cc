/*
 * Pins down the options message: its defaults, its exact bytes and its handling of a warp type
 * that it does not know. The first test reads an empty message, the second compares a filled one
 * with fixed bytes in both directions, and the third sends an unlisted enum value through.
 */
#include <string>

#include "gtest/gtest.h"
#include "wireless/android/camera/orthane/lib_orthane/preview_processor_options.pb.h"

namespace wireless_android_camera {
namespace orthane {
namespace {

TEST(OrthanePreviewProcessorOptionsTest, HasItsDefaults) {
  const OrthanePreviewProcessorOptions options;
  EXPECT_EQ(options.image_width(), 1920);
  EXPECT_EQ(options.image_height(), 1080);
  // The f suffix matters: the field is a float, and the double 0.02 would not be equal to it.
  EXPECT_EQ(options.unused_3(), 0.02f);
  EXPECT_EQ(options.grid_cols(), 33);
  EXPECT_EQ(options.grid_rows(), 25);
  EXPECT_EQ(options.unused_7(), 2);
  EXPECT_EQ(options.diagonal_fov(), 101);
  EXPECT_EQ(options.unused_9(), 1);
  EXPECT_EQ(options.unused_10(), 2);
  EXPECT_EQ(options.unused_11(), 0.1f);
  EXPECT_EQ(options.unused_12(), 0.1f);
  EXPECT_EQ(options.unused_13(), 0.07f);
  EXPECT_EQ(options.unused_14(), 0.9f);
  EXPECT_EQ(options.unused_15(), 0);
  EXPECT_EQ(options.unused_16(), 1);
  EXPECT_EQ(options.warp_type(), OrthanePreviewProcessorOptions::IDENTITY);
  EXPECT_TRUE(options.unused_19());
  EXPECT_FALSE(options.normalize_mesh());
  EXPECT_FALSE(options.IsInitialized());  // Its required fields are absent.
}

TEST(OrthanePreviewProcessorOptionsTest, KeepsItsFormat) {
  OrthanePreviewProcessorOptions options;
  options.set_image_width(640);
  options.set_image_height(480);
  options.set_unused_3(1);
  options.set_grid_cols(9);
  options.set_grid_rows(7);
  options.set_unused_7(-1);
  options.set_diagonal_fov(2);
  options.set_unused_9(1);
  options.set_unused_10(1);
  options.set_unused_11(1);
  options.set_unused_12(1);
  options.set_unused_13(1);
  options.set_unused_14(1);
  options.set_unused_15(1);
  options.set_unused_16(1);
  // The fields set so far include each required one; those set below are optional, so their
  // absence does not matter here.
  EXPECT_TRUE(options.IsInitialized());
  options.mutable_geometric_calibration()->set_image_scale(2);
  options.set_warp_type(OrthanePreviewProcessorOptions::STEREOGRAPHIC);
  options.set_unused_19(false);
  options.set_normalize_mesh(true);

  // The length is given because the bytes contain zeros, at the first of which a plain C string
  // would end.
  const std::string wire(
      "\x08\x80\x05\x10\xe0\x03\x1d\x00\x00\x80\x3f\x28\x09\x30\x07"
      "\x38\xff\xff\xff\xff\xff\xff\xff\xff\xff\x01"
      "\x45\x00\x00\x00\x40\x4d\x00\x00\x80\x3f\x55\x00\x00\x80\x3f"
      "\x5d\x00\x00\x80\x3f\x65\x00\x00\x80\x3f\x6d\x00\x00\x80\x3f"
      "\x75\x00\x00\x80\x3f\x7d\x00\x00\x80\x3f\x85\x01\x00\x00\x80\x3f"
      "\x8a\x01\x05\x55\x00\x00\x00\x40"
      "\x90\x01\x03\x98\x01\x00\xa0\x01\x01",
      89);
  EXPECT_EQ(options.SerializeAsString(), wire);
  OrthanePreviewProcessorOptions parsed;
  ASSERT_TRUE(parsed.ParseFromString(wire));
  EXPECT_EQ(parsed.grid_rows(), 7);
  EXPECT_EQ(parsed.geometric_calibration().image_scale(), 2);
  EXPECT_EQ(parsed.warp_type(), OrthanePreviewProcessorOptions::STEREOGRAPHIC);
}

TEST(OrthanePreviewProcessorOptionsTest, PassesOnUnknownWarpTypes) {
  const std::string wire("\x90\x01\x06", 3);
  OrthanePreviewProcessorOptions parsed;
  // The partial calls are needed as the required fields are absent; a plain parse would return
  // false.
  ASSERT_TRUE(parsed.ParsePartialFromString(wire));
  // An unlisted number of a closed enum is kept among the unknown fields, so the field counts as
  // absent while serializing still writes the number back.
  EXPECT_FALSE(parsed.has_warp_type());
  EXPECT_EQ(parsed.SerializePartialAsString(), wire);
}

}  // namespace
}  // namespace orthane
}  // namespace wireless_android_camera
