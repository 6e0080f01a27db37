#include "korvane/apps/halide/ipu_pipelines.h"

#include <cstdint>
#include <functional>
#include <list>
#include <map>
#include <set>
#include <string>
#include <tuple>
#include <vector>

#include "absl/strings/str_cat.h"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "ipu_runtime/device_interface.h"
#include "ipu_runtime/fake_hardware.h"
#include "ipu_runtime/ipu_hardware.h"
#include "korvane/apps/halide/stand_in_pipelines.h"

namespace korvane::halide {
namespace {

using ipu_runtime::FakeRun;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::IsSupersetOf;
using testing::Lt;
using testing::Not;
using testing::Pair;

const halide_type_t kUint8(halide_type_uint, 8);
const halide_type_t kUint16(halide_type_uint, 16);
const halide_type_t kInt16(halide_type_int, 16);

// --- Images

struct ImageSpec {
  halide_type_t type = kUint8;
  int32_t first = 0, last = 63;  // Columns and rows.
  int32_t value = 0;  // Of all elements; for outputs, what has to come out.
  int32_t num_components = 0;
  bool is_interleaved = false;
};

class TestImage {
 public:
  explicit TestImage(const ImageSpec& spec) {
    const int32_t size = spec.last - spec.first + 1;
    const int32_t step = spec.is_interleaved ? spec.num_components : 1;
    dim_[0] = {spec.first, size, step};
    dim_[1] = {spec.first, size, step * size};
    dim_[2] = {0, spec.num_components, spec.is_interleaved ? 1 : size * size};
    buffer_.type = spec.type;
    buffer_.dimensions = spec.num_components > 0 ? 3 : 2;
    buffer_.dim = dim_;
  }
  TestImage(const TestImage&) = delete;
  ~TestImage() { halide_device_free(nullptr, &buffer_); }

  void Allocate() {
    ASSERT_EQ(halide_device_and_host_malloc(nullptr, &buffer_,
                                            halide_ipu_device_interface()),
              0);
    buffer_.set_host_dirty();
  }

  halide_buffer_t* get() { return &buffer_; }
  int32_t first() const { return dim_[0].min; }
  int32_t last() const { return dim_[0].min + dim_[0].extent - 1; }

  int32_t Get(int32_t x, int32_t y) const {
    const uint8_t* const element = Find(x, y, 0);
    return buffer_.type == kUint8 ? element[0]
                                  : *reinterpret_cast<const int16_t*>(element);
  }
  void Set(int32_t x, int32_t y, int32_t component, int32_t value) {
    uint8_t* const element = Find(x, y, component);
    if (buffer_.type == kUint8) {
      *element = static_cast<uint8_t>(value);
    } else {
      *reinterpret_cast<int16_t*>(element) = static_cast<int16_t>(value);
    }
  }
  void Fill(int32_t value) {
    for (int32_t y = first(); y <= last(); ++y) {
      for (int32_t x = first(); x <= last(); ++x) {
        for (int32_t c = 0; c == 0 || c < dim_[2].extent; ++c) {
          Set(x, y, c, value);
        }
      }
    }
  }

 private:
  uint8_t* Find(int32_t x, int32_t y, int32_t component) const {
    const int32_t index = (x - dim_[0].min) * dim_[0].stride +
                          (y - dim_[1].min) * dim_[1].stride +
                          component * dim_[2].stride;
    return buffer_.host + index * buffer_.type.bytes();
  }

  halide_dimension_t dim_[3];
  halide_buffer_t buffer_ = {};
};

using Images = std::vector<halide_buffer_t*>;

// --- All pipelines, their images in the order of the arguments

struct Tuning {
  float noise_factor = 0.5f;
  float contrast_boost = 1;
  float min_current_weight = 0.5f;
};

struct Pipeline {
  std::string name;
  std::vector<ImageSpec> inputs;
  std::vector<ImageSpec> outputs;
  std::function<int(const Images& images, const Tuning& tuning)> run;
};

Pipeline GetGaussianPyramid() {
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

Pipeline GetLaplaceLayer() {
  return {"LaplaceLayer",
          {{kUint8, 0, 63, 90}, {kUint8, 0, 31, 100}},
          {{kInt16, 0, 63, -10}},
          [](const Images& i, const Tuning&) {
            return ipu_PyramidLaplaceLayer(nullptr, i[0], i[1], i[2]);
          }};
}

Pipeline GetSearch(const char* name, decltype(&ipu_search_patch_halide) run) {
  return {name,
          {{kUint8, 0, 63}, {kUint8, 0, 63}, {kInt16, 0, 3, -5, 3}},
          {{kInt16, 0, 3, -5, 3}},
          [run](const Images& i, const Tuning&) {
            return run(nullptr, i[0], i[1], i[2], i[3]);
          }};
}

const ImageSpec kAlignmentMap = {kInt16, 0, 63, 0, 3, true};
const ImageSpec kNoiseProfile = {kUint16};

Pipeline GetDenoiser(int level,
                     decltype(&ipu_FxpLaplaceDenoiseDownL0Halide) run) {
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

Pipeline GetFilter(const std::string& name, int32_t num_components,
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

Pipeline GetChromaFilter() {
  return GetFilter("ChromaFilter", 2, &ipu_FxpProfiledUVWienerFilterHalide);
}

std::vector<Pipeline> GetAllPipelines() {
  return {GetGaussianPyramid(),
          GetLaplaceLayer(),
          GetSearch("Search", &ipu_search_patch_halide),
          GetSearch("SecondSearch", &ipu_search_patch_duplicated_halide),
          GetSearch("SearchOfSmallTiles", &ipu_search_patch_stride12_halide),
          GetDenoiser(0, &ipu_FxpLaplaceDenoiseDownL0Halide),
          GetDenoiser(1, &ipu_FxpLaplaceDenoiseDownL1Halide),
          GetDenoiser(2, &ipu_FxpLaplaceDenoiseDownL2Halide),
          GetDenoiser(3, &ipu_FxpLaplaceDenoiseDownL3Halide),
          GetFilter("Filter0", 0, &ipu_FxpProfiledGaussWienerFilterL0Halide),
          GetFilter("Filter1", 0, &ipu_FxpProfiledGaussWienerFilterL1Halide),
          GetFilter("Filter2", 0, &ipu_FxpProfiledGaussWienerFilterL2Halide),
          GetFilter("Filter3", 0, &ipu_FxpProfiledGaussWienerFilterL3Halide),
          GetFilter("Filter4", 0, &ipu_FxpProfiledGaussWienerFilterL4Halide),
          GetChromaFilter()};
}

// A pipeline with an image for each argument.
class Call {
 public:
  explicit Call(const Pipeline& pipeline) : pipeline_(pipeline) {
    for (const auto* const specs : {&pipeline.inputs, &pipeline.outputs}) {
      for (const ImageSpec& spec : *specs) {
        arguments_.push_back(images_.emplace_back(spec).get());
      }
    }
  }

  void Allocate() {
    for (TestImage& image : images_) image.Allocate();
    auto image = images_.begin();
    for (const ImageSpec& spec : pipeline_.inputs) (image++)->Fill(spec.value);
  }
  int Run(const Tuning& tuning = {}) {
    return pipeline_.run(arguments_, tuning);
  }
  void ExpectOutputs() {
    auto image = std::next(images_.begin(),
                           static_cast<ptrdiff_t>(pipeline_.inputs.size()));
    for (const ImageSpec& spec : pipeline_.outputs) {
      EXPECT_EQ(halide_copy_to_host(nullptr, image->get()), 0);
      for (const int32_t y : {spec.first, spec.last}) {
        for (int32_t x = spec.first; x <= spec.last; ++x) {
          ASSERT_EQ(image->Get(x, y), spec.value) << x << ", " << y;
        }
      }
      ++image;
    }
  }

  TestImage& image(size_t i) {
    return *std::next(images_.begin(), static_cast<ptrdiff_t>(i));
  }
  Images& arguments() { return arguments_; }

 private:
  const Pipeline pipeline_;
  std::list<TestImage> images_;
  Images arguments_;
};

class IpuPipelinesTest : public ipu_runtime::FakeHardwareTest {
 protected:
  IpuPipelinesTest() { AddStandInPipelines(&fake_); }

  // What the pipeline's programs are told.
  std::map<std::string, int64_t> GetValues(const Pipeline& pipeline,
                                           const Tuning& tuning = {}) {
    std::map<std::string, int64_t> values;
    for (auto& [name, function] : fake_.graphs) {
      function = [&values](FakeRun* run) { values = run->values; };
    }
    Call call(pipeline);
    call.Allocate();
    EXPECT_EQ(call.Run(tuning), 0);
    AddStandInPipelines(&fake_);
    return values;
  }
};

TEST_F(IpuPipelinesTest, AllWriteTheirResults) {
  for (const bool is_async : {false, true}) {
    set_use_async_ipu_runtime(is_async);
    for (const Pipeline& pipeline : GetAllPipelines()) {
      SCOPED_TRACE(absl::StrCat(pipeline.name, is_async ? ", later" : ""));
      Call call(pipeline);
      call.Allocate();
      ASSERT_EQ(call.Run(), 0);
      call.ExpectOutputs();
    }
  }
}

// --- What they read

struct AccessCase {
  Pipeline pipeline;
  // Of all images.
  std::vector<std::pair<int32_t, int32_t>> given;
  // By input.
  std::map<size_t, std::pair<int32_t, int32_t>> needed;
  std::map<std::string, int64_t> values;
};

TEST_F(IpuPipelinesTest, TellHowMuchTheyRead) {
  constexpr std::pair<int32_t, int32_t> kLarge = {-64, 511};
  for (AccessCase& c : std::vector<AccessCase>{
           {GetGaussianPyramid(),
            {{0, 999}, {200, 299}, {60, 69}, {30, 34}, {20, 22}},
            {{0, {233, 599}}},
            {}},
           {GetDenoiser(2, &ipu_FxpLaplaceDenoiseDownL2Halide),
            {{0, 480},
             kLarge,
             kLarge,
             kLarge,
             kLarge,
             kLarge,
             {100, 250},
             {100, 250}},
            {{1, {50, 125}}, {3, {48, 303}}, {4, {24, 63}}, {5, {25, 62}}},
            {}},
           {GetChromaFilter(),
            {kLarge, kLarge, kLarge, kLarge, {37, 150}},
            {{1, {-16, 207}}, {2, {4, 19}}, {3, {4, 18}}},
            {{"t400", 8}, {"t401", 32}}},
           {GetSearch("Search", &ipu_search_patch_stride12_halide),
            {{0, 479}, {0, 479}, {3, 12}, {3, 12}},
            {{0, {2, 177}}},
            {{"t5055", 34}, {"t5031", 110}}}}) {
    SCOPED_TRACE(c.pipeline.name);
    size_t i = 0;
    for (auto* const specs : {&c.pipeline.inputs, &c.pipeline.outputs}) {
      for (ImageSpec& spec : *specs) {
        std::tie(spec.first, spec.last) = c.given[i++];
      }
    }
    Call query(c.pipeline);
    ASSERT_EQ(query.Run(), 0);
    for (const auto& [input, region] : c.needed) {
      EXPECT_EQ(query.image(input).first(), region.first) << input;
      EXPECT_EQ(query.image(input).last(), region.second) << input;
    }
    EXPECT_THAT(GetValues(c.pipeline), IsSupersetOf(c.values));
  }
}

TEST_F(IpuPipelinesTest, PassTuningOnWith14BitsBehindThePoint) {
  struct Case {
    Tuning tuning;
    int64_t noise_factor, max_previous_weight, min_current_weight;
  };
  const Pipeline denoiser = GetDenoiser(0, &ipu_FxpLaplaceDenoiseDownL0Halide);
  for (const Case& c :
       {Case{{2.5f / 16384, 1.57f, 0.41f}, 2, 15177, 10546},
        Case{{2, 1, 1.5f}, 32767, 0, 24576}, Case{{-1, 3, 0}, 0, 32767, 0}}) {
    auto values = GetValues(denoiser, c.tuning);
    EXPECT_EQ(values["noise_factor_s_14"], c.noise_factor);
    EXPECT_EQ(values["max_prev_weight_s_14"], c.max_previous_weight);
    EXPECT_EQ(values["min_curr_weight_s_14"], c.min_current_weight);
  }
}

// --- Pyramids

TEST_F(IpuPipelinesTest, GaussianPyramidSpreadsAPixel) {
  Call call(GetGaussianPyramid());
  call.Allocate();
  call.image(0).Fill(0);
  call.image(0).Set(4, 4, 0, 255);
  ASSERT_EQ(call.Run(), 0);
  EXPECT_EQ(call.image(1).Get(2, 2), 64);
  EXPECT_EQ(call.image(2).Get(1, 1), 16);
}

TEST_F(IpuPipelinesTest, LaplaceLayerIsWhatTheCoarseImageLacks) {
  Call call(GetLaplaceLayer());
  call.Allocate();
  call.image(0).Fill(50);
  call.image(1).Fill(100);
  for (int32_t y = 0; y < 32; ++y) call.image(1).Set(0, y, 0, 0);
  ASSERT_EQ(call.Run(), 0);
  std::vector<int32_t> row;
  for (int32_t x = 0; x < 4; ++x) row.push_back(call.image(2).Get(x, 1));
  EXPECT_THAT(row, ElementsAre(50, 0, -50, -50));
}

TEST_F(IpuPipelinesTest, PyramidsDescribeTheirArguments) {
  const halide_filter_metadata_t& metadata =
      *ipu_PyramidGaussianAllLayersCombinedLaunch_metadata();
  std::vector<std::string> names;
  for (int i = 0; i < metadata.num_arguments; ++i) {
    names.push_back(metadata.arguments[i].name);
  }
  EXPECT_THAT(names, ElementsAre("__user_context", "gaussian_l0_in",
                                 "gauss_layer_copy_0", "gauss_layer_copy_1",
                                 "gauss_layer_copy_2", "downsampling$3"));

  Call call(GetLaplaceLayer());
  call.Allocate();
  void* context = nullptr;
  void* arguments[] = {&context, call.arguments()[0], call.arguments()[1],
                       call.arguments()[2]};
  EXPECT_EQ(ipu_PyramidLaplaceLayer_argv(arguments), 0);
  call.ExpectOutputs();
}

// --- Failures

TEST_F(IpuPipelinesTest, GoOnAfterManyQueriesAndRefusedCalls) {
  set_use_async_ipu_runtime(true);
  const base::LogCapture log;
  Call query(GetLaplaceLayer());
  Call refused(GetLaplaceLayer());
  refused.arguments()[1] = nullptr;
  for (int i = 0; i < 1000; ++i) {
    ASSERT_EQ(query.Run(), 0);
    ASSERT_EQ(refused.Run(), halide_error_code_buffer_argument_is_null);
  }
  Call call(GetLaplaceLayer());
  call.Allocate();
  EXPECT_EQ(call.Run(), 0);
  call.ExpectOutputs();
}

TEST_F(IpuPipelinesTest, RefuseImagesThatDoNotFit) {
  struct Case {
    std::function<void(halide_buffer_t*)> change;  // Of the coarse image.
    int error;
  };
  for (const Case& c :
       {Case{[](auto* b) { b->type = kInt16; }, halide_error_code_bad_type},
        Case{[](auto* b) { b->dimensions = 1; },
             halide_error_code_bad_dimensions},
        Case{[](auto* b) { b->dim[0].min = 4; },
             halide_error_code_access_out_of_bounds},
        Case{[](auto* b) { b->dim[0].stride = 2; },
             halide_error_code_constraint_violated},
        Case{[](auto* b) { b->dim[1].stride = 1 << 28; },
             halide_error_code_buffer_allocation_too_large}}) {
    const base::LogCapture log;
    Call call(GetLaplaceLayer());
    call.Allocate();
    halide_buffer_t changed = *call.arguments()[1];
    halide_dimension_t dimensions[] = {changed.dim[0], changed.dim[1]};
    changed.dim = dimensions;
    c.change(&changed);
    call.arguments()[1] = &changed;
    EXPECT_EQ(call.Run(), c.error);
    EXPECT_THAT(log.Errors(), Not(IsEmpty()));
  }
}

TEST_F(IpuPipelinesTest, SurviveEveryFailureOfTheHostApi) {
  Call call(GetDenoiser(0, &ipu_FxpLaplaceDenoiseDownL0Halide));
  call.Allocate();
  ASSERT_EQ(call.Run(), 0);  // Later calls have a device.
  fake_.calls.clear();
  ASSERT_EQ(call.Run(), 0);
  const std::set<std::string> functions(fake_.calls.begin(), fake_.calls.end());
  EXPECT_THAT(functions, Contains("ImxExecuteJob"));
  const int num_objects = CountObjects();
  for (const std::string& function : functions) {
    SCOPED_TRACE(function);
    const base::LogCapture log;
    fake_.Fail(function, IMX_FAILURE);
    const int error = call.Run();
    // Graphs can be compiled anew; the rest that may fail only cleans up.
    const bool may_fail = function.find("Delete") != std::string::npos ||
                          function == "ImxUnlockDeviceBuffer" ||
                          function == "ImxStaticCreateCompiledGraph";
    EXPECT_EQ(error == 0, may_fail) << error;
    EXPECT_TRUE(error == 0 || !log.Errors().empty());
    EXPECT_EQ(CountObjects(), num_objects);
    fake_.Repair();
  }
  EXPECT_EQ(call.Run(), 0);
  call.ExpectOutputs();
}

TEST_F(IpuPipelinesTest, FailWithoutAnImageProcessor) {
  const base::LogCapture log;
  fake_.FailAlways("ImxGetDeviceWithOptionsBlocking", IMX_FAILURE);
  fake_.FailAlways("ImxGetDeviceWithOptions", IMX_FAILURE);
  EXPECT_EQ(preload_precompiled_graphs(), -1);
  std::vector<uint8_t> memory(64 * 64 * 2);
  for (const Pipeline& pipeline : GetAllPipelines()) {
    Call call(pipeline);
    for (halide_buffer_t* const image : call.arguments()) {
      image->host = memory.data();
      image->set_host_dirty();
    }
    EXPECT_THAT(call.Run(), Lt(0)) << pipeline.name;
  }
}

}  // namespace
}  // namespace korvane::halide
