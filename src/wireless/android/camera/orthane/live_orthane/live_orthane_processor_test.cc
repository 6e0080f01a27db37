/*
 * Runs the whole processor on a made-up wide-angle camera and looks at the mesh that comes out.
 * Fixed vertices guard the correction itself; other tests ask that the mesh moves smoothly with a
 * face, never folds, follows the crop and returns to the identity when there is nothing to do or
 * something fails. The helpers at the top supply a camera, a request and a face that work, and
 * each test changes what it needs. Creation is tested through the reason in the log, since a
 * refused processor is only a null pointer.
 */
#include "wireless/android/camera/orthane/live_orthane/live_orthane_processor.h"

#include <cmath>
#include <functional>
#include <limits>
#include <string>
#include <utility>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "pellux/brivane/portrait_mode/segmentation/standin_model.h"
#include "wireless/android/camera/orthane/live_orthane/use_case_profiles.h"

namespace wireless_android_camera {
namespace orthane {
namespace {

using common::Vector2_32f;
using common::WarpMesh;
using lib_face::FaceInfo;
using testing::Contains;

void SetSize(int32_t width, int32_t height, Vec2i* size) {
  size->set_x(width);
  size->set_y(height);
}

// Sensor and image have the same size, so that a pixel of one is a pixel of the other. With a grid
// of 33 by 25 vertices a cell measures 125 by 125 pixels.
CameraInfo WideCamera() {
  CameraInfo camera;
  camera.set_field_of_view(90);
  SetSize(4000, 3000, camera.mutable_sensor_rect()->mutable_size());
  SetSize(4000, 3000, camera.mutable_image_size());
  return camera;
}

// The crop's corner is left unset and so stays at (0, 0).
FrameRequest WholeSensor() {
  FrameRequest request;
  SetSize(4000, 3000, request.mutable_crop_rect()->mutable_size());
  return request;
}

// No test with this profile sets an image; the face boxes are enough for it.
UseCaseOptions Preview() { return *GetUseCaseOptions(kFrontPhotoPreview); }

// A face near the upper right corner.
FaceInfo FaceNearCorner() {
  FaceInfo faces;
  // Left, right, top, bottom, written as pixels over the image size. Vertex (25, 11), at rest at
  // (3125, 1375), lies inside this box, which is why the tests look at it.
  faces.face_boxes = {
      {3010.5f / 4000, 3390.8f / 4000, 1207.5f / 3000, 1693.9f / 3000}};
  return faces;
}

void ExpectVertex(const WarpMesh& mesh, int column, int row, float x, float y) {
  // The host's units: 65536 by 49152 over the image, counted from the centre.
  const Vector2_32f& vertex = mesh.GridData().At(column, row);
  // The tolerance of 4 units is about a quarter of a pixel: 4 / 65536 * 4000 = 0.24.
  EXPECT_NEAR((vertex.x() / 4000 - 0.5f) * 65536, x, 4)
      << column << ", " << row;
  EXPECT_NEAR((vertex.y() / 3000 - 0.5f) * 49152, y, 4)
      << column << ", " << row;
}

void ExpectIdentity(const WarpMesh& mesh,
                    const common::Vector2_32i& size = {33, 25}) {
  // Stops the helper at a wrong size, as the loops below would otherwise read outside the grid.
  // The vertices are then compared exactly, so even a tiny shift counts.
  ASSERT_EQ(mesh.GridData().Size(), size);
  for (int row = 0; row < size.y(); ++row) {
    for (int column = 0; column < size.x(); ++column) {
      EXPECT_EQ(mesh.GridData().At(column, row),
                mesh.GridPosition(column, row));
    }
  }
}

// Puts the vertices in a vector, row by row, so that two meshes can be compared in a single
// EXPECT_EQ.
std::vector<Vector2_32f> Vertices(const WarpMesh& mesh) {
  const common::Plane<float, 2>& points = mesh.GridData();
  std::vector<Vector2_32f> vertices;
  for (int row = 0; row < points.Height(); ++row) {
    for (int column = 0; column < points.Width(); ++column) {
      vertices.push_back(points.At(column, row));
    }
  }
  return vertices;
}

TEST(LiveOrthaneProcessorTest, GivesAFaceItsShape) {
  const auto processor = LiveOrthaneProcessor::Create(WideCamera(), Preview());
  ExpectIdentity(processor->OutputMesh());
  processor->SetFrameRequest(WholeSensor());
  processor->SetFaceInfo(FaceNearCorner());
  // The face stays until there is another one.
  for (int frame = 0; frame < 2; ++frame) {
    ASSERT_TRUE(processor->Process().ok());
    const WarpMesh& mesh = processor->OutputMesh();
    // 17254.7 units are (17254.7 / 65536 + 0.5) * 4000 = 3053 pixels: the vertex moves from 3125
    // some 72 pixels towards the centre. The other two lie outside the face and follow it by a
    // smaller way.
    ExpectVertex(mesh, 25, 11, 17254.7f, -1992.4f);
    ExpectVertex(mesh, 16, 11, -561.0f, -1949.9f);
    ExpectVertex(mesh, 25, 16, 17360.6f, 7827.4f);
  }
  // An empty list is not the same as no list: Process succeeds and the mesh goes back to rest.
  processor->SetFaceInfo(FaceInfo());
  EXPECT_TRUE(processor->Process().ok());
  ExpectIdentity(processor->OutputMesh());
}

// Where a face begins, and how it moves while it goes one to the right.
struct SlowFaceCase {
  const char* name;
  FaceInfo::Vector4_32f box;
  // In fractions of the height for each fraction of the width, so -1 means upwards.
  float down;
  std::vector<FaceInfo::Vector4_32f> others = {};  // These stay.
};

class SlowFaceTest : public testing::TestWithParam<SlowFaceCase> {};

// Compares each mesh with the one before. Weights that switch on or off as a box crosses a vertex
// would show up here as a jump.
TEST_P(SlowFaceTest, MovesTheMeshWithoutJumps) {
  const auto processor = LiveOrthaneProcessor::Create(WideCamera(), Preview());
  processor->SetFrameRequest(WholeSensor());
  common::Plane<float, 2> last;
  // By a pixel of a Full HD frame each time, and across a whole cell.
  for (int step = 0; step < 64; ++step) {
    // A step is 4000 / 1920, about 2.1 pixels of the image, and the 63 steps after the first add
    // up to 131, more than the 125 of a cell.
    const float x = step / 1920.0f;
    const float y = x * GetParam().down;
    FaceInfo faces;
    faces.face_boxes = GetParam().others;
    // The same x goes to left and right and the same y to top and bottom, so the box moves without
    // changing its size.
    faces.face_boxes.push_back(GetParam().box +
                               FaceInfo::Vector4_32f{x, x, y, y});
    processor->SetFaceInfo(faces);
    ASSERT_TRUE(processor->Process().ok());
    common::Plane<float, 2> vertices = processor->OutputMesh().GridData();
    // The first step has nothing to compare with, as the last mesh is still empty.
    for (int row = 0; step > 0 && row < vertices.Height(); ++row) {
      for (int column = 0; column < vertices.Width(); ++column) {
        const Vector2_32f way = vertices.At(column, row) - last.At(column, row);
        // The limit of 10 pixels is nearly five times the way of the face itself, which leaves
        // room for vertices that move faster than it does.
        ASSERT_LT(std::hypot(way.x(), way.y()), 10)
            << step << ": " << column << ", " << row;
      }
    }
    last = std::move(vertices);
  }
}

// The boxes vary in size and in distance from the centre. In the last case the moving face gets
// from 0.18 to 0.213 with its right edge, so it stays well apart from the resting one at 0.62, and
// what is tested is how the mesh settles between them.
INSTANTIATE_TEST_SUITE_P(
    LiveOrthaneProcessor, SlowFaceTest,
    testing::Values(SlowFaceCase{"Far", {0.74f, 0.79f, 0.46f, 0.54f}, 0},
                    SlowFaceCase{
                        "ToTheCorner", {0.74f, 0.79f, 0.22f, 0.3f}, -1},
                    SlowFaceCase{"Near", {0.62f, 0.72f, 0.38f, 0.55f}, 0},
                    SlowFaceCase{"VeryNear", {0.5f, 0.7f, 0.3f, 0.6f}, 0},
                    SlowFaceCase{"TowardsAnother",
                                 {0.08f, 0.18f, 0.26f, 0.44f},
                                 0,
                                 {{0.62f, 0.74f, 0.3f, 0.52f}}}),
    [](const auto& info) { return std::string(info.param.name); });

struct FoldCase {
  const char* name;
  double field_of_view;
  std::vector<FaceInfo::Vector4_32f> faces;
};

class FoldTest : public testing::TestWithParam<FoldCase> {};

// A cell is sound if it turns the same way at all four corners. This rules out cells that are
// flipped, crossed or bent inwards, which would show a part of the picture twice or mirrored.
TEST_P(FoldTest, NeverHappensToTheMesh) {
  CameraInfo camera = WideCamera();
  camera.set_field_of_view(GetParam().field_of_view);
  const auto processor = LiveOrthaneProcessor::Create(camera, Preview());
  processor->SetFrameRequest(WholeSensor());
  FaceInfo faces;
  faces.face_boxes = GetParam().faces;
  processor->SetFaceInfo(faces);
  ASSERT_TRUE(processor->Process().ok());
  const common::Plane<float, 2>& vertices = processor->OutputMesh().GridData();
  // The cross product, positive when b lies clockwise of a on a screen where y points down. At
  // rest, top (125, 0) and left (0, 125) give 15625.
  const auto area = [](const Vector2_32f& a, const Vector2_32f& b) {
    return a.x() * b.y() - a.y() * b.x();
  };
  // Starts at 1 because each vertex is the lower right one of its cell.
  for (int row = 1; row < vertices.Height(); ++row) {
    for (int column = 1; column < vertices.Width(); ++column) {
      const Vector2_32f& upper_left = vertices.At(column - 1, row - 1);
      const Vector2_32f& upper_right = vertices.At(column, row - 1);
      const Vector2_32f& lower_left = vertices.At(column - 1, row);
      const Vector2_32f& lower_right = vertices.At(column, row);
      const Vector2_32f top = upper_right - upper_left;
      const Vector2_32f bottom = lower_right - lower_left;
      const Vector2_32f left = lower_left - upper_left;
      const Vector2_32f right = lower_right - upper_right;
      // One corner alone would not do: a cell can be bent inwards at one corner and look right at
      // another.
      for (const float corner : {area(top, left), area(top, right),
                                 area(bottom, left), area(bottom, right)}) {
        EXPECT_GT(corner, 0) << column << ", " << row;
      }
    }
  }
}

// Large faces at the border are the hard cases: they pull at vertices next to ones that must not
// move. Some boxes even begin above the image, at -0.04 or -0.05, and 120 degrees stretch the
// picture more than 90.
INSTANTIATE_TEST_SUITE_P(
    LiveOrthaneProcessor, FoldTest,
    testing::Values(FoldCase{"TwoFaces",
                             90,
                             {{0.24f, 0.41f, 0.68f, 0.91f},
                              {0.69f, 0.92f, -0.04f, 0.27f}}},
                    FoldCase{"UltraWide", 120, {{0.7f, 0.98f, -0.05f, 0.4f}}},
                    FoldCase{"UltraWideCrowd",
                             120,
                             {{0.75f, 0.99f, -0.05f, 0.4f},
                              {0.35f, 0.6f, 0.3f, 0.7f},
                              {0, 0.2f, 0.7f, 1}}}),
    [](const auto& info) { return std::string(info.param.name); });

// One processor lives through all the crops, while a new one is made for each width. Equal meshes
// show that nothing of an earlier crop is left over.
TEST(LiveOrthaneProcessorTest, FollowsTheCrop) {
  const auto zooming = LiveOrthaneProcessor::Create(WideCamera(), Preview());
  // The second 2000 repeats the request, so that the kept target mesh is used; 3000 then has to
  // replace it.
  for (const int32_t width : {4000, 2000, 2000, 3000}) {
    FrameRequest request;
    SetSize(width, width * 3 / 4, request.mutable_crop_rect()->mutable_size());
    const auto fixed = LiveOrthaneProcessor::Create(WideCamera(), Preview());
    for (LiveOrthaneProcessor* const processor : {zooming.get(), fixed.get()}) {
      processor->SetFrameRequest(request);
      processor->SetFaceInfo(FaceNearCorner());
      ASSERT_TRUE(processor->Process().ok());
    }
    EXPECT_EQ(Vertices(zooming->OutputMesh()), Vertices(fixed->OutputMesh()))
        << width;
  }
}

TEST(LiveOrthaneProcessorTest, MovesNothingWithoutFacesOrFrame) {
  const auto processor = LiveOrthaneProcessor::Create(WideCamera(), Preview());
  processor->SetFrameRequest(WholeSensor());
  EXPECT_EQ(processor->Process(),
            util::InternalError("External face info not provided."));
  ExpectIdentity(processor->OutputMesh());

  processor->SetFaceInfo(FaceNearCorner());
  ASSERT_TRUE(processor->Process().ok());
  // An empty request differs from the last one, so the target mesh is dropped and cannot be built
  // again. The mesh must then be at rest and not that of the successful call before.
  processor->SetFrameRequest(FrameRequest());
  EXPECT_EQ(processor->Process(),
            util::InvalidArgumentError("Invalid focal length."));
  ExpectIdentity(processor->OutputMesh());
}

// All the boxes go in together, so one bad box could spoil the result for the whole mesh. Process
// need not refuse them, but has to come back with usable vertices.
TEST(LiveOrthaneProcessorTest, SurvivesImpossibleFaces) {
  constexpr float kInfinity = std::numeric_limits<float>::infinity();
  constexpr float kNaN = std::numeric_limits<float>::quiet_NaN();
  const auto processor = LiveOrthaneProcessor::Create(WideCamera(), Preview());
  processor->SetFrameRequest(WholeSensor());
  FaceInfo faces;
  faces.face_boxes = {{0.6f, 0.4f, 0.6f, 0.4f},  // Inside out.
                      {5, 6, 5, 6},
                      {-1e30f, 1e30f, -1e30f, 1e30f},
                      {-kInfinity, kInfinity, 0, 1},
                      {kNaN, kNaN, kNaN, kNaN}};
  processor->SetFaceInfo(faces);
  ASSERT_TRUE(processor->Process().ok());
  // The middle vertex rests at (2000, 1500). A NaN would fail as well, since it is not near
  // anything.
  const Vector2_32f& centre = processor->OutputMesh().GridData().At(16, 12);
  EXPECT_NEAR(centre.x(), 2000, 100);
  EXPECT_NEAR(centre.y(), 1500, 100);
}

// How far the processor moves the middle of a face.
float Shift(const UseCaseOptions& use_case, const FaceInfo& faces) {
  const auto processor = LiveOrthaneProcessor::Create(WideCamera(), use_case);
  processor->SetFrameRequest(WholeSensor());
  processor->SetFaceInfo(faces);
  EXPECT_TRUE(processor->Process().ok());
  const WarpMesh& mesh = processor->OutputMesh();
  // Fits only faces that cover vertex (25, 11), on a grid of 33 by 25. Use cases with another grid
  // would need another vertex.
  const Vector2_32f shift =
      mesh.GridData().At(25, 11) - mesh.GridPosition(25, 11);
  return std::hypot(shift.x(), shift.y());
}

// Changes one setting at a time and compares the shift with that of the unchanged profile, about
// 72 pixels.
TEST(LiveOrthaneProcessorTest, UsesTheModulesOfTheUseCase) {
  const float usual = Shift(Preview(), FaceNearCorner());
  EXPECT_GT(usual, 5);

  UseCaseOptions cones = Preview();
  cones.mutable_pipeline_options()->set_mask_sampler_type(FACE_WEIGHT_SAMPLER);
  const float with_cones = Shift(cones, FaceNearCorner());
  EXPECT_GT(with_cones, 1);
  // There are just two samplers to choose from, so a different result also shows that the preview
  // takes the other one. The same goes for the optimizers below.
  EXPECT_NE(with_cones, usual);

  UseCaseOptions gradient = Preview();
  gradient.mutable_pipeline_options()->set_optimizer_type(GRADIENT_OPTIMIZER);
  const float by_gradient = Shift(gradient, FaceNearCorner());
  EXPECT_GT(by_gradient, 1);
  EXPECT_NE(by_gradient, usual);

  // Only what lies 2 widths from the centre would need correction.
  UseCaseOptions spared = Preview();
  // The unit is the longer side, so the radius is 8000 pixels, while the corners of the image lie
  // only 2500 from its centre.
  spared.mutable_modulator_option()->set_center_radius(2);
  spared.mutable_modulator_option()->set_softness(0.1);
  EXPECT_LT(Shift(spared, FaceNearCorner()), 0.1f);

  UseCaseOptions unpadded = Preview();
  unpadded.clear_face_box_padding();
  // Smaller boxes give the face less hold on the mesh.
  EXPECT_LT(Shift(unpadded, FaceNearCorner()), usual);
}

// The default use case looks for the owner of the face in the image.
TEST(LiveOrthaneProcessorTest, FindsPeopleInTheImage) {
  const brivane::StandinPortraitModelScope model;
  UseCaseOptions use_case = *GetUseCaseOptions(kDefaultUseCase);
  SetSize(65, 49, use_case.mutable_grid_size());  // Saves time.
  const auto processor = LiveOrthaneProcessor::Create(WideCamera(), use_case);
  processor->SetFrameRequest(WholeSensor());
  FaceInfo faces;
  faces.face_boxes = {{0.8f, 0.95f, 0.15f, 0.35f}};
  processor->SetFaceInfo(faces);
  // Begins after Create, so the warning must come from Process.
  const base::LogCapture log;
  ASSERT_TRUE(processor->Process().ok());
  // A missing image is no error: Process succeeds with a warning, and the mesh stays at rest
  // although there is a face.
  ExpectIdentity(processor->OutputMesh(), {65, 49});
  EXPECT_THAT(log.Warnings(), Contains("Image not set."));

  // Smaller than the camera's image, but of the same shape. The processor keeps only a pointer to
  // it, so it has to outlive the Process below.
  common::Plane<uint8_t, 3> frame(640, 480);
  processor->SetImage(ImageBufferPtr(&frame));
  ASSERT_TRUE(processor->Process().ok());
  const WarpMesh& mesh = processor->OutputMesh();
  // Cells are 62.5 pixels wide here, so this vertex rests at (3500, 812.5), within the face.
  // Moving left means moving towards the centre.
  EXPECT_LT(mesh.GridData().At(56, 13).x() - mesh.GridPosition(56, 13).x(), -1);
}

struct RefusalCase {
  const char* name;
  // Gets a camera and a use case that work and breaks one of them.
  std::function<void(CameraInfo*, UseCaseOptions*)> spoil;
  const char* reason;
};

class RefusalTest : public testing::TestWithParam<RefusalCase> {};

TEST_P(RefusalTest, GivesNoProcessor) {
  CameraInfo camera = WideCamera();
  UseCaseOptions use_case = Preview();
  GetParam().spoil(&camera, &use_case);
  // Must exist before Create, which writes the reason while it runs.
  base::LogCapture log;
  // The null pointer says nothing about the cause, so the log line is compared as a whole.
  // Changing its wording or its level breaks these tests.
  EXPECT_EQ(LiveOrthaneProcessor::Create(camera, use_case), nullptr);
  EXPECT_THAT(log.Infos(), Contains(std::string("Failed to create "
                                                "LiveOrthaneProcessor: ") +
                                    GetParam().reason));
}

// The reasons depend on the order of the steps in Initialize. With all options cleared, sampler
// and optimizer are missing too, but the segmenter is asked for first. The missing image size
// shows when the identity mesh is made, the missing field of view with the target mesh for the
// whole sensor.
INSTANTIATE_TEST_SUITE_P(
    LiveOrthaneProcessor, RefusalTest,
    testing::Values(
        RefusalCase{"NoOptions",
                    [](auto*, auto* use_case) { use_case->Clear(); },
                    "Invalid segmenter_type option."},
        RefusalCase{
            "NoSampler",
            [](auto*, auto* use_case) {
              // A module that exists, but of the wrong kind.
              use_case->mutable_pipeline_options()->set_mask_sampler_type(
                  SPARSE_OPTIMIZER);
            },
            "Invalid mask_sampler_type option."},
        RefusalCase{
            "NoOptimizer",
            [](auto*, auto* use_case) {
              use_case->mutable_pipeline_options()->clear_optimizer_type();
            },
            "Invalid optimizer_type option."},
        RefusalCase{"NoImageSize",
                    [](auto* camera, auto*) { camera->clear_image_size(); },
                    "Invalid cell size."},
        RefusalCase{"NoFieldOfView",
                    [](auto* camera, auto*) { camera->clear_field_of_view(); },
                    "Invalid focal length."}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace orthane
}  // namespace wireless_android_camera
