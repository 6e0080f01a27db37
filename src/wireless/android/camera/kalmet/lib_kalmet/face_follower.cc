/*
 * Keeps to one face from frame to frame. Follow either chooses among faces that come complete with
 * the frame, or has Find detect them or take given detections, choose one and add landmarks on
 * request. Both ways share Choose, which compares the faces with last_face_, the one chosen
 * before. Failures do not reach the caller as errors: they are logged once and give an empty
 * result. The frames must come in order, since each choice depends on the last one.
 */
#include "wireless/android/camera/kalmet/lib_kalmet/face_follower.h"

#include <algorithm>
#include <limits>

#include "absl/strings/str_cat.h"
#include "base/log.h"
#include "base/vlog.h"
#include "opencv2/imgproc.hpp"

namespace wireless_android_camera {
namespace kalmet {
namespace {

using lib_face::FaceInfo;

constexpr int32_t kNoTrackId = -1;

// Whether there is such a way to find faces, be it without its models.
bool IsMethod(int32_t method) {
  return method == static_cast<int32_t>(lib_face::Wrapper::kFaceSdk) ||
         method == static_cast<int32_t>(lib_face::Wrapper::kGpuLandmarks);
}

// Others could never be found again.
FaceInfo FacesWithSize(const FaceInfo& listed) {
  FaceInfo faces;
  for (int32_t i = 0; i < listed.NumFaces(); ++i) {
    if (lib_face::HasSize(listed.face_boxes[i])) faces.AppendFace(listed, i);
  }
  return faces;
}

}  // namespace

FaceFollower::FaceFollower(const lib_face::FaceTrackerOptions& tracker_options,
                           const KalmetOptimizationOptions& options)
    : tracker_options_(tracker_options),
      options_(options),
      tracker_(lib_face::CreateFaceTracker(options.face_tracker_method(),
                                           tracker_options)) {}

FollowedFace FaceFollower::Follow(const Luma& frame, const Faces& detected,
                                  const Faces& complete, bool need_landmarks,
                                  const BudgetTimer& timer) {
  if (!options_.use_face_info()) {
    Complain("Not using face info.");
    return {};
  }
  if (detected.ok() && complete.ok()) {
    Complain(
        "Either face detection or full face info should be passed in. Cannot "
        "pass in both of them.");
    return {};
  }
  // Complete faces need no tracker, no time budget and no mapping out of the crop. If none is
  // chosen, last_face_ stays, so that the face can be found again after a gap.
  if (complete.ok()) {
    FollowedFace followed = Choose(*complete);
    if (followed.face.NumFaces() > 0) {
      last_face_ = lib_face::GetFaceBox(followed.face, 0);
    }
    return followed;
  }
  util::StatusOr<FollowedFace> followed =
      Find(frame, detected, need_landmarks, timer);
  if (!followed.ok()) {
    Complain(followed.status().message());
    return {};
  }
  return *std::move(followed);
}

// Leaves last_face_ alone; the callers update it once they accept the choice. The result holds one
// face at most.
FollowedFace FaceFollower::Choose(const FaceInfo& listed) const {
  const FaceInfo faces = FacesWithSize(listed);
  FollowedFace chosen;
  if (faces.NumFaces() == 0) return chosen;
  if (!last_face_) {
    chosen.face.AppendFace(faces, 0);
    return chosen;
  }
  // A matching id settles it, however far the face has moved. Without an id, or if it is gone, the
  // boxes are compared instead.
  if (last_face_->track_id != kNoTrackId) {
    const auto id = std::find(faces.track_ids.begin(), faces.track_ids.end(),
                              last_face_->track_id);
    if (id != faces.track_ids.end()) {
      chosen.face.AppendFace(faces, id - faces.track_ids.begin());
      chosen.same_as_before = true;
      return chosen;
    }
  }
  float least_difference = std::numeric_limits<float>::infinity();
  for (int32_t i = 0; i < faces.NumFaces(); ++i) {
    bool similar;
    const float difference = lib_face::CompareFaceBoxes(
        lib_face::GetFaceBox(faces, i), *last_face_,
        tracker_options_.size_change_threshold(),
        tracker_options_.centre_shift_threshold(), &similar);
    // The closest face is taken even if it is not similar; same_as_before then tells the caller of
    // the change. Of equally close faces the first one wins.
    if (difference < least_difference) {
      least_difference = difference;
      chosen.face.Clear();
      chosen.face.AppendFace(faces, i);
      chosen.same_as_before = similar;
    }
  }
  return chosen;
}

util::StatusOr<FollowedFace> FaceFollower::Find(const Luma& frame,
                                                const Faces& detected,
                                                bool need_landmarks,
                                                const BudgetTimer& timer) {
  // The tracker needs the image only to detect faces, or to find landmarks with the method that
  // works on it. Otherwise the scaling is saved.
  const bool must_detect =
      !detected.ok() && !tracker_options_.use_external_face_detection();
  const bool from_image = options_.face_tracker_method() ==
                          static_cast<int32_t>(lib_face::Wrapper::kFaceSdk);
  // Without a tracker this step is skipped, not failed: given detections without landmarks still
  // work, and Detect has a clearer reason for the other case.
  if (tracker_ != nullptr && (must_detect || (need_landmarks && from_image)) &&
      !SetImage(frame)) {
    return util::InternalError("Failed to set frame as a data carrier.");
  }
  const Faces faces = Detect(detected);
  if (!faces.ok()) return faces.status();
  // Checked before anything is remembered, so a slow frame leaves last_face_ as it was.
  if (timer.IsOver(options_.face_detection_budget_ms())) {
    return util::AbortedError(
        "Face detection took too long. Skip the landmark detection process.");
  }

  FollowedFace followed = Choose(*faces);
  // No face is a normal result and not an error, so it brings no warning.
  if (followed.face.NumFaces() == 0) {
    VLOG(1) << "Cannot find the face of interest.";
    return followed;
  }
  if (need_landmarks) {
    if (!IsMethod(options_.face_tracker_method())) {
      return util::AbortedError(absl::StrCat("Unknown face tracker method ",
                                             options_.face_tracker_method()));
    }
    if (tracker_ == nullptr) {
      return util::FailedPreconditionError(
          "No face tracker to detect landmarks.");
    }
    // Index 0 is the chosen face, the only one in the list.
    const util::Status status =
        tracker_->DetectLandmarks(frame, 0, &followed.face);
    if (!status.ok()) {
      return util::AbortedError(
          "Cannot detect landmarks on the face of interest. " +
          status.message());
    }
  }
  // Must come before the mapping: the next detections are relative to the crop again, and Choose
  // compares them with this box.
  last_face_ = lib_face::GetFaceBox(followed.face, 0);
  MapIntoPicture(&followed.face);
  return followed;
}

// Given detections win over the tracker, even if they are not asked for. DetectFaces takes no
// image, so Find must have set it before.
FaceFollower::Faces FaceFollower::Detect(const Faces& detected) {
  if (detected.ok()) return detected;
  if (tracker_options_.use_external_face_detection()) {
    return util::FailedPreconditionError(
        "External face detection info is not provided while setting to use "
        "it.");
  }
  if (!IsMethod(options_.face_tracker_method())) {
    return util::AbortedError("Undefined face tracker method.");
  }
  if (tracker_ == nullptr) {
    return util::FailedPreconditionError("Face tracker is not initialized.");
  }
  return tracker_->DetectFaces();
}

// Trackers accept small images only.
bool FaceFollower::SetImage(const Luma& frame) {
  const int32_t size = std::max(frame.Width(), frame.Height());
  // Refuses empty pictures before their first row is read.
  if (std::min(frame.Width(), frame.Height()) <= 0) return false;
  if (size <= tracker_options_.max_image_size()) {
    return tracker_->SetImage(frame);
  }
  // With a limit of 640, a picture of 4000 by 3000 becomes 640 by 480. A side of 2 would become 2
  // * 640 / 4000 = 0, so it is kept at 1. The product is taken in 64 bits, as it may exceed 32.
  const auto scaled = [&](int32_t length) {
    return std::max<int32_t>(
        int64_t{length} * tracker_options_.max_image_size() / size, 1);
  };
  Luma small(scaled(frame.Width()), scaled(frame.Height()));
  // Both matrices only wrap the rows and copy nothing. The cast is needed because cv::Mat takes no
  // const data; resize only reads from this one.
  const cv::Mat from(frame.Height(), frame.Width(), CV_8UC1,
                     const_cast<uint8_t*>(frame.Row(0)), frame.stride);
  cv::Mat to(small.Height(), small.Width(), CV_8UC1, small.Row(0),
             small.stride);
  // `to` already has the right size and type, so the pixels land in `small` and not in newly
  // allocated memory.
  cv::resize(from, to, to.size(), 0, 0, cv::INTER_AREA);
  return tracker_->SetImage(small);
}

void FaceFollower::MapIntoPicture(FaceInfo* face) const {
  const auto& [x, y, width, height] = crop_;
  for (auto& box : face->face_boxes) {
    // Boxes run left, right, top, bottom. In a crop with x = 0.25 and width = 0.5, a left side of
    // 0.2 becomes 0.25 + 0.2 * 0.5 = 0.35.
    box = {x + box[0] * width, x + box[1] * width, y + box[2] * height,
           y + box[3] * height};
  }
  for (auto& landmarks : face->landmarks) {
    for (common::Vector3_32f& landmark : landmarks) {
      // Landmarks that were not found keep their values, since they have no place to map.
      if (!lib_face::IsFound(landmark)) continue;
      landmark.x() = x + landmark.x() * width;
      landmark.y() = y + landmark.y() * height;
    }
  }
}

// Most reasons hold for many frames, even if the host tells of faces in some of
// them. One warning is enough.
void FaceFollower::Complain(const std::string& reason) {
  // Only the last reason is compared, so two that alternate are logged each time. Good frames in
  // between do not reset it.
  if (reason == last_complaint_) return;
  last_complaint_ = reason;
  LOG(WARNING) << reason;
}

}  // namespace kalmet
}  // namespace wireless_android_camera
