/*
 * Runs a graph whose program is a C++ function, so tests can follow images and parameters from the
 * API to the simulated processor and back. The constructor compiles the graph and creates the
 * buffers, MakeJob() binds them to a job, and FillInput() and TakeDifference() go before and after
 * its execution. Add() and MakePipeline() share a layout: the indices that one puts into the
 * symbol table are those that the other reads.
 */
#include "korvane/host_sw/api/adding_graph.h"

#include <cstring>
#include <string>
#include <utility>

#include "base/check.h"
#include "korvane/base/ipu_memory.h"
#include "korvane/compiler/pipeline_ir/test_pipelines.h"
#include "korvane/simulator/simulated_program.h"

namespace imx_internal {
namespace {

using korvane::HostKernelCall;
using korvane::SimulatedLineBuffer;

// Where the stripe begins and ends must have arrived as well as the amount.
void Add(const HostKernelCall& call) {
  const std::vector<uint8_t>& data =
      call.processor->memories[common::hardware::STP_SCALAR_DATA_MEMORY];
  int16_t parameters[7];
  // The seven numbers begin at byte 64. Indices 1, 2 and 6 must be those that MakePipeline() gives
  // the symbols.
  std::memcpy(parameters, &data[64], sizeof(parameters));
  const int16_t start = parameters[1], end = parameters[2],
                amount = parameters[6];
  SimulatedLineBuffer& from = *call.inputs[0];
  SimulatedLineBuffer& to = *call.outputs[0];
  for (int32_t y = 0; y < to.image.height(); ++y) {
    for (int32_t x = 0; x < to.image.width(); ++x) {
      // Columns count from where the image begins in its buffer, as the two buffers may have
      // different offsets.
      const int32_t column = x - to.config.image_offset.x;
      const int32_t from_x = column + from.config.image_offset.x;
      const int32_t from_y =
          y - to.config.image_offset.y + from.config.image_offset.y;
      // Pixels outside the stripe stay as they are, so wrong borders show up in the difference.
      if (column >= start && column < end &&
          from.image.Contains(from_x, from_y, 0)) {
        to.image.At(x, y, 0) = from.image.At(from_x, from_y, 0) + amount;
      }
    }
  }
}

// Takes a ready pipeline and replaces the program of stage 4. The name "add" in it is the one that
// MakeProgramRunner() maps to Add().
std::string MakePipeline() {
  pipeline_ir::PipelineIr ir = pipeline_ir::BlurringPipeline();
  (*ir.mutable_pipeline_graph()->mutable_stage_map())[4]
      .mutable_program()
      ->set_pisa_binary("//<HostKernel> add 0:0:0 -> 1:0\n");
  auto& symbols =
      *(*ir.mutable_pipeline_symbol_tables()->mutable_stage_symbol_tables())[4]
           .mutable_symbol_map();
  for (const auto& [name, index] :
       {std::pair("__halve.start.0", 1), std::pair("__halve.end.0", 2),
        std::pair("amount", 6)}) {
    symbols[name].set_buffer_id(2);
    symbols[name].set_index(index);
  }
  return ir.SerializeAsString();
}

ImxNode* MakeNode(ImxTransferNodeType type, int32_t height) {
  ImxCreateTransferNodeInfo info;
  ImxDefaultCreateTransferNodeInfo(&info);
  info.type = type;
  info.parameter_type.shape.dimensions = 2;
  info.parameter_type.shape.dimension[0].extent = AddingGraph::kWidth;
  info.parameter_type.shape.dimension[1].extent = height;
  ImxNode* node;
  CHECK_EQ(ImxCreateTransferNode(&info, &node), IMX_SUCCESS);
  return node;
}

uint16_t* GetPixels(ImxDeviceBuffer* buffer) {
  void* pixels;
  CHECK_EQ(ImxLockDeviceBuffer(buffer, &pixels), IMX_SUCCESS);
  CHECK_EQ(ImxUnlockDeviceBuffer(buffer), IMX_SUCCESS);
  return static_cast<uint16_t*>(pixels);
}

}  // namespace

AddingGraph::AddingGraph(Place place, int32_t height)
    : device_(place == Place::kOtherChip ? korvane::kMirlox : korvane::kTavik,
              place),
      num_pixels_(kWidth * height),
      nodes_{MakeNode(IMX_DMA_INPUT_NODE, height),
             MakeNode(IMX_DMA_OUTPUT_NODE, height)} {
  ipu().SetProgramRunner(MakeProgramRunner());
  const std::string pipeline = MakePipeline();
  // In the order of nodes_, since names and nodes pair up by position.
  const char* const names[] = {"__in", "__out"};
  ImxGraph* graph;
  CHECK_EQ(
      ImxStaticCreateGraphFromPipelineIr(
          "adding", pipeline.data(), pipeline.size(), nodes_, names, 2, &graph),
      IMX_SUCCESS);
  ImxCompileGraphInfo info;
  info.device = device();
  CHECK_EQ(ImxStaticCompileGraph(graph, &info, &graph_), IMX_SUCCESS);
  // From here on the compiled graph is enough; the nodes stay, since bindings refer to them.
  ImxDeleteGraph(graph);
  for (ImxDeviceBuffer*& buffer : buffers_) {
    // By default, 1280 by 32 pixels of two bytes make 81920 bytes.
    CHECK_EQ(ImxCreateDeviceBuffer(num_pixels_ * sizeof(uint16_t), 0, &buffer),
             IMX_SUCCESS);
  }
}

AddingGraph::~AddingGraph() {
  // The device is a member, so it outlives what is deleted here.
  for (ImxDeviceBuffer* buffer : buffers_) ImxDeleteDeviceBuffer(buffer);
  ImxDeleteCompiledGraph(graph_);
  for (ImxNode* node : nodes_) ImxDeleteNode(node);
}

korvane::SimulatedIpu::ProgramRunner AddingGraph::MakeProgramRunner() {
  return korvane::MakeProgramRunner({{"add", Add}});
}

ImxJob* AddingGraph::MakeJob() {
  ImxJob* job;
  CHECK_EQ(ImxCreateJob(graph_, &job), IMX_SUCCESS);
  CHECK_EQ(ImxSetJobBuffers(job, MakeBindings().data(), 2), IMX_SUCCESS);
  return job;
}

std::vector<ImxTransferNodeBinding> AddingGraph::MakeBindings() const {
  std::vector<ImxTransferNodeBinding> bindings(2);
  for (int i = 0; i < 2; ++i) {
    bindings[i].node = nodes_[i];
    bindings[i].buffer_config.device_buffer = buffers_[i];
  }
  return bindings;
}

ImxError AddingGraph::Set(const char* name, int16_t value, ImxJob* job) {
  ImxParameterSetting setting;
  setting.name = name;
  setting.type.element_type = IMX_INT16;
  setting.value = &value;
  return ImxSetLateParameters(job, &setting, 1);
}

void AddingGraph::FillInput() {
  uint16_t* const pixels = GetPixels(input());
  for (int32_t i = 0; i < num_pixels_; ++i) {
    // Wraps at 65536: pixel 9363 gets 5. As 7 is odd, no value repeats within 65536 pixels, so
    // with the default of 40960 a shifted image shows.
    pixels[i] = static_cast<uint16_t>(7 * i);
  }
  const ImxCopyDeviceBufferInfo copy_info;
  CHECK_EQ(ImxCopyDeviceBufferFromHostVaddrDeferred(device(), &copy_info,
                                                    nullptr, input()),
           IMX_SUCCESS);
}

std::vector<uint16_t> AddingGraph::TakeDifference() {
  const ImxCopyDeviceBufferInfo copy_info;
  CHECK_EQ(
      ImxCopyDeviceBufferToHostVaddr(device(), &copy_info, output(), nullptr),
      IMX_SUCCESS);
  const uint16_t* const from = GetPixels(input());
  uint16_t* const to = GetPixels(output());
  std::vector<uint16_t> difference;
  for (int32_t i = 0; i < num_pixels_; ++i) {
    // Wraps as well, so a sum that overflowed still gives the amount: 65535 plus 1 is stored as 0,
    // and 0 - 65535 becomes 1. An amount of -1 appears as 65535.
    difference.push_back(to[i] - from[i]);
    // Without this, the old sums could pass for the work of a later job that writes nothing.
    to[i] = 0;
  }
  return difference;
}

}  // namespace imx_internal
