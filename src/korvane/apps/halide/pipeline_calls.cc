/*
 * Describes each pipeline as a PipelineEntry: the images it takes and gives, with a fill value for
 * inputs and the expected value for outputs, and a function that calls it. PipelineCall makes a
 * TestImage for each description and passes them on by position, inputs before outputs. Allocate()
 * has to come before Fill(), Get(), Set() and ExpectOutputs(), which use host memory; Run() alone
 * is a query.
 */
#include "korvane/apps/halide/pipeline_calls.h"

#include <iterator>

#include "absl/strings/str_cat.h"
#include "gtest/gtest.h"
#include "ipu_runtime/device_interface.h"
#include "korvane/apps/halide/ipu_pipelines.h"

namespace korvane::halide {
namespace {

const halide_type_t kUint8(halide_type_uint, 8);
const halide_type_t kUint16(halide_type_uint, 16);
const halide_type_t kInt16(halide_type_int, 16);

const ImageSpec kAlignmentMap = {kInt16, 0, 63, 0, 3, true};
const ImageSpec kNoiseProfile = {kUint16};

// The searches share one signature, so a pointer to any of them fits. It is captured by value
// because the entry outlives this call.
PipelineEntry SearchEntry(const char* name,
                          decltype(&ipu_search_patch_halide) run) {
  return {name,
          {{kUint8, 0, 63}, {kUint8, 0, 63}, {kInt16, 0, 3, -5, 3}},
          {{kInt16, 0, 3, -5, 3}},
          [run](const Images& i, const Tuning&) {
            return run(nullptr, i[0], i[1], i[2], i[3]);
          }};
}

// With 0 components the images are flat, otherwise interleaved. The expected 150 is the even blend
// of 200 and 100. The functions for brightness and colour have the same parameter types, which
// lets one pointer type serve both.
PipelineEntry FilterEntry(const std::string& name, int32_t num_components,
                          decltype(&ipu_FxpProfiledUVWienerFilterHalide) run) {
  const bool is_interleaved = num_components > 0;
  return {name,
          {{kUint8, 0, 63, 200, num_components, is_interleaved},
           {kUint8, 0, 63, 100, num_components, is_interleaved},
           kAlignmentMap,
           kNoiseProfile},
          {{kUint8, 0, 63, 150, num_components, is_interleaved}},
          [run](const Images& i, const Tuning& t) {
            return run(nullptr, i[0], i[1], i[2], i[3], t.noise_factor,
                       t.min_current_weight, i[4]);
          }};
}

}  // namespace

// Lays out a square image without gaps, the same region in x and y. Strides count elements: 64 x
// 64 interleaved pixels of 2 components have 2, 128 and 1, while 4 x 4 pixels with 3 components in
// planes have 1, 4 and 16. The buffer points to dim_ in this object, so the object must stay where
// it is.
TestImage::TestImage(const ImageSpec& spec) {
  const int32_t size = spec.last - spec.first + 1;
  const int32_t step = spec.is_interleaved ? spec.num_components : 1;
  dim_[0] = {spec.first, size, step};
  dim_[1] = {spec.first, size, step * size};
  dim_[2] = {0, spec.num_components, spec.is_interleaved ? 1 : size * size};
  buffer_.type = spec.type;
  // The third dimension is filled in above in any case, but a flat image does not show it to
  // Halide.
  buffer_.dimensions = spec.num_components > 0 ? 3 : 2;
  buffer_.dim = dim_;
}

TestImage::~TestImage() { halide_device_free(nullptr, &buffer_); }

void TestImage::Allocate() {
  ASSERT_EQ(halide_device_and_host_malloc(nullptr, &buffer_,
                                          halide_ipu_device_interface()),
            0);
  // Tells Halide that the host has the newer contents, so that they are copied to the device
  // before use. A failed assertion above leaves only this method, not the test.
  buffer_.set_host_dirty();
}

int32_t TestImage::Get(int32_t x, int32_t y, int32_t component) const {
  const uint8_t* const element = Find(x, y, component);
  // Whatever is not kUint8 is read as int16_t, so a 16-bit value without sign comes back negative
  // from 32768 on.
  return buffer_.type == kUint8 ? element[0]
                                : *reinterpret_cast<const int16_t*>(element);
}

void TestImage::Set(int32_t x, int32_t y, int32_t component, int32_t value) {
  uint8_t* const element = Find(x, y, component);
  if (buffer_.type == kUint8) {
    *element = static_cast<uint8_t>(value);
  } else {
    *reinterpret_cast<int16_t*>(element) = static_cast<int16_t>(value);
  }
}

void TestImage::Fill(int32_t value) {
  for (int32_t y = first(); y <= last(); ++y) {
    for (int32_t x = first(); x <= last(); ++x) {
      // A flat image has 0 components here but still one value per pixel, hence the first round in
      // any case.
      for (int32_t c = 0; c == 0 || c < dim_[2].extent; ++c) {
        Set(x, y, c, value);
      }
    }
  }
}

uint8_t* TestImage::Find(int32_t x, int32_t y, int32_t component) const {
  // Coordinates count from the image's own minimum, which may be negative. In an interleaved image
  // of 64 x 64 with 2 components, from 0 on, component 1 of pixel (3, 2) is element 3 * 2 + 2 *
  // 128 + 1 = 263. Nothing checks the range.
  const int32_t index = (x - dim_[0].min) * dim_[0].stride +
                        (y - dim_[1].min) * dim_[1].stride +
                        component * dim_[2].stride;
  return buffer_.host + index * buffer_.type.bytes();
}

PipelineEntry GaussianPyramidEntry() {
  return {"GaussianPyramid",
          {{kUint8, 0, 63, 90}},
          {{kUint8, 0, 31, 90},
           {kUint8, 0, 15, 90},
           {kUint8, 0, 7, 90},
           {kUint8, 0, 3, 90}},
          [](const Images& i, const Tuning&) {
            return ipu_PyramidGaussianAllLayersCombinedLaunch(
                nullptr, i[0], i[1], i[2], i[3], i[4]);
          }};
}

// The expected -10 is what a fine image of 90 has more than a coarse one of 100.
PipelineEntry LaplaceLayerEntry() {
  return {"LaplaceLayer",
          {{kUint8, 0, 63, 90}, {kUint8, 0, 31, 100}},
          {{kInt16, 0, 63, -10}},
          [](const Images& i, const Tuning&) {
            return ipu_PyramidLaplaceLayer(nullptr, i[0], i[1], i[2]);
          }};
}

PipelineEntry SmallTileSearchEntry() {
  return SearchEntry("SearchOfSmallTiles", &ipu_search_patch_stride12_halide);
}

// The level has to be from 0 to 3. The expected values follow from the inputs: the frame's own
// detail is 60 - 40 = 20, its even blend with the previous 40 is 30, and added to the denoised
// coarse image of 50 this gives 80.
PipelineEntry DenoiserEntry(int level) {
  constexpr decltype(&ipu_FxpLaplaceDenoiseDownL0Halide) kFunctions[] = {
      &ipu_FxpLaplaceDenoiseDownL0Halide, &ipu_FxpLaplaceDenoiseDownL1Halide,
      &ipu_FxpLaplaceDenoiseDownL2Halide, &ipu_FxpLaplaceDenoiseDownL3Halide};
  const auto run = kFunctions[level];
  return {absl::StrCat("LaplaceDenoiser", level),
          {{kUint8, 0, 63, 60},
           {kUint8, 0, 31, 40},
           {kUint8, 0, 31, 50},
           {kInt16, 0, 63, 40},
           kAlignmentMap,
           kNoiseProfile},
          {{kInt16, 0, 63, 30}, {kUint8, 0, 63, 80}},
          [run](const Images& i, const Tuning& t) {
            return run(nullptr, i[0], i[1], i[2], i[3], i[4], i[5],
                       t.noise_factor, t.contrast_boost, t.min_current_weight,
                       i[6], i[7]);
          }};
}

// The level has to be from 0 to 4, one more than the denoisers have.
PipelineEntry GaussFilterEntry(int level) {
  constexpr decltype(&ipu_FxpProfiledGaussWienerFilterL0Halide) kFunctions[] = {
      &ipu_FxpProfiledGaussWienerFilterL0Halide,
      &ipu_FxpProfiledGaussWienerFilterL1Halide,
      &ipu_FxpProfiledGaussWienerFilterL2Halide,
      &ipu_FxpProfiledGaussWienerFilterL3Halide,
      &ipu_FxpProfiledGaussWienerFilterL4Halide};
  return FilterEntry(absl::StrCat("Filter", level), 0, kFunctions[level]);
}

PipelineEntry ChromaFilterEntry() {
  return FilterEntry("ChromaFilter", 2, &ipu_FxpProfiledUVWienerFilterHalide);
}

std::vector<PipelineEntry> AllPipelineEntries() {
  std::vector<PipelineEntry> entries = {
      GaussianPyramidEntry(), LaplaceLayerEntry(),
      SearchEntry("Search", &ipu_search_patch_halide),
      SearchEntry("SecondSearch", &ipu_search_patch_duplicated_halide),
      SmallTileSearchEntry()};
  for (int level = 0; level < 4; ++level) {
    entries.push_back(DenoiserEntry(level));
  }
  for (int level = 0; level < 5; ++level) {
    entries.push_back(GaussFilterEntry(level));
  }
  entries.push_back(ChromaFilterEntry());
  return entries;
}

PipelineCall::PipelineCall(const PipelineEntry& entry) : entry_(entry) {
  for (const auto* const specs : {&entry.inputs, &entry.outputs}) {
    for (const ImageSpec& spec : *specs) {
      // The pointers lead into the images, which therefore must not move while the call exists. A
      // test may replace a pointer without affecting the image behind it.
      arguments_.push_back(images_.emplace_back(spec).get());
    }
  }
}

void PipelineCall::Allocate() {
  for (TestImage& image : images_) image.Allocate();
  // Only inputs are filled. Outputs come last and keep what their memory holds, so that their
  // values have to come from the pipeline.
  auto image = images_.begin();
  for (const ImageSpec& spec : entry_.inputs) (image++)->Fill(spec.value);
}

int PipelineCall::Run(const Tuning& tuning) {
  return entry_.run(arguments_, tuning);
}

// Expects memory and a finished Run(). Looks at the first component in the first and last row
// only, which is enough to notice a region that was cut short. The first wrong pixel ends the
// check, later outputs included.
void PipelineCall::ExpectOutputs() {
  auto image =
      std::next(images_.begin(), static_cast<ptrdiff_t>(entry_.inputs.size()));
  for (const ImageSpec& spec : entry_.outputs) {
    // Waits for the image processor if need be; Get() reads host memory and would not.
    EXPECT_EQ(halide_copy_to_host(nullptr, image->get()), 0);
    for (const int32_t y : {spec.first, spec.last}) {
      for (int32_t x = spec.first; x <= spec.last; ++x) {
        ASSERT_EQ(image->Get(x, y), spec.value) << x << ", " << y;
      }
    }
    ++image;
  }
}

TestImage& PipelineCall::image(size_t i) {
  return *std::next(images_.begin(), static_cast<ptrdiff_t>(i));
}

}  // namespace korvane::halide
