/*
 * Builds, compiles and runs small graphs on a simulated device, and computes on the host what a
 * sum over three rows must yield. Pixels go from a vector into a locked device buffer, are sent to
 * the device, pass through a job and come back the same way. The nodes of an Images object tie a
 * graph to its buffers, so the object that Create gets should also be the one that Run gets.
 * Failures while an image is set up or locked end the process; those of compiling and running come
 * back as null, false or an empty vector.
 */
#include "korvane/host_sw/api/summing_graph.h"

#include <cstring>
#include <string>

#include "absl/algorithm/container.h"
#include "absl/strings/str_cat.h"
#include "absl/strings/str_replace.h"
#include "base/check.h"
#include "korvane/compiler/mapping/test_stages.h"
#include "korvane/compiler/pipeline_ir/proto/pipeline_ir.pb.h"
#include "korvane/host_sw/api/compiled_graph.h"
#include "korvane/host_sw/api/parameter_type.h"
#include "korvane/simulator/simulated_program.h"

namespace imx_internal {

// Names and nodes are parallel: names[i] belongs to nodes[i]. The count is taken from the nodes,
// so there must be at least as many names.
GraphPtr CreateGraph(const std::vector<std::string>& programs,
                     const std::vector<const char*>& names,
                     const std::vector<ImxNode*>& nodes) {
  pipeline_ir::PipelineIr ir;
  auto& stages = *ir.mutable_pipeline_graph()->mutable_stage_map();
  for (const std::string& program : programs) {
    // Taken before the next line adds the entry, so the programs get the ids 0, 1, 2 in their
    // order.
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

// The product starts as a size_t, so large images do not overflow 32 bits on the way. An image of
// 64 x 48 pixels with 16 bits takes 2 * 64 * 48 = 6144 bytes.
HostImage::HostImage(ImxTransferNodeType type, int32_t width, int32_t height,
                     const Options& options)
    : size_(size_t{1} * NumericTypeSizeInBytes(options.type) * width * height *
            options.num_components) {
  ImxCreateTransferNodeInfo info;
  // Must come first: the defaults would overwrite what is set below, and the fields that are not
  // set here rely on them.
  ImxDefaultCreateTransferNodeInfo(&info);
  info.type = type;
  info.parameter_type.element_type = options.type;
  info.storage.element_type = options.type;
  info.parameter_type.shape.dimensions = 2;
  ImxDimension* const dimensions = info.parameter_type.shape.dimension;
  // Pixels keep the coordinates of the whole image: an output that starts at x = 16 covers the
  // columns from 16 on, not from 0.
  dimensions[0].min = options.x;
  dimensions[0].extent = width;
  dimensions[1].min = options.y;
  dimensions[1].extent = height;
  // An image with one component stays two-dimensional and keeps the default layout.
  if (options.num_components > 1) {
    info.parameter_type.shape.dimensions = 3;
    dimensions[2].extent = options.num_components;
    info.storage.layout = IMX_LAYOUT_PLANAR;
  }
  info.stripe_tag = options.stripe_width;
  info.border = {
      options.repeats_edge ? IMX_BORDER_REPEAT_EDGE : IMX_BORDER_CONSTANT,
      options.border};
  // A constructor cannot return an error, so a failure ends the process here. The other methods
  // can therefore rely on both pointers.
  CHECK_EQ(ImxCreateTransferNode(&info, &node_), IMX_SUCCESS);
  CHECK_EQ(ImxCreateDeviceBuffer(size_, 0, &buffer_), IMX_SUCCESS);
}

HostImage::~HostImage() {
  ImxDeleteDeviceBuffer(buffer_);
  ImxDeleteNode(node_);
}

// The binding only borrows the node and the buffer, so this image has to outlive each run that
// uses it.
ImxTransferNodeBinding HostImage::binding() const {
  ImxTransferNodeBinding binding;
  binding.node = node_;
  binding.buffer_config.device_buffer = buffer_;
  return binding;
}

// The size must match exactly. Fewer pixels would make the copy read past the end of the vector,
// as it always moves the whole buffer.
void HostImage::CopyFrom(const void* pixels, size_t size) {
  CHECK_EQ(size, size_);
  std::memcpy(Lock(), pixels, size_);
  ImxUnlockDeviceBuffer(buffer_);
}

void HostImage::CopyTo(void* pixels) const {
  std::memcpy(pixels, Lock(), size_);
  ImxUnlockDeviceBuffer(buffer_);
}

// Whoever calls this has to unlock the buffer after the copy, as CopyFrom and CopyTo do.
void* HostImage::Lock() const {
  void* address;
  CHECK_EQ(ImxLockDeviceBuffer(buffer_, &address), IMX_SUCCESS);
  return address;
}

// Sends all images, outputs included, runs one job and then fetches all of them. Each phase starts
// only if the one before it succeeded.
bool RunGraph(ImxCompiledGraph* graph,
              const std::vector<ImxTransferNodeBinding>& images,
              const std::vector<ImxParameterSetting>& late_parameters) {
  // These are 100 seconds.
  constexpr int64_t kPatienceNs = 100'000'000'000;  // This machine may be busy.
  // Other chips have memory of their own.
  const ImxCopyDeviceBufferInfo copy;
  const auto send = [&](const ImxTransferNodeBinding& image) {
    return ImxCopyDeviceBufferFromHostVaddrDeferred(
               graph->device, &copy, nullptr,
               image.buffer_config.device_buffer) == IMX_SUCCESS;
  };
  const auto fetch = [&](const ImxTransferNodeBinding& image) {
    return ImxCopyDeviceBufferToHostVaddr(graph->device, &copy,
                                          image.buffer_config.device_buffer,
                                          nullptr) == IMX_SUCCESS;
  };
  ImxJob* job;
  // If an image cannot be sent, no job is created, so this early return has none to delete.
  if (!absl::c_all_of(images, send) ||
      ImxCreateJob(graph, &job) != IMX_SUCCESS) {
    return false;
  }
  // The job needs its buffers and late parameters before it can run. The chain stops at the first
  // call that fails.
  const bool has_run =
      ImxSetJobBuffers(job, images.data(),
                       static_cast<int32_t>(images.size())) == IMX_SUCCESS &&
      ImxSetLateParameters(job, late_parameters.data(),
                           static_cast<int32_t>(late_parameters.size())) ==
          IMX_SUCCESS &&
      ImxUpdateImageDimensionsIfNecessary(job) == IMX_SUCCESS &&
      ImxExecuteJobWithTimeout(job, kPatienceNs) == IMX_SUCCESS;
  // Comes before the result is looked at, so the job is also deleted after a failure.
  ImxDeleteJob(job);
  return has_run && absl::c_all_of(images, fetch);
}

SummingGraph::Images::Images(int32_t width, int32_t height,
                             int32_t stripe_width, int32_t border)
    : Images(width, height, {0, 0, width, height}, stripe_width, border) {}

// Both images share the stripe width, but only the input has the border, as programs read around
// it and not around the output. The nodes are declared last in the class because members are
// initialized in that order and these read the two images.
SummingGraph::Images::Images(int32_t width, int32_t height,
                             const Rectangle& part, int32_t stripe_width,
                             int32_t border)
    : width_(width),
      height_(height),
      border_(border),
      part_(part),
      input_(std::make_unique<HostImage>(
          IMX_DMA_INPUT_NODE, width, height,
          HostImage::Options{0, 0, stripe_width, border})),
      output_(std::make_unique<HostImage>(
          IMX_DMA_OUTPUT_NODE, part.width, part.height,
          HostImage::Options{part.x, part.y, stripe_width, 0})),
      nodes_{input_->node(), output_->node()} {}

// In the order of nodes(): Create pairs the two by index.
const char* const* SummingGraph::Images::names() {
  static constexpr const char* kNames[] = {"__in", "__out"};
  return kNames;
}

// The values run from 0 to 1008, so three of them add up to 3024 at most and fit in 16 bits. As
// 1009 is a prime, they repeat only after 1009 pixels; pixel 145 has 1015 % 1009 = 6. Rows thus
// differ from their neighbors unless the width is a multiple of 1009.
std::vector<uint16_t> SummingGraph::Images::Input() const {
  std::vector<uint16_t> pixels;
  for (int32_t i = 0; i < width_ * height_; ++i) {
    pixels.push_back(static_cast<uint16_t>(7 * i % 1009));
  }
  return pixels;
}

// Only rows are checked against the image, so the columns of the part must lie inside it. For 64
// columns and a border of 5, the first pixel is 5 + 0 + 7 * 64 = 453.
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

SummingGraph::SummingGraph(korvane::Chip chip, SimulatedDevice::Place place,
                           const ImxDeviceDescription& units)
    : device_(chip, place, units) {
  ipu().SetProgramRunner(korvane::MakeProgramRunner({}));
  info_.device = device();
}

// The stage reads the rows from -1 to 1 around each pixel, the same three that ExpectedOutput adds
// up. For several processors, a property goes right behind the header line of the program; with
// one, the text stays as it is.
GraphPtr SummingGraph::Create(const Images& images, int num_processors) {
  std::string program =
      korvane::mapping::SumStage("sum", {{"__in", -1, 1}}, "__out");
  if (num_processors > 1) {
    program = absl::StrReplaceAll(
        program,
        {{"!visa\n",
          absl::StrCat("!visa\n.property __translator_option_clone_pipeline=",
                       num_processors, "\n")}});
  }
  return CreateGraph({program}, {images.names()[0], images.names()[1]},
                     {images.nodes()[0], images.nodes()[1]});
}

// The graph is a temporary that is deleted once this statement ends, so the compiled graph is used
// without it.
CompiledGraphPtr SummingGraph::Compile(
    const Images& images, const std::vector<ImxOption>& options) const {
  return Compile(Create(images), options);
}

// Works on a copy of the info, so the options of one call do not leak into the next and info()
// never points to a vector that is gone. A null graph gives a null result, which lets a failed
// Create pass through.
CompiledGraphPtr SummingGraph::Compile(
    const GraphPtr& graph, const std::vector<ImxOption>& options) const {
  ImxCompiledGraph* compiled_graph = nullptr;
  ImxCompileGraphInfo info = info_;
  info.options = options.data();
  info.num_options = static_cast<int32_t>(options.size());
  if (graph != nullptr) ImxCompileGraph(graph.get(), &info, &compiled_graph);
  return CompiledGraphPtr(compiled_graph);
}

// An empty result after a failure differs from any expected output that has pixels, so a plain
// comparison in a test catches it.
std::vector<uint16_t> SummingGraph::Run(
    ImxCompiledGraph* graph, const Images& images,
    const std::vector<ImxParameterSetting>& late_parameters) const {
  images.input_->Write(images.Input());
  const bool has_run =
      RunGraph(graph, {images.input_->binding(), images.output_->binding()},
               late_parameters);
  return has_run ? images.output_->Read() : std::vector<uint16_t>();
}

}  // namespace imx_internal
