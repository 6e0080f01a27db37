/*
 * Models a wide-angle camera and asks a node for the mesh that corrects one face in its picture.
 * PixelOf projects a direction onto the sensor, and Photograph goes the other way for each pixel.
 * CorrectFace describes the camera and the face under frame 0, processes that frame and only then
 * fetches its mesh.
 */
#include "wide_angle_picture.h"

#include <vector>

namespace camera_host {

// Needs a direction with z above 0. For (1, 0, 1), 45 degrees to the side, x is 2000 + 1900 =
// 3900, still on the sensor.
Vector2d WideAngleCamera::PixelOf(const Vector3d& direction) {
  return Vector2d(kWidth / 2, kHeight / 2) +
         kFocalPx * direction.head<2>() / direction.z();
}

Picture WideAngleCamera::Photograph(const Room& room, int width) {
  const double step = static_cast<double>(kWidth) / width;
  Picture picture(width, kHeight / step);
  for (int y = 0; y < picture.height(); ++y) {
    for (int x = 0; x < width; ++x) {
      // Looks through the middle of each pixel. With a width of 1000, step is 4 and the first
      // pixel looks through (2, 2) on the sensor.
      const Vector2d pixel = step * Vector2d(x + 0.5, y + 0.5);
      const Vector2d offset = pixel - Vector2d(kWidth / 2, kHeight / 2);
      picture.At(x, y) = room.Look((offset / kFocalPx).homogeneous(), 0);
    }
  }
  return picture;
}

WarpMesh CorrectFace(const FaceBox& face, QuillNode* node) {
  // Constants, not just short names: the braces below turn some of these ints into floats, which
  // C++ allows there only for constants that fit.
  constexpr int kWidth = WideAngleCamera::kWidth;
  constexpr int kHeight = WideAngleCamera::kHeight;
  constexpr float kFocalPx = WideAngleCamera::kFocalPx;
  // A photo needs no stabilisation, which the node would prepare otherwise.
  node->SetProperty<uint32_t>("persist.camera.warping.forphoto", 1);
  node->SetProperty<uint8_t>("persist.camera.warping.liverf", 1);
  node->SetFrameSize({"frame_in"}, kWidth, kHeight);

  node->Send<uint32_t>(QUILL_CAMERA_ID, 0, {2});
  node->Send<uint32_t>(QUILL_VIDEO_STABILIZATION_MODE, 0, {1});
  node->Send<int32_t>(QUILL_ACTIVE_SENSOR_ARRAY_SIZE, 0, {kWidth, kHeight});
  node->Send<int32_t>(QUILL_SENSOR_CROP_INFO, 0, {0, 0, kWidth, kHeight});

  // The lens. This one draws lines as they are.
  node->Send<uint32_t>(QUILL_DISTORTION_CORRECTION_MODE, 0, {0});
  node->Send(QUILL_LENS_DISTORTION_COEFFICIENTS, 0, std::vector<float>(12));
  node->Send<float>(QUILL_LENS_DISTORTION_OPTICAL_CENTER, 0,
                    {kWidth / 2, kHeight / 2});
  node->Send<float>(QUILL_LENS_DISTORTION_NORMALIZATION, 0,
                    {kFocalPx, kFocalPx});
  node->Send<uint32_t>(QUILL_LENS_DISTORTION_ACTIVE_RECTANGLE, 0,
                       {0, 0, kWidth, kHeight});
  node->Send<uint32_t>(QUILL_LENS_DISTORTION_VALID_RECTANGLE, 0,
                       {0, 0, kWidth, kHeight});

  // The face, as the host's face detector found it. This node only looks at the
  // rectangle here, but wants to hear of everything.
  const Vector2d middle = (face.top_left + face.bottom_right) / 2;
  // Six points, all in the middle of the face, x before y: 12 values that agree with the count and
  // the six depths sent below.
  std::vector<float> landmarks;
  for (int i = 0; i < 6; ++i) {
    landmarks.push_back(middle.x());
    landmarks.push_back(middle.y());
  }
  node->Send(QUILL_FACE_RECTS, 0,
             std::vector<float>{static_cast<float>(face.top_left.x()),
                                static_cast<float>(face.top_left.y()),
                                static_cast<float>(face.bottom_right.x()),
                                static_cast<float>(face.bottom_right.y())});
  node->Send<int32_t>(QUILL_FACE_IDS, 0, {1});
  node->Send<int32_t>(QUILL_FACE_NUM_LANDMARKS, 0, {6});
  node->Send(QUILL_FACE_LANDMARKS_XY, 0, landmarks);
  node->Send(QUILL_FACE_LANDMARKS_Z, 0, std::vector<float>(6));
  node->Send<float>(QUILL_FACE_3D_POSE, 0, {0, 0, 0});

  node->Process(0);
  return WarpMesh(node, 0);
}

}  // namespace camera_host
