#include "wireless/android/camera/orthane/live_orthane/live_orthane_processor.h"

#include <string>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "wireless/android/camera/orthane/live_orthane/use_case_profiles.h"

namespace wireless_android_camera {
namespace orthane {
namespace {

using common::Vector2_32f;
using common::WarpMesh;
using lib_face::FaceInfo;

void SetSize(int32_t width, int32_t height, Vec2i* size) {
  size->set_x(width);
  size->set_y(height);
}

CameraInfo WideCamera() {
  CameraInfo camera;
  camera.set_field_of_view(90);
  SetSize(4000, 3000, camera.mutable_sensor_rect()->mutable_size());
  SetSize(4000, 3000, camera.mutable_image_size());
  return camera;
}

FrameRequest WholeSensor() {
  FrameRequest request;
  SetSize(4000, 3000, request.mutable_crop_rect()->mutable_size());
  return request;
}

UseCaseOptions Preview() { return *GetUseCaseOptions(kFrontPhotoPreview); }

// A face near the upper right corner.
FaceInfo FaceNearCorner() {
  FaceInfo faces;
  faces.face_boxes = {
      {3010.5f / 4000, 3390.8f / 4000, 1207.5f / 3000, 1693.9f / 3000}};
  return faces;
}

void ExpectVertex(const WarpMesh& mesh, int column, int row, float x, float y) {
  // The host's units: 65536 by 49152 over the image, counted from the centre.
  const Vector2_32f& vertex = mesh.GridData().At(column, row);
  EXPECT_NEAR((vertex.x() / 4000 - 0.5f) * 65536, x, 16)
      << column << ", " << row;
  EXPECT_NEAR((vertex.y() / 3000 - 0.5f) * 49152, y, 16)
      << column << ", " << row;
}

TEST(LiveOrthaneProcessorTest, GivesAFaceItsShape) {
  const auto processor = LiveOrthaneProcessor::Create(WideCamera(), Preview());
  processor->SetFrameRequest(WholeSensor());
  processor->SetFaceInfo(FaceNearCorner());
  ASSERT_TRUE(processor->Process().ok());
  const WarpMesh& mesh = processor->OutputMesh();
  ExpectVertex(mesh, 25, 11, 20591.6f, -2055.6f);
  ExpectVertex(mesh, 16, 11, 1375.8f, -2209.1f);
  ExpectVertex(mesh, 25, 16, 20383.7f, 8663.1f);
}

}  // namespace
}  // namespace orthane
}  // namespace wireless_android_camera
