#ifndef KORVANE_APPS_HALIDE_PIPELINE_CALLS_H_
#define KORVANE_APPS_HALIDE_PIPELINE_CALLS_H_

#include <HalideRuntime.h>

#include <cstddef>
#include <cstdint>
#include <functional>
#include <list>
#include <string>
#include <vector>

// Calls of all pipelines in ipu_pipelines.h, for tests:
//
//   PipelineCall call(LaplaceLayerEntry());
//   call.Allocate();
//   ASSERT_EQ(call.Run(), 0);
//   call.ExpectOutputs();
namespace korvane::halide {

struct ImageSpec {
  halide_type_t type = halide_type_t(halide_type_uint, 8);
  int32_t first = 0, last = 63;  // Columns and rows.
  int32_t value = 0;  // Of all elements; for outputs, what has to come out.
  int32_t num_components = 0;
  bool is_interleaved = false;
};

class TestImage {
 public:
  explicit TestImage(const ImageSpec& spec);
  TestImage(const TestImage&) = delete;
  ~TestImage();

  // In memory that the image processor shares. Before, it has none.
  void Allocate();

  halide_buffer_t* get() { return &buffer_; }
  int32_t first() const { return dim_[0].min; }
  int32_t last() const { return dim_[0].min + dim_[0].extent - 1; }

  int32_t Get(int32_t x, int32_t y, int32_t component = 0) const;
  void Set(int32_t x, int32_t y, int32_t component, int32_t value);
  void Fill(int32_t value);

 private:
  uint8_t* Find(int32_t x, int32_t y, int32_t component) const;

  halide_dimension_t dim_[3];
  halide_buffer_t buffer_ = {};
};

using Images = std::vector<halide_buffer_t*>;

struct Tuning {
  float noise_factor = 0.5f;
  float contrast_boost = 1;
  float min_current_weight = 0.5f;
};

// A pipeline, with images in the order of its arguments.
struct PipelineEntry {
  std::string name;
  std::vector<ImageSpec> inputs;
  std::vector<ImageSpec> outputs;
  std::function<int(const Images& images, const Tuning& tuning)> run;
};

PipelineEntry GaussianPyramidEntry();
PipelineEntry LaplaceLayerEntry();
PipelineEntry SmallTileSearchEntry();
PipelineEntry DenoiserEntry(int level);
PipelineEntry GaussFilterEntry(int level);
PipelineEntry ChromaFilterEntry();
std::vector<PipelineEntry> AllPipelineEntries();

class PipelineCall {
 public:
  explicit PipelineCall(const PipelineEntry& entry);

  // Fills the inputs, too.
  void Allocate();
  int Run(const Tuning& tuning = {});
  void ExpectOutputs();

  TestImage& image(size_t i);
  Images& arguments() { return arguments_; }

 private:
  const PipelineEntry entry_;
  std::list<TestImage> images_;
  Images arguments_;
};

}  // namespace korvane::halide

#endif  // KORVANE_APPS_HALIDE_PIPELINE_CALLS_H_
