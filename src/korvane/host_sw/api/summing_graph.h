#ifndef KORVANE_HOST_SW_API_SUMMING_GRAPH_H_
#define KORVANE_HOST_SW_API_SUMMING_GRAPH_H_

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "korvane/host_sw/api/imx.h"
#include "korvane/host_sw/api/simulated_device.h"

namespace imx_internal {

struct GraphDeleter {
  void operator()(ImxGraph* graph) const { ImxDeleteGraph(graph); }
  void operator()(ImxCompiledGraph* graph) const {
    ImxDeleteCompiledGraph(graph);
  }
};
using GraphPtr = std::unique_ptr<ImxGraph, GraphDeleter>;
using CompiledGraphPtr = std::unique_ptr<ImxCompiledGraph, GraphDeleter>;

// From programs that declare their images. Null after a failure.
GraphPtr CreateGraph(const std::vector<std::string>& programs,
                     const std::vector<const char*>& names,
                     const std::vector<ImxNode*>& nodes);

// For graphs whose images are cut into stripes.
inline const std::vector<ImxOption> kStripes = {
    {IMX_OPTION_RUNTIME_STRIPING, {IMX_OPTION_VALUE_TYPE_INT64, {1}}}};

// An image of the host, in memory that both sides see. It needs a device.
class HostImage {
 public:
  struct Options {
    int32_t x = 0;  // Of its first pixel.
    int32_t y = 0;
    int32_t stripe_width = 0;    // If it is cut into stripes.
    int32_t border = 0;          // What programs find around an input,
    bool repeats_edge = false;   // unless its outermost pixels go on there.
    int32_t num_components = 1;  // Planes, one behind the other.
    ImxNumericType type = IMX_UINT16;
  };
  HostImage(ImxTransferNodeType type, int32_t width, int32_t height,
            const Options& options);
  ~HostImage();
  HostImage(const HostImage&) = delete;
  HostImage& operator=(const HostImage&) = delete;

  ImxNode* node() const { return node_; }
  ImxTransferNodeBinding binding() const;

  // Pixels of other types are written and read as bytes.
  template <typename T>
  void Write(const std::vector<T>& pixels) {
    CopyFrom(pixels.data(), sizeof(T) * pixels.size());
  }
  template <typename T = uint16_t>
  std::vector<T> Read() const {
    std::vector<T> pixels(size_ / sizeof(T));
    CopyTo(pixels.data());
    return pixels;
  }

 private:
  void CopyFrom(const void* pixels, size_t size);
  void CopyTo(void* pixels) const;
  void* Lock() const;

  const size_t size_;  // In bytes.
  ImxNode* node_;
  ImxDeviceBuffer* buffer_;
};

// Runs a graph once. False after a failure.
bool RunGraph(ImxCompiledGraph* graph,
              const std::vector<ImxTransferNodeBinding>& images,
              const std::vector<ImxParameterSetting>& late_parameters = {});

// A simulated image processor for tests that compile their graphs. Each pixel
// of the output is the sum of three pixels that are one above the other. All
// pixels around the input have the same value.
//
//   SummingGraph summing;
//   const SummingGraph::Images images(64, 48);
//   const CompiledGraphPtr graph = summing.Compile(images);
//   EXPECT_EQ(summing.Run(graph.get(), images), images.ExpectedOutput());
class SummingGraph {
 public:
  struct Rectangle {
    int32_t x, y, width, height;
  };

  // The input and the output.
  class Images {
   public:
    // Stripes of this width, if there is one.
    Images(int32_t width, int32_t height, int32_t stripe_width = 0,
           int32_t border = 0);
    // The output is that part only.
    Images(int32_t width, int32_t height, const Rectangle& part,
           int32_t stripe_width = 0, int32_t border = 0);

    ImxNode* const* nodes() const { return nodes_; }
    static const char* const* names();

    std::vector<uint16_t> Input() const;
    std::vector<uint16_t> ExpectedOutput() const;

   private:
    friend class SummingGraph;

    const int32_t width_;
    const int32_t height_;
    const int32_t border_;
    const Rectangle part_;
    const std::unique_ptr<HostImage> input_;
    const std::unique_ptr<HostImage> output_;
    ImxNode* const nodes_[2];
  };

  explicit SummingGraph(
      korvane::Chip chip = korvane::kTavik,
      SimulatedDevice::Place place = SimulatedDevice::Place::kHere,
      const ImxDeviceDescription& units = SimulatedDevice::AllUnits());

  korvane::SimulatedIpu& ipu() { return device_.ipu(); }
  ImxDevice* device() const { return device_.get(); }
  // With the device only.
  const ImxCompileGraphInfo& info() const { return info_; }

  // Several processors may share the work.
  static GraphPtr Create(const Images& images, int num_processors = 1);
  // Null after a failure.
  CompiledGraphPtr Compile(const GraphPtr& graph,
                           const std::vector<ImxOption>& options = {}) const;
  CompiledGraphPtr Compile(const Images& images,
                           const std::vector<ImxOption>& options = {}) const;
  // The output, or nothing after a failure.
  std::vector<uint16_t> Run(
      ImxCompiledGraph* graph, const Images& images,
      const std::vector<ImxParameterSetting>& late_parameters = {}) const;

 private:
  SimulatedDevice device_;
  ImxCompileGraphInfo info_;
};

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_SUMMING_GRAPH_H_
