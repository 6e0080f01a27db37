#include "wireless/android/camera/orthane/modules/portrait_segmenter_wrapper.h"

#include <memory>
#include <string>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "pellux/brivane/portrait_mode/segmentation/portrait_model.h"
#include "pellux/brivane/portrait_mode/segmentation/portrait_segmenter_options.h"
#include "pellux/brivane/portrait_mode/segmentation/standin_model.h"

namespace wireless_android_camera {
namespace orthane {
namespace {

using common::Plane;
using common::Vector2_32i;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class PortraitSegmenterWrapperTest : public testing::Test {
 protected:
  PortraitSegmenterWrapperTest() {
    // Edges are fractions of the image: left, top, right, bottom.
    faces_.face_boxes = {{0.25f, 0.5f, 0.5f, 1}};
  }

  // As a member, this keeps the model in place from before a test body starts until after it ends.
  const brivane::StandinPortraitModelScope model_;
  Plane<uint8_t, 3> pixels_ = Plane<uint8_t, 3>(640, 480);
  // Refers to the pixels above, which therefore have to be declared first.
  const ImageBufferPtr image_ = ImageBufferPtr(&pixels_);
  lib_face::FaceInfo faces_;
};

TEST_F(PortraitSegmenterWrapperTest, MaskIsBrightestInTheMiddleOfAFace) {
  PortraitSegmenterWrapper segmenter;
  segmenter.SetImagePtr(&image_);
  segmenter.SetFaceInfoPtr(&faces_);
  const base::LogCapture log;
  Plane<uint8_t, 1> mask;
  segmenter.CreateMask(&mask);
  EXPECT_EQ(mask.Size(), (Vector2_32i{256, 192}));
  // The face is 160 pixels wide and 240 high, from (160, 240) on.
  EXPECT_EQ(mask.At(96, 144), 254);
  EXPECT_EQ(mask.At(91, 144), 199);
  EXPECT_EQ(mask.At(101, 144), 199);
  EXPECT_EQ(mask.At(96, 139), 199);
  EXPECT_EQ(mask.At(96, 149), 199);
  EXPECT_THAT(log.Warnings(), IsEmpty());

  // The requested size only causes a warning, and the mask keeps the network's size.
  segmenter.SetMaskSize({128, 96});
  EXPECT_EQ(segmenter.CreateMask().Size(), (Vector2_32i{256, 192}));
  EXPECT_THAT(log.Warnings(), Contains("A mask size of (128, 96) was given, "
                                       "but got overwritten"));
}

TEST_F(PortraitSegmenterWrapperTest, ModelSeesTheImageUpright) {
  // Shows what the model saw in place of the mask.
  brivane::PortraitSegmenterOptions options =
      brivane::PortraitSegmenterOptionsForModel(brivane::kDefaultPortraitModel);
  options.set_output_inference_image(true);
  options.set_use_gpu(false);
  // Stretched, the image fills the whole input, so its corners can be found near the corners of
  // the result.
  options.mutable_input_tensor()->set_resize_type(
      brivane::PortraitSegmenterOptions::STRETCH);
  // Declared before the segmenter, which gets a pointer to these bytes, so that they outlive it.
  const std::vector<uint8_t> model = brivane::StandinPortraitModel();
  PortraitSegmenterWrapper segmenter(
      std::make_unique<brivane::PortraitSegmenter>(model.data(), model.size(),
                                                   options));

  // A part of a larger image, bright in its left upper corner only.
  Plane<uint8_t, 4> whole(700, 500), part, corner;
  // The surroundings are 100 and the part holds only 0 and 200. Rows read with the wrong stride
  // would bring the 100 into view.
  whole.Fill(100);
  ASSERT_TRUE(whole.SubPlane(20, 10, 640, 480, &part));
  part.Fill(0);
  ASSERT_TRUE(part.SubPlane(0, 0, 60, 60, &corner));
  corner.Fill(200);
  const ImageBufferPtr image(&part);
  segmenter.SetImagePtr(&image);
  segmenter.SetFaceInfoPtr(&faces_);

  // Clockwise from the upper left. Each quarter turn moves the bright corner one place on, so
  // after one turn it is at the upper right, (250, 5).
  const Vector2_32i corners[] = {{5, 5}, {250, 5}, {250, 250}, {5, 250}};
  for (int rotation = 0; rotation < 4; ++rotation) {
    segmenter.SetImageRotation(rotation);
    const Plane<uint8_t, 1> seen = segmenter.CreateMask();
    for (int i = 0; i < 4; ++i) {
      EXPECT_EQ(seen.At(corners[i].x(), corners[i].y()),
                i == rotation ? 200 : 0)
          << rotation << " quarter turns, corner " << i;
    }
  }
}

enum class Image { kNone, kGray, kRgb };

struct MissingCase {
  const char* name;
  bool has_model;
  Image image;
  bool has_face;
  const char* warning;
};

// The fixture is already a testing::Test, so only the parameter interface is added. TestWithParam
// would bring in a second one.
class MissingTest : public PortraitSegmenterWrapperTest,
                    public testing::WithParamInterface<MissingCase> {};

TEST_P(MissingTest, MaskShowsNobody) {
  const MissingCase& c = GetParam();
  const common::EmbeddedFile no_models[] = {{}};
  // Must happen before the segmenter is made, because its default argument creates the network
  // right there.
  if (!c.has_model) brivane::SetPortraitModels(no_models);
  Plane<uint8_t, 1> gray_pixels(640, 480);
  const ImageBufferPtr gray_image(&gray_pixels);
  if (!c.has_face) faces_.face_boxes.clear();

  const base::LogCapture log;
  PortraitSegmenterWrapper segmenter;
  // For kNone the setter is not called at all, so the image pointer stays as the segmenter was
  // made.
  if (c.image != Image::kNone) {
    segmenter.SetImagePtr(c.image == Image::kGray ? &gray_image : &image_);
  }
  segmenter.SetFaceInfoPtr(&faces_);
  const Plane<uint8_t, 1> mask = segmenter.CreateMask();
  EXPECT_EQ(mask.Size(), (Vector2_32i{256, 192}));
  for (int y = 0; y < mask.Height(); ++y) {
    // ASSERT ends the test at the first wrong pixel, where EXPECT could report up to 256 * 192 =
    // 49152 of them.
    for (int x = 0; x < mask.Width(); ++x) ASSERT_EQ(mask.At(x, y), 0);
  }
  // Exactly one warning may appear, so the checks after the failed one must not run.
  EXPECT_THAT(log.Warnings(), ElementsAre(HasSubstr(c.warning)));
}

// Each case lacks just one thing, which ties the warning to it.
INSTANTIATE_TEST_SUITE_P(
    PortraitSegmenterWrapper, MissingTest,
    testing::Values(
        MissingCase{"Model", false, Image::kRgb, true, "has no model"},
        MissingCase{"Image", true, Image::kNone, true, "Image not set."},
        MissingCase{"Colors", true, Image::kGray, true, "neither RGB nor RGBA"},
        MissingCase{"Faces", true, Image::kRgb, false, "Empty faces."}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace orthane
}  // namespace wireless_android_camera
