#ifndef KORVANE_HOST_SW_API_COMPILED_GRAPH_H_
#define KORVANE_HOST_SW_API_COMPILED_GRAPH_H_

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "korvane/compiler/mapping/compiled_application.h"
#include "korvane/compiler/pipeline_ir/proto/pipeline_ir.pb.h"
#include "korvane/host_sw/api/imx.h"
#include "korvane/host_sw/api/imx_debug.h"
#include "korvane/host_sw/api/node.h"
#include "korvane/host_sw/api/pipeline_layout.h"
#include "korvane/host_sw/api/ram_image.h"
#include "korvane/host_sw/api/stripe_configuration.h"
#include "korvane/interfaces/hardware/dma_channel_config.h"
#include "korvane/interfaces/hardware/hal_types.h"

// A graph that only needs a device and images to run: programs, the data that
// they begin with, and how each stripe of an image passes through the image
// processor.
//
// One thread makes it. From then on, jobs only read it; they have copies of
// what changes with them.
class ImxCompiledGraph {
 public:
  using Stripes = std::vector<korvane::StripeConfig>;  // From left to right.
  using LateScales = std::map<std::string, int16_t>;   // By parameter.

  // For a DMA channel, or else for the host, which uploads it word by word.
  struct Program {
    std::string name;
    std::shared_ptr<imx_internal::RamImage> ram;
    std::string words;
  };

  // A camera link's stream in place of an image in memory.
  struct MipiStream {
    int32_t id;
    imx_hal::MipiStreamConfig config;
    bool to_memory = false;  // Past all line buffers, to another node's image.
  };

  // An image of the host, and what moves it.
  struct TransferNode {
    const ImxNode* node;
    std::string name;
    bool is_gather = false;
    common::hardware::DmaChannelTerminal source =
        common::hardware::DMA_CHANNEL_TERMINAL_DRAM;
    common::hardware::DmaChannelTerminal destination =
        common::hardware::DMA_CHANNEL_TERMINAL_LBP;
    // As for the first stripe.
    std::vector<korvane::DmaChannelInfo> channels = {};
    std::optional<MipiStream> mipi = std::nullopt;
  };

  explicit ImxCompiledGraph(std::string name) : name(std::move(name)) {}
  ImxCompiledGraph(const ImxCompiledGraph&) = delete;
  ImxCompiledGraph& operator=(const ImxCompiledGraph&) = delete;

  // Null if there is none.
  TransferNode* FindTransferNode(std::string_view node_name);

  const std::string name;
  // Graphs of this library are made once and lent to one user after the other.
  // Without a device, such a graph is free.
  bool is_embedded = false;
  ImxDevice* device = nullptr;

  std::map<int32_t, Program> programs;  // By stencil processor.
  std::unique_ptr<korvane::mapping::CompiledApplication> application;
  // What programs print, by stencil processor and number.
  std::map<std::pair<int32_t, int32_t>, imx_internal::DebugStatement>
      debug_statements;

  // The caller's images.
  std::vector<TransferNode> transfer_nodes;
  std::map<std::string, const ImxNode*> internal_nodes;  // By name.

  std::shared_ptr<const Stripes> stripes;

  // From what stripes are made for images of other sizes, and the sizes that
  // they have now. Without the programs.
  pipeline_ir::PipelineIr pipeline;
  pipeline_ir::PipelineShape image_shape;

  // The same for a graph that this library has compiled, which has no such
  // pipeline. Null if its images cannot change.
  std::shared_ptr<const imx_internal::PipelineLayout> layout;
  bool needs_stripes = false;  // For the images that it has now.
  // For which the stripes were made. Without them, for the largest.
  LateScales late_scales;
  // What the programs were compiled for.
  std::map<std::string, int64_t> early_parameters;
  // Images that the compiler has added to the host's.
  std::vector<std::unique_ptr<ImxNode>> own_nodes;

  int32_t num_replay_configurations = 0;  // That developers have got.
};

#endif  // KORVANE_HOST_SW_API_COMPILED_GRAPH_H_
