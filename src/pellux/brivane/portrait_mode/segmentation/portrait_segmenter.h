#ifndef PELLUX_BRIVANE_PORTRAIT_MODE_SEGMENTATION_PORTRAIT_SEGMENTER_H_
#define PELLUX_BRIVANE_PORTRAIT_MODE_SEGMENTATION_PORTRAIT_SEGMENTER_H_

#include <cstdint>
#include <memory>
#include <vector>

#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"
#include "opencv2/core.hpp"
#include "pellux/base/image_rotation.h"
#include "pellux/brivane/portrait_mode/segmentation/portrait_segmenter_options.pb.h"
#include "pellux/brivane/utils/inference_engine.h"
#include "util/task/status.h"
#include "util/task/statusor.h"

namespace brivane {

// Finds the people that faces belong to:
//
//   const auto segmenter = CreateDefaultPortraitSegmenter();
//   cv::Mat mask;
//   const util::Status status = segmenter->SegmentPortrait(
//       image, pellux::kNoRotation, faces, /*resize_mask_to_image=*/true,
//       &mask);
//
// Several threads may call; models run one after the other.
class PortraitSegmenter {
 public:
  // The caller keeps the model as long as the segmenter. Null reads the file
  // that the options name. See PortraitSegmenterOptionsForModel.
  PortraitSegmenter(const void* model_data, int32_t model_data_size,
                    const PortraitSegmenterOptions& options);
  // For an engine that has its model, or for none.
  PortraitSegmenter(std::unique_ptr<InferenceEngine> engine,
                    const PortraitSegmenterOptions& options);

  // False if there is no model that runs. The log says why.
  bool Ready() const;

  // The mask has 8 bits: 255 where people are, 0 where none are. It lies and
  // covers the same as `image`, which has red, green, blue and perhaps alpha,
  // but is as large as the model made it unless it is resized.
  //
  // `rotation` says how the upright scene was turned to give the image; `faces`
  // are in its pixels. Without faces, all of the image is assumed to be people,
  // or nothing, and the status is INVALID_ARGUMENT. After other errors the mask
  // is what it was.
  util::Status SegmentPortrait(const cv::Mat& image,
                               pellux::RotationType rotation,
                               const std::vector<cv::Rect>& faces,
                               bool resize_mask_to_image, cv::Mat* mask) const;

 private:
  // Runs the model once.
  util::StatusOr<cv::Mat> RunSegmentationPass(
      const cv::Mat& rgb, const std::vector<cv::Point>& subject_centers) const;

  const PortraitSegmenterOptions options_;
  std::vector<uint8_t> model_;  // If it came from a file.
  mutable absl::Mutex mutex_;
  std::unique_ptr<InferenceEngine> engine_ ABSL_PT_GUARDED_BY(mutex_);
};

// Not ready if the build has no such model.
std::unique_ptr<PortraitSegmenter> CreateDefaultPortraitSegmenter();

}  // namespace brivane

#endif  // PELLUX_BRIVANE_PORTRAIT_MODE_SEGMENTATION_PORTRAIT_SEGMENTER_H_
