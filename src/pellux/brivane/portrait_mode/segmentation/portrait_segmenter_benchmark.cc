/*
 * Times the making of the input tensor by itself and then a whole SegmentPortrait call, both with
 * the options of the default model.
 */
#include "benchmark/benchmark.h"
#include "pellux/brivane/portrait_mode/segmentation/inference_image.h"
#include "pellux/brivane/portrait_mode/segmentation/portrait_model.h"
#include "pellux/brivane/portrait_mode/segmentation/portrait_segmenter.h"
#include "pellux/brivane/portrait_mode/segmentation/portrait_segmenter_options.h"
#include "pellux/brivane/portrait_mode/segmentation/standin_model.h"

namespace brivane {
namespace {

void BM_MakeCompoundTensor(benchmark::State& state) {
  const PortraitSegmenterOptions options =
      PortraitSegmenterOptionsForModel(kDefaultPortraitModel);
  const cv::Mat rgb(256, 256, CV_8UC3, cv::Scalar(50, 100, 150));
  for (auto _ : state) {
    // Four centers are the most that this model gets in one pass. Without DoNotOptimize the unused
    // result could be optimized away.
    benchmark::DoNotOptimize(
        MakeCompoundTensor(rgb, {{50, 60}, {100, 60}, {150, 60}, {200, 60}},
                           options.gaussian_sigma(), options.input_tensor()));
  }
}
BENCHMARK(BM_MakeCompoundTensor)->Unit(benchmark::kMicrosecond);

// All but the model itself, as the stand-in hardly computes.
void BM_SegmentPortrait(benchmark::State& state) {
  const StandinPortraitModelScope standin;
  PortraitSegmenterOptions options =
      PortraitSegmenterOptionsForModel(kDefaultPortraitModel);
  // The options for this model's name ask for the GPU.
  options.set_use_gpu(false);
  const std::vector<uint8_t> model = StandinPortraitModel();
  // Built outside the loop, so loading the model is not timed. The segmenter gets a pointer into
  // `model`, which must outlive it.
  const PortraitSegmenter segmenter(model.data(), model.size(), options);
  const cv::Mat image(480, 640, CV_8UC4, cv::Scalar(50, 100, 150, 255));
  for (auto _ : state) {
    // New in each round, so its allocation is part of the time.
    cv::Mat mask;
    const util::Status status = segmenter.SegmentPortrait(
        image, pellux::kRotate90Clockwise, {{100, 100, 50, 50}}, false, &mask);
    if (!status.ok()) state.SkipWithError(status.message().c_str());
  }
}
BENCHMARK(BM_SegmentPortrait)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace brivane
