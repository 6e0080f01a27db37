/*
 * Turns an image and face rectangles into an 8-bit mask of people. SegmentPortrait gets an RGB
 * image of the model's size and the subject centers from MakeInferenceImage, feeds the centers to
 * the model in groups through RunSegmentationPass, merges the passes with Combine and maps the
 * result back onto the image. The constructors only log their errors and leave a segmenter that is
 * not ready, which SegmentPortrait checks first. A failed pass returns before the caller's mask is
 * touched, while the case without faces fills the mask and still returns an error.
 */
#include "pellux/brivane/portrait_mode/segmentation/portrait_segmenter.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "base/check.h"
#include "base/file_path.h"
#include "opencv2/imgproc.hpp"
#include "pellux/brivane/portrait_mode/segmentation/inference_image.h"
#include "pellux/brivane/portrait_mode/segmentation/portrait_model.h"
#include "pellux/brivane/portrait_mode/segmentation/portrait_segmenter_options.h"
#include "pellux/brivane/utils/halide_utils.h"
#include "pellux/brivane/utils/tflite_inference_engine.h"
#include "video/content_analysis/motion_stabilization/util/measure_time.h"

namespace brivane {

using pellux::RotationType;

namespace {

// Both masks must have one size. An unknown operator leaves `mask` as it was.
util::Status Combine(
    const cv::Mat& pass_mask,
    PortraitSegmenterOptions::MaskCombinationOperator combination,
    cv::Mat* mask) {
  switch (combination) {
    case PortraitSegmenterOptions::SUM:
      cv::add(*mask, pass_mask, *mask);  // No more than 255.
      return util::OkStatus();
    case PortraitSegmenterOptions::MAX:
      cv::max(*mask, pass_mask, *mask);
      return util::OkStatus();
  }
  LOG(ERROR) << "Unknown mask_combination_operator.";
  return util::InvalidArgumentError(
      "Internal error: unknown mask_combination_operator.");
}

// Returns an error in each case, also when it fills the mask, so that callers can tell an assumed
// mask from a found one.
util::Status AssumeWithoutFaces(
    PortraitSegmenterOptions::ZeroFacesBehavior behavior, cv::Mat* mask) {
  switch (behavior) {
    case PortraitSegmenterOptions::ASSUME_ALL_BACKGROUND:
      *mask = 0;
      return util::InvalidArgumentError(
          "No acceptable faces found. Assuming all background.");
    case PortraitSegmenterOptions::ASSUME_ALL_FOREGROUND:
      *mask = 255;
      return util::InvalidArgumentError(
          "No acceptable faces found. Assuming all foreground.");
  }
  LOG(ERROR) << "Unknown zero_faces_behavior.";
  return util::InvalidArgumentError(
      "Internal error: unknown zero_faces_behavior.");
}

// In the left upper corner, if there is room.
void ShowInferenceImage(const cv::Mat& rgb, cv::Mat* mask) {
  // With FIT_CENTERED, a 640 x 480 image gives a 256 x 192 mask if it is not resized. That has no
  // room for the 256 x 256 inference image, so nothing is drawn.
  if (mask->cols < rgb.cols || mask->rows < rgb.rows) return;
  cv::Mat gray;
  cv::cvtColor(rgb, gray, cv::COLOR_RGB2GRAY);
  gray.copyTo((*mask)(cv::Rect({}, gray.size())));
}

}  // namespace

PortraitSegmenter::PortraitSegmenter(const void* model_data,
                                     int32_t model_data_size,
                                     const PortraitSegmenterOptions& options)
    : options_(options) {
  // Each early return leaves engine_ null, so Ready() is false from then on.
  if (!options_.has_model_path() || !options_.has_input_tensor() ||
      !options_.has_output_tensor()) {
    LOG(ERROR) << "Incomplete options provided, all fields are required.";
    return;
  }
  LOG(INFO) << "Initializing segmenter for model with path: "
            << options_.model_path();
  if (model_data == nullptr) {
    std::optional<std::vector<uint8_t>> file =
        pellux::ReadFileToVector(options_.model_path());
    if (!file.has_value() || file->empty()) {
      LOG(ERROR) << "Could not read model data from file.";
      return;
    }
    // Keeps the bytes as long as the engine: model_ is declared before engine_ and so is destroyed
    // after it.
    model_ = *std::move(file);
    model_data = model_.data();
    model_data_size = model_.size();
  }
  if (model_data_size <= 0) {
    LOG(ERROR) << "The model is empty.";
    return;
  }
  engine_ = std::make_unique<TfLiteInferenceEngine>(
      options_.use_gpu(), options_.gpu_delegate_flag());
  if (!engine_->Init(model_data, model_data_size)) {
    LOG(ERROR) << "Could not initialize inference engine.";
  }
}

PortraitSegmenter::PortraitSegmenter(std::unique_ptr<InferenceEngine> engine,
                                     const PortraitSegmenterOptions& options)
    : options_(options), engine_(std::move(engine)) {}

bool PortraitSegmenter::Ready() const {
  MEASURE_TIME("Ready()");
  // One thread can't lock an absl::Mutex twice, so Ready() must not be called with mutex_ held.
  // SegmentPortrait calls it before a pass takes the lock.
  absl::MutexLock lock(&mutex_);
  return engine_ != nullptr && engine_->Ready();
}

util::Status PortraitSegmenter::SegmentPortrait(
    const cv::Mat& image, RotationType rotation,
    const std::vector<cv::Rect>& faces, bool resize_mask_to_image,
    cv::Mat* mask) const {
  MEASURE_TIME("SegmentPortrait()");
  CHECK(mask != nullptr);
  if (!Ready()) return util::FailedPreconditionError("Segmenter not ready.");
  if (image.empty()) return util::InvalidArgumentError("Empty image.");
  const InferenceImage inference_image =
      MakeInferenceImage(image, rotation, faces, options_.input_tensor());

  util::Status result;
  // Zero changes neither a sum nor a maximum, so the first pass needs no special case.
  cv::Mat combined(inference_image.rgb.size(), CV_8U, cv::Scalar(0));
  const std::vector<cv::Point>& centers = inference_image.subject_centers;
  // At least 1, or the loop below would never move on.
  const int subjects_per_pass = std::max(options_.subjects_per_pass(), 1);
  for (auto next = centers.begin(); next != centers.end();) {
    const auto first = next;
    // Stops at the end: five centers with four per pass make a run of four and a run of one.
    next += std::min<ptrdiff_t>(subjects_per_pass, centers.end() - first);
    const util::StatusOr<cv::Mat> pass_mask =
        RunSegmentationPass(inference_image.rgb, {first, next});
    if (!pass_mask.ok()) return pass_mask.status();
    util::KeepFirstError(
        Combine(*pass_mask, options_.mask_combination_operator(), &combined),
        &result);
  }

  *mask = MapMaskToImage(combined, rotation, inference_image.region);
  if (resize_mask_to_image) cv::resize(*mask, *mask, image.size());
  // Comes after the resize, so that the fill covers the mask in its final size.
  if (faces.empty()) {
    util::KeepFirstError(
        AssumeWithoutFaces(options_.zero_faces_behavior(), mask), &result);
  }
  // Comes last, or the fill above would cover the picture.
  if (options_.output_inference_image()) {
    ShowInferenceImage(inference_image.rgb, mask);
  }
  return result;
}

util::StatusOr<cv::Mat> PortraitSegmenter::RunSegmentationPass(
    const cv::Mat& rgb, const std::vector<cv::Point>& subject_centers) const {
  MEASURE_TIME("RunSegmentationPass()");
  const PortraitSegmenterOptions::InputTensor& input = options_.input_tensor();
  CHECK(input.batch_size() == 1) << "Non-trivial batch sizes are unsupported.";
  const cv::Mat tensor = MakeCompoundTensor(rgb, subject_centers,
                                            options_.gaussian_sigma(), input);
  std::vector<InferenceEngine::ConstBuffer> outputs;
  {
    // The tensor is made before the lock is taken, so threads wait for each other's model runs but
    // not for that preparation.
    absl::MutexLock lock(&mutex_);
    if (!engine_->Run(
            {{input.name(), TImageViewToHalideBuffer(MatToTImageView(tensor))}},
            {options_.output_tensor().name()}, &outputs)) {
      return util::InternalError("InferenceEngine::Run() failed.");
    }
  }
  const cv::Mat probabilities =
      TImageViewToMat(HalideBufferToTImage(outputs.front()));
  // cv::add and cv::max throw if the sizes differ, so an output that doesn't fit has to be turned
  // away before Combine sees it.
  if (probabilities.size() != rgb.size() || probabilities.channels() != 1) {
    return util::InternalError("The model's output is no mask of its input.");
  }
  cv::Mat mask;
  // Scales 0..1 to 0..255 with rounding and saturation: 200/255 gives 200, and values above 1 give
  // 255.
  probabilities.convertTo(mask, CV_8U, 255);
  return mask;
}

std::unique_ptr<PortraitSegmenter> CreateDefaultPortraitSegmenter() {
  const PortraitSegmenterOptions options =
      PortraitSegmenterOptionsForModel(kDefaultPortraitModel);
  const auto* const model = FindDefaultPortraitModel();
  if (model == nullptr) {
    LOG(WARNING) << "No portraits are segmented: this build has no model "
                 << kDefaultPortraitModel;
    // Two arguments pick the constructor that takes an engine. The other one would take null data
    // as a request to read options.model_path() from disk.
    return std::make_unique<PortraitSegmenter>(nullptr, options);
  }
  return std::make_unique<PortraitSegmenter>(model->data, model->size, options);
}

}  // namespace brivane
