/*
 * Checks the camera's projection matrix and the image record that contains a camera. The record's
 * fixture fills fields of different kinds, and the tests send it through the streams, look at its
 * text line by line and change single fields to see whether the comparison notices. Several
 * expectations rest on the exact labels and blanks that write puts out, so a change of the text
 * form has to be made here too.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImageInfo.h"

#include <gmock/gmock.h>

#include <cmath>
#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

TEST(CameraTest, ProjectsPointsInFrontOfIt) {
  eim_Camera camera;
  EXPECT_NEAR(camera.projectionMatrix.m[0][0], 623.16, 0.01);
  // 2 * atan(1) is a right angle. Half the width over the tangent of half the angle gives 320 / 1
  // = 320, and the last column holds half the width and half the height, negated.
  camera.computeProjectionMatrix(640, 480, 2 * std::atan(1));
  const double expected[3][3] = {{320, 0, -320}, {0, -320, -240}, {0, 0, -1}};
  for (int32 i = 0; i < 9; ++i) {
    EXPECT_NEAR(camera.projectionMatrix.m[i / 3][i % 3], expected[i / 3][i % 3],
                1e-9);
  }
  EXPECT_THAT(errorOf([&] { camera.computeProjectionMatrix(1, 1, 0); }),
              HasSubstr("ert_RangeError"));
  // The failed call has left the matrix alone: -240 is still half of the earlier height of 480.
  EXPECT_EQ(camera.projectionMatrix.m[1][2], -240);
}

TEST(CameraTest, IsEqualUpToRounding) {
  eim_Camera camera;
  // Equality has a tolerance: this width still passes for the default one, while 0.0801 does not.
  camera.baseWidth = 0.080007;
  EXPECT_TRUE(camera == eim_Camera());
  camera.baseWidth = 0.0801;
  EXPECT_FALSE(camera == eim_Camera());
  // Through the base class the assignment compiles for any object, and the mismatch shows only at
  // run time.
  ebs_Object& object = camera;
  EXPECT_THAT(errorOf([&] { object = eim_FloatImage(); }),
              HasSubstr("'eim_FloatImage&' into 'eim_Camera&'"));
}

class ImageInfoTest : public testing::Test {
 protected:
  ImageInfoTest() {
    info.id = 7;
    info.imageNumber = 3;
    info.boundingBox.set(1, 2, 3, 4);
    info.boundingPolygon.append({5, 6});
    info.cameraParam.vergenceAngle = 0.5;
    // Blanks, a comma and quotes test that the text form takes the tag as it stands up to the end
    // of its line.
    info.imageTag = "two words, \"quoted\"";
    info.principalMatrix.m[0][1] = 2;
    info.acquisitionTime.seconds = 1e9;
    info.confidence = 1;
    info.histogramEqualization = true;
  }

  eim_ImageInfo info;
};

TEST_F(ImageInfoTest, KeepsAllInBothForms) {
  // The forms order the tag and the time differently, so each needs its own round trip.
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    const auto copy = readFrom<eim_ImageInfo>(written(info, ioType), ioType);
    EXPECT_TRUE(copy == info) << ioType;
    EXPECT_EQ(copy.imageTag, info.imageTag);
  }
}

TEST_F(ImageInfoTest, HasALineForEachItem) {
  std::string text = written(info);
  EXPECT_THAT(text, testing::StartsWith(
                        "eim_ImageInfo version = 2.00 \nacquisition time = "));
  EXPECT_THAT(text, HasSubstr("\nimage tag =        two words, \"quoted\"\n"
                              "id =               7\n"
                              "sequence number =  -1\n"
                              "sequence counter = 0\n"
                              "image number =     3\n"
                              "bounding box:\n"));
  EXPECT_THAT(text, HasSubstr("vergence angle = 0.5\nprincipal matrix:\n"));
  EXPECT_THAT(text, testing::EndsWith("\nconfidence =  1\n"
                                      "background suppression =  false\n"
                                      "histogram equalization =  true\n"));
  // The version stands at the start of the text, so the first match is the right one.
  text.replace(text.find("2.00"), 4, "2.01");
  EXPECT_THAT(errorOf([&] { readFrom<eim_ImageInfo>(text); }),
              HasSubstr("higher version number '2.01'"));
}

TEST_F(ImageInfoTest, CannotBeSplitByItsTag) {
  // Written as it is, the second line would be read as the id and give 5. With a blank for the
  // line break it stays part of the tag, and the id remains 7.
  info.imageTag = "a\nid = 5";
  EXPECT_EQ(readFrom<eim_ImageInfo>(written(info)).imageTag.str(), "a id = 5");
  EXPECT_EQ(readFrom<eim_ImageInfo>(written(info)).id, 7);
}

TEST_F(ImageInfoTest, KeepsLongOutlines) {
  // Replaces the single vertex of the fixture by 5000, all of which must pass through the text
  // form.
  info.boundingPolygon.size(5000, true);
  EXPECT_TRUE(readFrom<eim_ImageInfo>(written(info)) == info);
}

TEST_F(ImageInfoTest, ComparesEveryItem) {
  eim_ImageInfo copy(info);
  // The fixture has 1: a difference of 0.00005 is within the tolerance, one of 0.0002 is not.
  copy.confidence = 1.00005;
  EXPECT_TRUE(copy == info);
  copy.confidence = 1.0002;
  EXPECT_FALSE(copy == info);
  // Starts again from an equal copy, so that only the vertex can make the difference.
  copy = info;
  copy.boundingPolygon.vertex(0, {5, 7});
  EXPECT_FALSE(copy == info);
  copy = info;
  copy.free();
  // Tag and polygon are now empty, but the id and the box are kept.
  EXPECT_FALSE(copy == info);
  EXPECT_EQ(copy.id, 7);
  EXPECT_EQ(copy.boundingBox.vecMax.y, 4);
}

}  // namespace

FACE_NAMESPACE_END
