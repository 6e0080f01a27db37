/*
 * Turns the image, rotation and faces that the base class holds into what the segmentation network
 * takes, and its result into a plane. CreateMask first asks IsReady, then wraps the pixels for
 * OpenCV, runs the network and hands over the mask. Where input is missing or no mask comes back,
 * it logs a warning and returns an empty picture of fixed size; only an invalid rotation or a null
 * destination is fatal.
 */
#include "wireless/android/camera/orthane/modules/portrait_segmenter_wrapper.h"

#include <vector>

#include "base/check.h"
#include "opencv2/core.hpp"
#include "wireless/android/camera/orthane/modules/face_boxes.h"

namespace wireless_android_camera {
namespace orthane {

using common::PixelBox;
using common::Plane;
using common::Vector2_32i;

namespace {

using BufferType = ImageBufferPtr::BufferType;

// Relies on a new plane being all zeros.
Plane<uint8_t, 1> Nobody() { return Plane<uint8_t, 1>(256, 192); }

// Quarter turns become the names that rotations have over there.
pellux::RotationType ToRotationType(int32_t quarter_turns) {
  // The check keeps the cast below within 0 to 3. The order is reversed: 0 turns become 3, and 3
  // turns become 0.
  CHECK(quarter_turns >= 0 && quarter_turns < 4) << "Invalid image rotation.";
  return static_cast<pellux::RotationType>(3 - quarter_turns);
}

std::vector<cv::Rect> ToPixels(const lib_face::FaceInfo& faces,
                               const Vector2_32i& image_size) {
  std::vector<cv::Rect> rects;
  for (const auto& face_box : faces.face_boxes) {
    const PixelBox box = FaceBoxToPixels(face_box, image_size);
    // OpenCV wants a corner and a size, not two corners. Edges at 160 and 320 give a width of 160.
    rects.emplace_back(box.left, box.top, box.right - box.left,
                       box.bottom - box.top);
  }
  return rects;
}

}  // namespace

bool PortraitSegmenterWrapper::IsReady() const {
  if (!segmenter_->Ready()) return false;  // It has said why.
  // This has to come before the type is read through the pointer. Each check returns at once, so
  // one call logs only the first thing that is missing.
  if (GetImagePtr() == nullptr) {
    LOG(WARNING) << "Image not set.";
    return false;
  }
  if (GetImagePtr()->Type() != BufferType::RGB8 &&
      GetImagePtr()->Type() != BufferType::RGBA8) {
    LOG(WARNING) << "Image is neither RGB nor RGBA.";
    return false;
  }
  if (GetFaceInfoPtr() == nullptr || GetFaceInfoPtr()->face_boxes.empty()) {
    LOG(WARNING) << "Empty faces.";
    return false;
  }
  return true;
}

Plane<uint8_t, 1> PortraitSegmenterWrapper::CreateMask() {
  if (!IsReady()) return Nobody();
  if (GetMaskSize().has_value()) {
    LOG(WARNING) << "A mask size of (" << GetMaskSize()->x() << ", "
                 << GetMaskSize()->y() << ") was given, but got overwritten";
  }
  const ImageBufferPtr& image = *GetImagePtr();
  const Vector2_32i size = image.Size();
  const int channels = image.Type() == BufferType::RGBA8 ? 4 : 3;
  // The matrix uses the image's memory without a copy. OpenCV counts the step in bytes, so the
  // stride in pixels is multiplied by the channels. It can exceed the width if the image is part
  // of a larger one.
  const cv::Mat pixels(size.y(), size.x(), CV_8UC(channels), image.Data(),
                       static_cast<size_t>(image.Stride()) * channels);
  cv::Mat mask;
  util::Status status;
  {
    const common::ScopedTimer timer("portrait segmenter", &timers_);
    status = segmenter_->SegmentPortrait(
        pixels, ToRotationType(GetImageRotation().value_or(0)),
        ToPixels(*GetFaceInfoPtr(), size), /*resize_mask_to_image=*/false,
        &mask);
  }
  // The mask decides whether this failed, and the status only explains it in the log.
  if (mask.empty()) {
    LOG(WARNING) << "Orthane: mask generator failed.";
    LOG(WARNING) << status;
    return Nobody();
  }
  // One byte per pixel makes OpenCV's step in bytes equal to a stride in pixels. The matrix frees
  // its memory on return, so the view on it must not leave this method.
  const Plane<uint8_t, 1> view(mask.data, mask.cols, mask.rows, mask.step);
  return Plane<uint8_t, 1>(view);
}

void PortraitSegmenterWrapper::CreateMask(Plane<uint8_t, 1>* dst) {
  CHECK(dst != nullptr) << "Invalid dst buffer.";
  const Plane<uint8_t, 1> mask = CreateMask();
  *dst = mask;
}

}  // namespace orthane
}  // namespace wireless_android_camera
