/*
 * Checks the meshes of MeshFactory against positions for one sample camera, and the messages for
 * bad input. Options and Crop give a valid request, which the tests use as it is or change in
 * part. BadRequestTest runs once per BadRequestCase, whose spoil function breaks the valid request
 * before CreateTargetMesh sees it. MeshFactory holds a pointer to the options, so each test keeps
 * them in a local variable that outlives the factory.
 */
#include "wireless/android/camera/orthane/live_orthane/mesh_factory.h"

#include <functional>
#include <limits>
#include <string>

#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace orthane {
namespace {

using common::Vector2_32f;
using common::WarpMesh;

void SetSize(int32_t width, int32_t height, Vec2i* size) {
  size->set_x(width);
  size->set_y(height);
}

// A camera with 4000 x 3000 pixels that sees 90 degrees from corner to corner.
LiveOrthaneProcessorOptions Options() {
  LiveOrthaneProcessorOptions options;
  CameraInfo* const camera = options.mutable_camera_info();
  // The sensor's half diagonal is 2500 pixels and the tangent of 45 degrees is 1, so the focal
  // length is 2500 pixels too when the whole sensor is shown at full size.
  camera->set_field_of_view(90);
  SetSize(4000, 3000, camera->mutable_sensor_rect()->mutable_size());
  SetSize(4000, 3000, camera->mutable_image_size());
  SetSize(33, 25, options.mutable_use_case_options()->mutable_grid_size());
  return options;
}

FrameRequest Crop(int32_t width, int32_t height) {
  FrameRequest request;
  SetSize(width, height, request.mutable_crop_rect()->mutable_size());
  return request;
}

void ExpectVertex(const WarpMesh& mesh, int column, int row, float x, float y) {
  const Vector2_32f& vertex = mesh.GridData().At(column, row);
  EXPECT_NEAR(vertex.x(), x, 0.1f) << column << ", " << row;
  EXPECT_NEAR(vertex.y(), y, 0.1f) << column << ", " << row;
}

TEST(MeshFactoryTest, SpansTheImage) {
  const LiveOrthaneProcessorOptions options = Options();
  const MeshFactory factory(&options);
  const WarpMesh mesh = *factory.CreateIdentityMesh();
  EXPECT_EQ(mesh.CellSize(), (Vector2_32f{125, 125}));
  EXPECT_EQ(mesh.GridData().Size(), (common::Vector2_32i{33, 25}));
  ExpectVertex(mesh, 32, 24, 4000, 3000);
}

TEST(MeshFactoryTest, LooksUpWhatTheStereographicProjectionShows) {
  const LiveOrthaneProcessorOptions options = Options();
  const MeshFactory factory(&options);
  const WarpMesh mesh = *factory.CreateTargetMesh(Crop(4000, 3000));
  // Only what lies 3000 pixels from the centre would stay there.
  ExpectVertex(mesh, 0, 0, 158.2f, 118.6f);
  // This vertex starts at (3000, 1500), 1000 pixels right of the centre, and ends about 800 pixels
  // from it.
  ExpectVertex(mesh, 24, 12, 2800.1f, 1500);
  ExpectVertex(mesh, 16, 12, 2000, 1500);
}

TEST(MeshFactoryTest, ScalesTheLensWithTheImage) {
  LiveOrthaneProcessorOptions options = Options();
  SetSize(1000, 750, options.mutable_camera_info()->mutable_image_size());
  const MeshFactory factory(&options);
  // The whole sensor on a quarter of its pixels.
  const WarpMesh whole = *factory.CreateTargetMesh(Crop(4000, 3000));
  ExpectVertex(whole, 24, 12, 2800.1f / 4, 375);
  // The middle half of the sensor bends less.
  const WarpMesh middle = *factory.CreateTargetMesh(Crop(2000, 1500));
  // Half the crop width doubles the focal length from 625 to 1250 pixels, so the vertex stays
  // closer to its even position at x = 750 than the 700 that the whole sensor gives.
  EXPECT_GT(middle.GridData().At(24, 12).x(), 2900 / 4.0f);
}

struct BadRequestCase {
  const char* name;
  std::function<void(LiveOrthaneProcessorOptions*, FrameRequest*)> spoil;
  const char* message;
};

class BadRequestTest : public testing::TestWithParam<BadRequestCase> {};

TEST_P(BadRequestTest, IsRefused) {
  LiveOrthaneProcessorOptions options = Options();
  FrameRequest request = Crop(4000, 3000);
  GetParam().spoil(&options, &request);
  const util::Status status =
      MeshFactory(&options).CreateTargetMesh(request).status();
  // The checks share one error code, so the message is what tells which of them refused the
  // request.
  EXPECT_EQ(status, util::InvalidArgumentError(GetParam().message));
}

// Changes a camera that sees `degrees`.
auto FieldOfView(double degrees) {
  // The value is captured by copy because the function object runs after this call has returned.
  return [=](LiveOrthaneProcessorOptions* options, FrameRequest*) {
    options->mutable_camera_info()->set_field_of_view(degrees);
  };
}

auto ImageSize(int32_t width, int32_t height) {
  return [=](LiveOrthaneProcessorOptions* options, FrameRequest*) {
    SetSize(width, height,
            options->mutable_camera_info()->mutable_image_size());
  };
}

// An image 1 pixel high still has cells 1/24 pixel high, which is above 0, so it gets as far as
// the radius check. A cleared request has a crop width of 0, which shows up as a focal length that
// is not finite.
INSTANTIATE_TEST_SUITE_P(
    MeshFactory, BadRequestTest,
    testing::Values(
        BadRequestCase{
            "OneColumn",
            [](auto* options, auto*) {
              // One column leaves no cells, which has to be refused before the width is divided by
              // their number.
              options->mutable_use_case_options()->mutable_grid_size()->set_x(
                  1);
            },
            "Invalid cell number."},
        BadRequestCase{"NoImage", ImageSize(0, 0), "Invalid cell size."},
        BadRequestCase{"OnePixel", ImageSize(4000, 1), "Invalid fixed radius."},
        BadRequestCase{"HugeImage", ImageSize(2000000000, 2000000000),
                       "Invalid image size."},
        BadRequestCase{"NoFieldOfView", FieldOfView(0),
                       "Invalid focal length."},
        BadRequestCase{"NegativeFieldOfView", FieldOfView(-1),
                       "Invalid focal length."},
        BadRequestCase{"HalfTheWorld", FieldOfView(180),
                       "Invalid focal length."},
        BadRequestCase{"NoNumber",
                       FieldOfView(std::numeric_limits<double>::quiet_NaN()),
                       "Invalid focal length."},
        BadRequestCase{"NoCrop", [](auto*, auto* request) { request->Clear(); },
                       "Invalid focal length."},
        // The projection ends before it reaches the corners of a narrow image.
        BadRequestCase{"ProjectionTooSmall",
                       [](auto* options, auto* request) {
                         ImageSize(8000, 100)(options, request);
                         // Even at 175 degrees the focal length is about 218 pixels here, so the
                         // request passes that check and fails at the search for a radius.
                         FieldOfView(175)(options, request);
                       },
                       "Invalid field of view."}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace orthane
}  // namespace wireless_android_camera
