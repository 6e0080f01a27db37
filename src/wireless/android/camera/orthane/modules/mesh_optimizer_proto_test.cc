/*
 * Pins down the defaults of the mesh optimizer's messages and the exact bytes they are stored as.
 * The defaults are read back after Clear, while the format tests fill the messages, compare the
 * serialized string with a literal and parse bytes again. A changed field number, type or default
 * makes these tests fail, and with it data written earlier could be read differently.
 */
#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "wireless/android/camera/orthane/modules/mesh_optimizer.pb.h"

namespace wireless_android_camera {
namespace orthane {
namespace {

using testing::ElementsAre;

TEST(MeshOptimizerOptionsTest, HasItsDefaults) {
  MeshOptimizerOptions options;
  options.set_face_weight(1);
  options.set_max_num_iterations(7);
  // Two fields were set to other values before, so this also shows that Clear brings back the
  // declared defaults, not zeros.
  options.Clear();
  EXPECT_EQ(options.face_weight(), 4);
  EXPECT_EQ(options.homography_weight(), 0);
  EXPECT_EQ(options.smoothness_weight(), 0.5f);
  EXPECT_EQ(options.line_bending_weight(), 2);
  EXPECT_EQ(options.quad_similarity_weight(), 0);
  EXPECT_EQ(options.padding_x(), 4);
  EXPECT_EQ(options.padding_y(), 4);
  EXPECT_EQ(options.boundary_weight(), 4);
  // The field is a float, so the literal needs its suffix: as a double, 1e-8 would differ from the
  // nearest float.
  EXPECT_EQ(options.function_tolerance(), 1e-8f);
  EXPECT_EQ(options.max_num_iterations(), 2);
  EXPECT_EQ(options.pyramid_depth(), 1);
  EXPECT_EQ(options.initial_trust_region_radius(), 1e15f);
  EXPECT_FALSE(options.relax_boundary());
  EXPECT_EQ(options.scale_weight(), 2000);
  EXPECT_EQ(options.scale_target(), 1);
}

TEST(MeshOptimizerOptionsTest, KeepsItsFormat) {
  MeshOptimizerOptions options;
  // Neighbouring fields of the same type get different values, such as 3 and 4 for the two
  // paddings. If their numbers were swapped, the bytes would change.
  options.set_face_weight(1);
  options.set_homography_weight(2);
  options.set_smoothness_weight(1);
  options.set_line_bending_weight(2);
  options.set_quad_similarity_weight(1);
  options.set_padding_x(3);
  options.set_padding_y(4);
  options.set_boundary_weight(2);
  options.set_function_tolerance(1);
  options.set_max_num_iterations(5);
  options.set_pyramid_depth(6);
  options.set_initial_trust_region_radius(2);
  options.set_relax_boundary(true);
  options.set_scale_weight(1);
  options.set_scale_target(2);
  // The length has to be given, because the bytes contain zeros and a string made from the bare
  // literal would end at the first one.
  const std::string wire(
      "\x0d\x00\x00\x80\x3f\x15\x00\x00\x00\x40\x1d\x00\x00\x80\x3f"
      "\x25\x00\x00\x00\x40\x2d\x00\x00\x80\x3f\x30\x03\x38\x04"
      "\x45\x00\x00\x00\x40\x4d\x00\x00\x80\x3f\x50\x05\x58\x06"
      "\x65\x00\x00\x00\x40\x68\x01\x75\x00\x00\x80\x3f\x7d\x00\x00\x00\x40",
      60);
  EXPECT_EQ(options.SerializeAsString(), wire);
  MeshOptimizerOptions parsed;
  ASSERT_TRUE(parsed.ParseFromString(wire));
  // One integer, one bool and one float stand for the rest on the way back.
  EXPECT_EQ(parsed.padding_y(), 4);
  EXPECT_TRUE(parsed.relax_boundary());
  EXPECT_EQ(parsed.scale_target(), 2);
}

TEST(MeshOptimizerOutputTest, KeepsItsFormat) {
  MeshOptimizerOutput output;
  // Both costs read -1 until they are set, which keeps 0 free as a value of its own.
  EXPECT_EQ(output.initial_cost(), -1);
  EXPECT_EQ(output.final_cost(), -1);
  output.set_initial_cost(2);
  output.set_final_cost(1);
  // Two entries in one list and one in the other show how repeated values are laid out and that
  // their order is kept.
  output.add_data_face_scale(1);
  output.add_data_face_scale(2);
  output.add_homography_face_scale(2);
  LayerOutput* const layer = output.add_layer_output();
  layer->set_level(3);
  layer->set_iterations(4);
  const std::string costs("\x0d\x00\x00\x00\x40\x15\x00\x00\x80\x3f", 10);
  const std::string scales(
      "\x1d\x00\x00\x80\x3f\x1d\x00\x00\x00\x40\x25\x00\x00\x00\x40", 15);
  const std::string layers("\x2a\x04\x08\x03\x10\x04", 6);
  EXPECT_EQ(output.SerializeAsString(), costs + scales + layers);

  // Scales may come packed.
  MeshOptimizerOutput parsed;
  // A parser must take a repeated number field in either form. The message then holds the same
  // scales as above.
  ASSERT_TRUE(parsed.ParseFromString(
      costs +
      std::string("\x1a\x08\x00\x00\x80\x3f\x00\x00\x00\x40"
                  "\x22\x04\x00\x00\x00\x40",
                  16) +
      layers));
  EXPECT_THAT(parsed.data_face_scale(), ElementsAre(1, 2));
  EXPECT_THAT(parsed.homography_face_scale(), ElementsAre(2));
  // Writing does not keep the packed form that was read, but returns to one entry after another.
  EXPECT_EQ(parsed.SerializeAsString(), costs + scales + layers);
}

}  // namespace
}  // namespace orthane
}  // namespace wireless_android_camera
