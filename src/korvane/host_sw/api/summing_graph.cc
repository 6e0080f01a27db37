#include "korvane/host_sw/api/summing_graph.h"

#include <cstring>
#include <string>

#include "base/check.h"
#include "korvane/compiler/mapping/test_stages.h"
#include "korvane/compiler/pipeline_ir/proto/pipeline_ir.pb.h"
#include "korvane/simulator/simulated_program.h"

namespace imx_internal {
namespace {

ImxNode* MakeNode(ImxTransferNodeType type,
                  const SummingGraph::Rectangle& image, int32_t stripe_width,
                  int32_t border) {
  ImxCreateTransferNodeInfo info;
  ImxDefaultCreateTransferNodeInfo(&info);
  info.type = type;
  info.parameter_type.shape.dimensions = 2;
  ImxDimension* const dimensions = info.parameter_type.shape.dimension;
  dimensions[0].min = image.x;
  dimensions[0].extent = image.width;
  dimensions[1].min = image.y;
  dimensions[1].extent = image.height;
  info.stripe_tag = stripe_width;
  info.border = {IMX_BORDER_CONSTANT, border};
  ImxNode* node;
  CHECK_EQ(ImxCreateTransferNode(&info, &node), IMX_SUCCESS);
  return node;
}

ImxDeviceDescription DescribeAllUnits() {
  ImxDeviceDescription units;
  units.core_resource_description_mode = IMX_ALL_RESOURCES_DESCRIPTION;
  return units;
}

// Memory that both sides see.
class Pixels {
 public:
  explicit Pixels(size_t size) : size_(size * sizeof(uint16_t)) {
    CHECK_EQ(ImxCreateDeviceBuffer(size_, 0, &buffer_), IMX_SUCCESS);
  }
  ~Pixels() { ImxDeleteDeviceBuffer(buffer_); }

  ImxDeviceBuffer* buffer() const { return buffer_; }
  void Write(const std::vector<uint16_t>& pixels) {
    std::memcpy(Lock(), pixels.data(), size_);
    ImxUnlockDeviceBuffer(buffer_);
  }
  std::vector<uint16_t> Read() {
    std::vector<uint16_t> pixels(size_ / sizeof(uint16_t));
    std::memcpy(pixels.data(), Lock(), size_);
    ImxUnlockDeviceBuffer(buffer_);
    return pixels;
  }

 private:
  void* Lock() {
    void* address;
    CHECK_EQ(ImxLockDeviceBuffer(buffer_, &address), IMX_SUCCESS);
    return address;
  }

  const size_t size_;  // In bytes.
  ImxDeviceBuffer* buffer_;
};

}  // namespace

GraphPtr CreateGraph(const std::vector<std::string>& programs,
                     const std::vector<const char*>& names,
                     const std::vector<ImxNode*>& nodes) {
  pipeline_ir::PipelineIr ir;
  auto& stages = *ir.mutable_pipeline_graph()->mutable_stage_map();
  for (const std::string& program : programs) {
    const auto id = static_cast<int32_t>(stages.size());
    stages[id].mutable_program()->set_visa_text(program);
  }
  const std::string pipeline = ir.SerializeAsString();
  ImxGraph* graph = nullptr;
  ImxCreateGraphFromPipelineIr("test", pipeline.data(), pipeline.size(),
                               nodes.data(), names.data(),
                               static_cast<int32_t>(nodes.size()), &graph);
  return GraphPtr(graph);
}

SummingGraph::Images::Images(int32_t width, int32_t height,
                             int32_t stripe_width, int32_t border)
    : Images(width, height, {0, 0, width, height}, stripe_width, border) {}

SummingGraph::Images::Images(int32_t width, int32_t height,
                             const Rectangle& part, int32_t stripe_width,
                             int32_t border)
    : width_(width),
      height_(height),
      border_(border),
      part_(part),
      nodes_{MakeNode(IMX_DMA_INPUT_NODE, {0, 0, width, height}, stripe_width,
                      border),
             MakeNode(IMX_DMA_OUTPUT_NODE, part, stripe_width, 0)} {}

SummingGraph::Images::~Images() {
  for (ImxNode* node : nodes_) ImxDeleteNode(node);
}

const char* const* SummingGraph::Images::names() {
  static constexpr const char* kNames[] = {"__in", "__out"};
  return kNames;
}

std::vector<uint16_t> SummingGraph::Images::Input() const {
  std::vector<uint16_t> pixels;
  for (int32_t i = 0; i < width_ * height_; ++i) {
    pixels.push_back(static_cast<uint16_t>(7 * i % 1009));
  }
  return pixels;
}

std::vector<uint16_t> SummingGraph::Images::ExpectedOutput() const {
  const std::vector<uint16_t> input = Input();
  std::vector<uint16_t> output;
  for (int32_t y = part_.y; y < part_.y + part_.height; ++y) {
    for (int32_t x = part_.x; x < part_.x + part_.width; ++x) {
      uint16_t sum = 0;
      for (int32_t row = y - 1; row <= y + 1; ++row) {
        const bool is_outside = row < 0 || row >= height_;
        sum += is_outside ? border_ : input[row * width_ + x];
      }
      output.push_back(sum);
    }
  }
  return output;
}

SummingGraph::SummingGraph(int32_t hardware_id)
    : SummingGraph(hardware_id, DescribeAllUnits()) {}

SummingGraph::SummingGraph(int32_t hardware_id,
                           const ImxDeviceDescription& units)
    : ipu_(hardware_id), driver_(&ipu_, "/dev/korvane") {
  ipu_.SetProgramRunner(korvane::MakeProgramRunner({}));
  CHECK_EQ(ImxGetDeviceWithOptions(&units, 0, nullptr, &device_), IMX_SUCCESS);
  info_.device = device_;
}

SummingGraph::~SummingGraph() {
  CHECK_EQ(ImxReleaseDevice(device_), IMX_SUCCESS);
}

GraphPtr SummingGraph::Create(const Images& images) {
  return CreateGraph(
      {korvane::mapping::SumStage("sum", {{"__in", -1, 1}}, "__out")},
      {images.names()[0], images.names()[1]},
      {images.nodes()[0], images.nodes()[1]});
}

CompiledGraphPtr SummingGraph::Compile(
    const Images& images, const std::vector<ImxOption>& options) const {
  const GraphPtr graph = Create(images);
  ImxCompiledGraph* compiled_graph = nullptr;
  ImxCompileGraphInfo info = info_;
  info.options = options.data();
  info.num_options = static_cast<int32_t>(options.size());
  if (graph != nullptr) ImxCompileGraph(graph.get(), &info, &compiled_graph);
  return CompiledGraphPtr(compiled_graph);
}

std::vector<uint16_t> SummingGraph::Run(
    ImxCompiledGraph* graph, const Images& images,
    const std::vector<ImxParameterSetting>& late_parameters) const {
  const std::vector<uint16_t> input = images.Input();
  const Rectangle& part = images.part_;
  Pixels buffers[] = {Pixels(input.size()),
                      Pixels(size_t{1} * part.width * part.height)};
  buffers[0].Write(input);
  ImxTransferNodeBinding bindings[2];
  for (int i = 0; i < 2; ++i) {
    bindings[i].node = images.nodes()[i];
    bindings[i].buffer_config.device_buffer = buffers[i].buffer();
  }
  ImxJob* job;
  if (ImxCreateJob(graph, &job) != IMX_SUCCESS) return {};
  const bool has_run =
      ImxSetJobBuffers(job, bindings, 2) == IMX_SUCCESS &&
      ImxUpdateImageDimensionsIfNecessary(job) == IMX_SUCCESS &&
      ImxSetLateParameters(job, late_parameters.data(),
                           static_cast<int32_t>(late_parameters.size())) ==
          IMX_SUCCESS &&
      ImxExecuteJob(job) == IMX_SUCCESS;
  ImxDeleteJob(job);
  return has_run ? buffers[1].Read() : std::vector<uint16_t>();
}

}  // namespace imx_internal
