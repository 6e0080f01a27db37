/*
 * Drives a whole WarpingNode through a test host: metadata goes in for a frame, Process runs it,
 * and the mesh comes back as "realtime_grid_transform". The mesh counts from the middle of the
 * frame, which spans 65536 by 49152 units whatever its size in pixels. CorrectionStepTest compares
 * single points with numbers worked out by hand, often over several frames, since lens, mode and
 * faces live on in the node. FaceShapeTest turns the mesh back into pixels and follows a modelled
 * face and a straight line through it. Metadata must be sent before Process, and a later Send for
 * the same frame overrides an earlier one.
 */
#include "wireless/android/camera/quillrun/lib_warping_node/correction_step.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <memory>
#include <string>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/common/warp_mesh.h"
#include "wireless/android/camera/quillrun/lib_quillnode/test_host.h"
#include "wireless/android/camera/quillrun/lib_warping_node/warping_node.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using common::Vector2_32f;
using testing::Contains;
using testing::HasSubstr;
using testing::SizeIs;

// 32 by 24 cells have 33 by 25 corners, 825 in all.
constexpr int kNumPoints = 33 * 25;

// Frames of a wide-angle camera that fill the whole sensor.
class CorrectionStepTest : public testing::Test {
 protected:
  // The crop is the full array, so its offset is 0. Stabilization mode 1 leaves the picture its
  // size, which puts the edges of an unbent mesh at exactly 32768 and 24576.
  void SendMetadata(int64_t frame_id, int64_t correction_mode) {
    host_.Send<int64_t>("camera_id", frame_id, {2});
    host_.Send<int64_t>("video_stabilization_mode", frame_id, {1});
    host_.Send<int64_t>("active_sensor_array_size", frame_id, {4000, 3000});
    host_.Send<int64_t>("sensor_crop_info", frame_id, {0, 0, 4000, 3000});
    host_.Send<int64_t>("distortion_correction_mode", frame_id,
                        {correction_mode});
  }

  // The coefficients are in the host's order. Dividing by 2500 puts the right edge at (4000 -
  // 2000) / 2500 = 0.8 and the bottom at 0.6, so a corner has a squared radius of 1.
  void SendLens(int64_t frame_id, const std::vector<float>& coefficients) {
    host_.Send<float>("lens_distortion_coefficients", frame_id, coefficients);
    host_.Send<float>("lens_distortion_normalization", frame_id, {2500, 2500});
    host_.Send<float>("lens_distortion_optical_center", frame_id, {2000, 1500});
    host_.Send<int64_t>("lens_distortion_active_rectangle", frame_id,
                        {0, 0, 4000, 3000});
    host_.Send<int64_t>("lens_distortion_valid_rectangle", frame_id,
                        {0, 0, 4000, 3000});
  }

  // Near the right edge, unless told.
  void SendFace(int64_t frame_id, const std::vector<float>& box = {
                                      3010.5f, 1207.5f, 3390.8f, 1693.9f}) {
    host_.Send<float>("face_rects", frame_id, box);
    // Tests send this again with an empty list for a frame in which the host looked but found
    // nobody. The other records stay, so GetExternalFaces returns an empty list and no error, and
    // the step counts a miss.
    host_.Send<int64_t>("face_ids", frame_id, {1});
    // GetExternalFaces refuses a frame that lacks one of these records, so they go out too, though
    // only the boxes decide whether a new mesh is made.
    host_.Send<float>("face_landmarks_xy", frame_id, std::vector<float>(12));
    host_.Send<float>("face_landmarks_z", frame_id, std::vector<float>(6));
    host_.Send<int64_t>("face_num_landmarks", frame_id, {6});
    host_.Send<float>("face_3d_pose", frame_id, {0, 0, 0});
  }

  // Points lie row by row, with the 825 x values ahead of the y values. The ASSERT leaves only
  // this helper, but does so before a short mesh is indexed.
  void ExpectPoint(int64_t frame_id, int column, int row, float x, float y,
                   float tolerance = 0.1f) {
    const std::vector<float> mesh =
        host_.Get<float>("realtime_grid_transform", frame_id);
    ASSERT_THAT(mesh, SizeIs(2 * kNumPoints));
    EXPECT_NEAR(mesh[33 * row + column], x, tolerance);
    EXPECT_NEAR(mesh[33 * row + column + kNumPoints], y, tolerance);
  }

  TestHost host_{std::make_unique<WarpingNode>()};
};

// At the right edge the squared radius is 0.64, so x becomes 32768 * (1 - 0.1 * 0.64) = 30670.8.
// In the corner it is 1, which leaves 0.9 of 32768 and of 24576.
TEST_F(CorrectionStepTest, StraightensWhatTheLensBends) {
  SendMetadata(0, 1);
  SendLens(0, {-0.1f, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
  host_.Process(0);
  ExpectPoint(0, 32, 12, 30670.8f, 0);
  ExpectPoint(0, 0, 0, -29491.2f, -22118.4f);

  // No lens comes with this frame. Mode 0 must switch the correction off although the node still
  // knows the lens.
  SendMetadata(1, 0);
  host_.Process(1);
  ExpectPoint(1, 0, 0, -32768, -24576);
}

// Index 6 is the first tangential coefficient and has to arrive in third place. At the right edge
// it moves y by 0.01 * 0.64 * 2500 = 16 pixels, which is 16 / 3000 * 49152 = 262.1 units, and
// leaves x alone. Read as a radial term, it would move x instead.
TEST_F(CorrectionStepTest, KnowsTheHostsOrderOfCoefficients) {
  SendMetadata(0, 1);
  SendLens(0, {0, 0, 0, 0, 0, 0, 0.01f, 0, 0, 0, 0, 0});
  host_.Process(0);
  ExpectPoint(0, 32, 12, 32768, 262.1f);
}

TEST_F(CorrectionStepTest, KeepsTheMarginOfStabilisation) {
  SendMetadata(0, 0);
  SendLens(0, std::vector<float>(12));
  // Overrides the 1 from SendMetadata. The picture becomes 0.85 times as large, so the mesh has to
  // reach 1 / 0.85 times as far, beyond the frame's own edge.
  host_.Send<int64_t>("video_stabilization_mode", 0, {0});
  host_.Process(0);
  ExpectPoint(0, 0, 0, -32768 / 0.85f, -24576 / 0.85f);
}

TEST_F(CorrectionStepTest, KeepsTheLastModeWhenGivenNone) {
  SendMetadata(0, 1);
  SendLens(0, {-0.1f, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
  host_.Process(0);
  // Run caps the mode before adding to it, so that -1, a huge number once unsigned, ends up as one
  // that the manager refuses. The log is captured anew in each round, so each of the modes has to
  // cause its own error.
  for (const int64_t mode : {3, 4, -1}) {
    SendMetadata(1, mode);
    const base::LogCapture log;
    host_.Process(1);
    EXPECT_THAT(log.Errors(), Contains(HasSubstr("No face-correction mode")));
    ExpectPoint(1, 32, 12, 30670.8f, 0);
  }
}

TEST_F(CorrectionStepTest, WaitsForAllDataOfTheLens) {
  SendMetadata(0, 1);
  SendLens(0, {-0.1f, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
  // Without a focal length GetCalibration fails, no manager is made and the frame gets the default
  // mesh.
  host_.Send<float>("lens_distortion_normalization", 0, {0, 0});
  host_.Process(0);
  ExpectPoint(0, 32, 12, 32768, 0);

  SendMetadata(1, 1);
  SendLens(1, {-0.1f, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
  host_.Process(1);
  ExpectPoint(1, 32, 12, 30670.8f, 0);

  SendMetadata(2, 1);
  // The lens is known by now, but a crop without size still leads to the default mesh.
  host_.Send<int64_t>("sensor_crop_info", 2, {0, 0, 0, 0});
  host_.Process(2);
  ExpectPoint(2, 32, 12, 32768, 0);
}

TEST_F(CorrectionStepTest, RecoversFromImpossibleData) {
  SendMetadata(0, 1);
  SendLens(0, {-0.1f, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
  // The crop's offset becomes about a billion pixels, which drives the mesh past what IsPlausible
  // accepts. Run then answers with the default mesh and drops the manager.
  host_.Send<int64_t>("active_sensor_array_size", 0, {4000, 2139095040});
  host_.Process(0);
  ExpectPoint(0, 32, 12, 32768, 0);

  SendMetadata(1, 1);
  // The description equals the one before. A new manager is made only because the old one is gone,
  // as HasPreviewManager checks for that besides comparing descriptions.
  SendLens(1, {-0.1f, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
  host_.Process(1);
  ExpectPoint(1, 32, 12, 30670.8f, 0);
}

TEST_F(CorrectionStepTest, WaitsForALensThatCanBe) {
  constexpr float kNan = std::numeric_limits<float>::quiet_NaN();
  const base::LogCapture log;
  // The manager has no lens, so HasPreviewManager looks again in each frame. It compares
  // serialized bytes, in which a NaN equals itself, and so finds the same lens and doesn't have it
  // refused again. Otherwise the errors would pile up with the frames.
  for (int64_t id = 0; id < 3; ++id) {
    SendMetadata(id, 1);
    SendLens(id, {kNan, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
    host_.Process(id);
    ExpectPoint(id, 32, 12, 32768, 0);
  }
  EXPECT_THAT(log.Errors(), SizeIs(3));  // One for each kind of correction.

  SendMetadata(3, 1);
  SendLens(3, {-0.1f, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
  host_.Process(3);
  ExpectPoint(3, 32, 12, 30670.8f, 0);
}

TEST_F(CorrectionStepTest, GivesFacesBackTheirShape) {
  // One of the frame's 4000 pixels is 65536 / 4000 = 16.4 units wide, so this allows an error of
  // about a pixel.
  constexpr float kPixel = 16;
  host_.SetProperty("persist.camera.warping.liverf", uint8_t{1});
  SendMetadata(0, 0);
  SendLens(0, std::vector<float>(12));
  host_.Process(0);
  ExpectPoint(0, 32, 12, 32768, 0, kPixel);

  // The host may search for faces in a part of the frame.
  host_.Send<int64_t>("sensor_fd_buffer_crop_info", 1, {0, 375, 4000, 2250});
  SendMetadata(1, 0);
  SendFace(1);
  host_.Process(1);
  // Unbent, this point would be at (18432, -2048). It lies at pixel (3125, 1375), inside the
  // face's box, and moves by about 72 pixels. The box counts in pixels of the sensor's array, so
  // the detection crop sent above must not shift it.
  ExpectPoint(1, 25, 11, 17254.7f, -1992.4f, kPixel);
  ExpectPoint(1, 16, 11, -561.0f, -1945.6f, kPixel);
  ExpectPoint(1, 25, 16, 17360.6f, 7827.4f, kPixel);

  // Without news of the face, it stays.
  SendMetadata(2, 0);
  // No face records at all make GetExternalFaces return an error, which keeps the last mesh,
  // whereas an empty list would count as a miss.
  host_.Process(2);
  ExpectPoint(2, 25, 11, 17254.7f, -1992.4f, kPixel);
}

TEST_F(CorrectionStepTest, KeepsFacesThatTheHostMissesForAMoment) {
  host_.SetProperty("persist.camera.warping.liverf", uint8_t{1});
  SendLens(0, std::vector<float>(12));
  for (int64_t id = 0; id < 12; ++id) {
    SendMetadata(id, 0);
    SendFace(id);
    if (id > 0) host_.Send<int64_t>("face_ids", id, {});
    host_.Process(id);
  }
  // The face was last seen in frame 0. Frame 10 is the tenth miss and still keeps the mesh, frame
  // 11 is one too many and gets an unbent one.
  ExpectPoint(10, 25, 11, 17254.7f, -1992.4f, 16);
  ExpectPoint(11, 25, 11, 18432, -2048);
}

TEST_F(CorrectionStepTest, BendsNoVideoForTheFacesOfTheOneBefore) {
  host_.SetProperty("persist.camera.warping.liverf", uint8_t{1});
  SendLens(50, std::vector<float>(12));
  // Another camera filmed before frame 90, and frames are counted anew from 0.
  for (const int64_t id : {50, 90, 91, 0}) {
    // Frame 90 comes 40 frames after the last face, more than the 10 allowed. Frame 0 after 91
    // gives a negative difference, which turns into a huge unsigned number and so is too many as
    // well.
    const bool has_face = id == 50 || id == 91;
    SendMetadata(id, 0);
    SendFace(id);
    if (!has_face) host_.Send<int64_t>("face_ids", id, {});
    host_.Process(id);
    ExpectPoint(id, 25, 11, has_face ? 17254.7f : 18432,
                has_face ? -1992.4f : -2048, 16);
  }
}

// With forphoto set to 1, a single frame without the face is enough to drop it, where a video
// would keep it for ten.
TEST_F(CorrectionStepTest, BendsNoPhotoForTheFacesOfTheOneBefore) {
  host_.SetProperty("persist.camera.warping.forphoto", 1u);
  host_.SetProperty("persist.camera.warping.liverf", uint8_t{1});
  SendLens(0, std::vector<float>(12));
  for (const int64_t id : {0, 1}) {
    SendMetadata(id, 0);
    SendFace(id);
    if (id == 1) host_.Send<int64_t>("face_ids", id, {});
    host_.Process(id);
  }
  ExpectPoint(1, 25, 11, 18432, -2048);
}

TEST_F(CorrectionStepTest, LeavesNothingWhereAFaceWas) {
  host_.SetProperty("persist.camera.warping.liverf", uint8_t{1});
  SendLens(0, std::vector<float>(12));
  for (const int64_t id : {0, 1, 2}) {
    SendMetadata(id, 0);
    SendFace(id);
    // A turning phone carries faces further than their width.
    if (id == 1) host_.Send<float>("face_rects", id, {610, 1207, 990, 1693});
    host_.Process(id);
  }
  // Exactly equal, not just near: the mesh may depend only on the present faces, not on where the
  // solver ended for the frame before.
  EXPECT_EQ(host_.Get<float>("realtime_grid_transform", 2),
            host_.Get<float>("realtime_grid_transform", 0));
}

TEST_F(CorrectionStepTest, MakesNewMeshesOnlyForFacesThatMove) {
  host_.SetProperty("persist.camera.warping.liverf", uint8_t{1});
  SendLens(0, std::vector<float>(12));
  const std::vector<float> here = {3010, 1200, 3390, 1700};
  const std::vector<float> there = {3020, 1200, 3400, 1700};
  std::vector<std::vector<float>> meshes;
  const base::LogCapture log;
  for (const auto& box : {here, here, there, there, here}) {
    const int64_t frame_id = meshes.size();
    SendMetadata(frame_id, 0);
    SendFace(frame_id, box);
    // A new id in each frame must not count as news, since only the boxes are compared.
    host_.Send<int64_t>("face_ids", frame_id, {frame_id});
    host_.Process(frame_id);
    meshes.push_back(host_.Get<float>("realtime_grid_transform", frame_id));
  }
  EXPECT_EQ(meshes[1], meshes[0]);
  EXPECT_NE(meshes[2], meshes[0]);
  EXPECT_EQ(meshes[3], meshes[2]);
  EXPECT_EQ(meshes[4], meshes[0]);
  // Frames 0, 2 and 4 bring a box that differs from the last one, so three of the five frames are
  // solved.
  EXPECT_THAT(log.Infos(), Contains(HasSubstr("Level 0: cost")).Times(3));
}

// A lens that sees 93 degrees from left to right, and somebody's round face
// near the edge.
struct FaceShapeCase {
  const char* name;
  float k1;  // How the lens bends.
  int64_t correction_mode;
  // 1 leaves the picture its size, 0 makes it 0.85 times as large.
  int64_t stabilization_mode;
  // What the first frame shows. The face is in the second, which is whole.
  int64_t first_width, first_height;
};

class FaceShapeTest : public CorrectionStepTest,
                      public testing::WithParamInterface<FaceShapeCase> {
 protected:
  // Serves both PixelOf and the metadata, so that the node is told of the same lens that the model
  // captures with. Half the width gives atan(2000 / 1900), about 46.5 degrees to each side.
  static constexpr float kFocalLengthPx = 1900;

  // Gives the second frame the face.
  void SetUp() override;

  // Where the second frame's warped picture shows what was captured here.
  Vector2_32f Warped(const Vector2_32f& captured) const {
    Vector2_32f place = captured;
    // The mesh leads from the warped picture to the captured one, so the way back is searched for
    // step by step. Each step adds what is still missing. This settles as long as the mesh is
    // close to the identity: where it stretches by 1 / 0.85, an error shrinks to about 0.18 of
    // itself each time.
    for (int i = 0; i < 30; ++i) place += captured - SampleMesh(mesh_, place);
    return place;
  }

  // Where the camera captures a direction.
  Vector2_32f PixelOf(float x, float y, float z) const {
    // A pinhole projection, then the radial bending that the node has to undo. The face's middle
    // has x / z = tan(36 degrees) = 0.727, which lands at pixel 3380 with a straight lens and near
    // 3322 with k1 = -0.08.
    const Vector2_32f p{x / z, y / z};
    const float r2 = p.x() * p.x() + p.y() * p.y();
    return Vector2_32f{2000, 1500} +
           kFocalLengthPx * (1 + GetParam().k1 * r2) * p;
  }

  // Around the face, which lies 36 degrees to the right and looks here.
  std::vector<Vector2_32f> Outline() const {
    constexpr float kSize = 0.09f;
    // The circle stands at right angles to the line of sight, as a face does that looks at the
    // camera. Its middle is the direction (sine, 0, cosine), and "right" runs along (cosine, 0,
    // -sine).
    const float sine = std::sin(0.2f * kPi), cosine = std::cos(0.2f * kPi);
    std::vector<Vector2_32f> outline;
    for (float angle = 0; angle < 2 * kPi; angle += 0.02f) {
      const float right = kSize * std::cos(angle);
      const float down = kSize * std::sin(angle);
      outline.push_back(
          PixelOf(sine + cosine * right, down, cosine - sine * right));
    }
    return outline;
  }

  static constexpr float kPi = 3.14159265f;
  // For each place in the warped picture, a shader looks up what it shows.
  common::LookupMesh mesh_{32, 24, 125};
};

// Left, top, right, bottom.
std::array<float, 4> BoxAround(const std::vector<Vector2_32f>& points) {
  // Starts inside out, so that the first point sets all four sides. The order is that of the
  // host's face rectangles, so SetUp can send the result as it is.
  std::array<float, 4> box = {1e9f, 1e9f, -1e9f, -1e9f};
  for (const Vector2_32f& point : points) {
    box = {std::min(box[0], point.x()), std::min(box[1], point.y()),
           std::max(box[2], point.x()), std::max(box[3], point.y())};
  }
  return box;
}

float WidthOverHeight(const std::vector<Vector2_32f>& outline) {
  const std::array<float, 4> box = BoxAround(outline);
  return (box[2] - box[0]) / (box[3] - box[1]);
}

void FaceShapeTest::SetUp() {
  const FaceShapeCase& c = GetParam();
  // The first frame has no face but makes the live processor for its own size. The second must
  // keep that processor if the shape is the same and replace it if not.
  host_.SetProperty("persist.camera.warping.liverf", uint8_t{1});
  for (const int64_t id : {0, 1}) {
    SendMetadata(id, c.correction_mode);
    SendLens(id, {c.k1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
    host_.Send<int64_t>("video_stabilization_mode", id, {c.stabilization_mode});
    host_.Send<float>("lens_distortion_normalization", id,
                      {kFocalLengthPx, kFocalLengthPx});
    if (id == 0) {
      host_.Send<int64_t>("sensor_crop_info", id,
                          {0, 0, c.first_width, c.first_height});
    } else {
      const std::array<float, 4> box = BoxAround(Outline());
      SendFace(id, {box.begin(), box.end()});
    }
    host_.Process(id);
  }
  const std::vector<float> transform =
      host_.Get<float>("realtime_grid_transform", 1);
  // Undoes the normalization: 17254.7 / 65536 + 0.5 = 0.763 of 4000 is pixel 3053.
  for (int i = 0; i < kNumPoints; ++i) {
    mesh_.GridData().At(i % 33, i / 33) = {
        (transform[i] / 65536 + 0.5f) * 4000,
        (transform[i + kNumPoints] / 49152 + 0.5f) * 3000};
  }
}

TEST_P(FaceShapeTest, IsNaturalInTheWarpedPicture) {
  std::vector<Vector2_32f> outline = Outline();
  // Makes sure that there is something to correct. Perspective widens the face by 1 / cos(36
  // degrees) = 1.24, and the lens with k1 = -0.08 squeezes that to about 1.13, just above the
  // bound.
  EXPECT_GT(WidthOverHeight(outline), 1.12f);
  for (Vector2_32f& point : outline) point = Warped(point);
  EXPECT_NEAR(WidthOverHeight(outline), 1, 0.08f);
}

TEST_P(FaceShapeTest, LeavesLinesElsewhereStraight) {
  std::vector<Vector2_32f> line;
  // The line lies at the upper left, away from the face. The bending lens captures it with a sag
  // of about 80 pixels, of which less than 2 may remain. The width is checked so that a collapsed
  // line can't pass for a straight one.
  for (float x = -0.9f; x < 0; x += 0.05f) {
    line.push_back(Warped(PixelOf(x, -0.65f, 1)));
  }
  const std::array<float, 4> box = BoxAround(line);
  EXPECT_GT(box[2] - box[0], 1200);
  EXPECT_LT(box[3] - box[1], 2);
}

// 2000 by 1500 and 1000 by 750 have the shape of the second frame, so the processor stays and its
// mesh is rescaled. 3000 by 3000 is off by a third and forces a new one. The names become part of
// the test names, so they must be unique and free of spaces.
INSTANTIATE_TEST_SUITE_P(
    CorrectionStep, FaceShapeTest,
    testing::Values(
        FaceShapeCase{"StraightLens", 0, 0, 1, 4000, 3000},
        FaceShapeCase{"StraightLensInCorrectionMode", 0, 1, 1, 4000, 3000},
        FaceShapeCase{"BendingLens", -0.08f, 1, 1, 4000, 3000},
        FaceShapeCase{"StraightLensWithoutMargin", 0, 0, 0, 4000, 3000},
        FaceShapeCase{"BendingLensWithoutMargin", -0.08f, 1, 0, 4000, 3000},
        FaceShapeCase{"AfterZoom", 0, 0, 1, 2000, 1500},
        FaceShapeCase{"BendingLensAfterZoom", -0.08f, 1, 1, 1000, 750},
        FaceShapeCase{"AfterSquareFrame", 0, 0, 1, 3000, 3000}),
    [](const auto& info) { return std::string(info.param.name); });

TEST_F(CorrectionStepTest, CorrectsFacesInZoomedFrames) {
  host_.SetProperty("persist.camera.warping.liverf", uint8_t{1});
  for (const int64_t id : {0, 1}) {
    SendMetadata(id, 0);
    SendLens(id, std::vector<float>(12));
    if (id == 1)
      host_.Send<int64_t>("sensor_crop_info", id, {1000, 750, 2000, 1500});
    host_.Process(id);
    // No faces are sent, so the points must stay evenly spaced, column 8 at -16384 for instance.
    // The second frame uses the processor made for one twice as wide, and without rescaling its
    // mesh the spacing would be wrong.
    for (const int column : {0, 8, 16, 31, 32}) {
      ExpectPoint(id, column, 12, (column / 32.0f - 0.5f) * 65536, 0);
    }
  }
}

TEST_F(CorrectionStepTest, StraightensFramesWhoseFacesItCannotCorrect) {
  SendMetadata(0, 1);
  SendLens(0, {-0.1f, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
  host_.Process(0);
  // How much this lens sees is no longer known.
  host_.Send<float>("lens_distortion_normalization", 1, {0, 0});
  // Set only now, because frame 0 would otherwise have made a live processor from its good focal
  // length, and this frame would keep it. The preview manager holds on to its lens and still
  // straightens.
  host_.SetProperty("persist.camera.warping.liverf", uint8_t{1});
  SendMetadata(1, 1);
  SendFace(1);
  const base::LogCapture log;
  host_.Process(1);
  ExpectPoint(1, 32, 12, 30670.8f, 0);
  EXPECT_THAT(log.Infos(),
              Contains(HasSubstr("Failed to create LiveOrthaneProcessor")));
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
