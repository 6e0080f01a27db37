/*
 * Hands out the channels of the DMA unit to the stages mapped onto it. AllocateChannels runs three
 * steps that fill channel_ids_: camera transfers come first, since a stage combined with one takes
 * over its channel, then gather pairs, then the remaining transfers from what the pairs have left.
 * GetChannelIds, VerifyAllocation and ToString read that map afterwards. Too few channels give an
 * error status, while stages that are wrongly paired or combined stop at a CHECK.
 */
#include "korvane/compiler/mapping/dma_node.h"

#include <algorithm>
#include <utility>

#include "base/check.h"
#include "base/text_stream.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/compiler/representation/pipeline_util.h"
#include "util/task/status_builder.h"

namespace korvane::mapping {
namespace {

using common::hardware::MipiDescription;
using common::hardware::MipiInterfaceDescription;

// The search for even-odd pairs compares neighbours in the list, so it depends on ascending order.
std::vector<int32_t> Sorted(std::vector<int32_t> ids) {
  std::sort(ids.begin(), ids.end());
  return ids;
}

// Without streams if there is no such interface.
MipiInterfaceDescription InterfaceOf(const PipelineStage& stage,
                                     const MipiDescription& mipi) {
  const std::vector<MipiInterfaceDescription>& interfaces =
      stage.IsInputDmaStage() ? mipi.input_interfaces : mipi.output_interfaces;
  // A negative number becomes a huge index here, so the one comparison below catches it too.
  const auto index = static_cast<size_t>(stage.mipi_interface());
  return index < interfaces.size() ? interfaces[index]
                                   : MipiInterfaceDescription();
}

// Whether the stage is combined with the only one that it shares a buffer with.
bool IsDirectTransferWith(const PipelineStage& stage,
                          const std::vector<PipelineStage*>& neighbours) {
  // The sizes are compared first because front() must not be called on an empty vector.
  return stage.combined_stages().size() == 1 && neighbours.size() == 1 &&
         stage.combined_stages().front() == neighbours.front();
}

// The two transfers that share a queue: places go out, and pixels come in.
struct GatherPair {
  const PipelineStage* coordinates = nullptr;
  const PipelineStage* data = nullptr;
};

// Groups the gather stages by their queue. The map is ordered by fifo_id, so pairs later get their
// channels in that order, whatever the order of the stages.
std::map<int32_t, GatherPair> FindGatherPairs(
    const std::vector<PipelineStage*>& stages) {
  std::map<int32_t, GatherPair> pairs;
  for (const PipelineStage* stage : stages) {
    const DmaOperation& operation = *stage->dma_operation();
    if (!operation.gather_mode) continue;
    const GatherChannelInfo& info = operation.gather_channel_info;
    GatherPair& pair = pairs[info.fifo_id];
    // A reference to the pointer inside the pair, so that the assignment below fills the pair
    // itself.
    const PipelineStage*& member = info.type == GatherChannelInfo::kGatherData
                                       ? pair.data
                                       : pair.coordinates;
    CHECK(member == nullptr)
        << "gather_fifo can have only one unique "
        << (info.type == GatherChannelInfo::kGatherData ? "data" : "coordinate")
        << " channel! " << *stage;
    member = stage;
  }
  // The loop above rules out two stages of a kind; this one rules out a queue with one end.
  for (const auto& [fifo, pair] : pairs) {
    CHECK(pair.coordinates != nullptr && pair.data != nullptr)
        << "Gather Stages must be paired (coordinate stage, image data stage)! "
        << fifo;
  }
  return pairs;
}

// Channels and streams of an interface run in parallel. With first channel 4, first stream 8 and
// two streams, channel 5 carries stream 9, and channel 6 fails the check.
int32_t StreamForChannel(const MipiInterfaceDescription& interface,
                         int32_t channel_id, const char* direction) {
  const int32_t index = channel_id - interface.first_dma_channel_id;
  CHECK(index >= 0 && index < interface.num_streams)
      << "dma_channel_id: " << channel_id << " was not within range of mipi "
      << direction << " streams";
  return interface.first_stream_id + index;
}

}  // namespace

bool IsDirectInputTransfer(const PipelineStage& input) {
  CHECK(input.IsInputDmaStage()) << input;
  const std::vector<PipelineStage*> consumers = input.ConsumerStages();
  // The first condition guarantees exactly one consumer, which makes the calls of front() after it
  // valid.
  return IsDirectTransferWith(input, consumers) &&
         consumers.front()->IsOutputDmaStage() &&
         !consumers.front()->IsMipiDmaStage();
}

bool IsDirectMipiOutputTransfer(const PipelineStage& output) {
  CHECK(output.IsOutputDmaStage()) << output;
  const std::vector<PipelineStage*> producers = output.ProducerStages();
  return IsDirectTransferWith(output, producers) &&
         producers.front()->IsInputDmaStage() &&
         producers.front()->IsMipiDmaStage();
}

int32_t MipiInputStreamForChannel(const MipiInterfaceDescription& interface,
                                  int32_t channel_id) {
  return StreamForChannel(interface, channel_id, "input");
}

int32_t MipiOutputStreamForChannel(const MipiInterfaceDescription& interface,
                                   int32_t channel_id) {
  return StreamForChannel(interface, channel_id, "output");
}

DmaNode::DmaNode(const common::hardware::DmaDescription& dma,
                 const MipiDescription& mipi,
                 std::vector<int32_t> general_channels,
                 std::vector<int32_t> mipi_channels)
    : TargetNode(common::hardware::DMA_NODE, /*id=*/0, /*hardware_number=*/0),
      dma_(dma),
      mipi_(mipi),
      general_channels_(Sorted(std::move(general_channels))),
      mipi_channels_(Sorted(std::move(mipi_channels))) {}

util::Status DmaNode::AllocateChannels() {
  // Starts afresh, so that it can be called again: an old entry of a combined consumer would trip
  // the CHECK in AssignMipiChannels. After an error the map may be partly filled.
  channel_ids_.clear();
  RETURN_IF_ERROR(AssignMipiChannels());
  ASSIGN_OR_RETURN(const std::vector<int32_t> free_channels,
                   AssignGatherChannels());
  return AssignGeneralChannels(free_channels);
}

// Unless a channel can serve several line buffers, each buffer on the busier side needs its own:
// three outputs take three channels. A stage without buffers then gets 0, which the callers
// refuse.
int32_t DmaNode::NumberOfChannelsUsed(const PipelineStage& stage) const {
  if (dma_.supports_multiple_linebuffers) return 1;
  return static_cast<int32_t>(
      std::max(stage.input_buffers().size(), stage.output_buffers().size()));
}

// Takes the lowest channel of the stage's interface that the device owns and no earlier stage has.
// If an interface covers channels 4 to 6 and the device owns 5 and 6, the first stage gets 5, the
// second 6, and a third fails.
util::Status DmaNode::AssignMipiChannels() {
  std::vector<int32_t> used;
  for (const PipelineStage* stage : mapped_stages()) {
    if (!stage->IsMipiDmaStage()) continue;
    CHECK_EQ(NumberOfChannelsUsed(*stage), 1) << *stage;
    const MipiInterfaceDescription interface = InterfaceOf(*stage, mipi_);
    const int32_t first = interface.first_dma_channel_id;
    const int32_t end = first + interface.num_streams;
    int32_t channel = first;
    while (channel < end &&
           (!Contains(mipi_channels_, channel) || Contains(used, channel))) {
      ++channel;
    }
    // Also reached at once for an interface without streams, such as the one InterfaceOf returns
    // for an unknown number.
    if (channel == end) {
      return util::MakeInvalidArgumentStatus()
             << "No channel left on its interface: " << *stage;
    }
    used.push_back(channel);
    channel_ids_[stage] = {channel};

    // A camera input that is combined with a memory output shares its channel with it.
    // AssignGeneralChannels relies on this entry and takes no general channel for that output.
    if (!stage->IsInputDmaStage() || stage->combined_stages().empty()) continue;
    const PipelineStage* const consumer = stage->ConsumerStages().front();
    CHECK(!consumer->IsMipiDmaStage()) << "Cannot do direct transfer from mipi "
                                          "input to mipi output; input stage: "
                                       << *stage;
    CHECK(channel_ids_.emplace(consumer, channel_ids_[stage]).second)
        << *consumer;
  }
  return util::OkStatus();
}

util::StatusOr<std::vector<int32_t>> DmaNode::AssignGatherChannels() {
  // Works on a copy, so general_channels_ stays complete for the next allocation.
  std::vector<int32_t> free_channels = general_channels_;
  for (const auto& [fifo, pair] : FindGatherPairs(mapped_stages())) {
    CHECK(NumberOfChannelsUsed(*pair.coordinates) == 1 &&
          NumberOfChannelsUsed(*pair.data) == 1)
        << "only one channel is allowed in gather mode!";
    // Of the channels 1, 2, 3 and 5 this finds 2 and 3, and 1 and 5 are left. The pair 1 and 2
    // won't do, as it starts with an odd one.
    const auto even = std::adjacent_find(
        free_channels.begin(), free_channels.end(),
        [](int32_t a, int32_t b) { return a % 2 == 0 && b == a + 1; });
    if (even == free_channels.end()) {
      return util::MakeInvalidArgumentStatus()
             << "Not enough DMA channel pairs (even-odd) for all DMA gather "
                "stages!";
    }
    // Coordinates get the even channel and data the odd one. Both must be read before erase(),
    // which invalidates the iterator.
    channel_ids_[pair.coordinates] = {*even};
    channel_ids_[pair.data] = {*even + 1};
    free_channels.erase(even, even + 2);
  }
  return free_channels;
}

util::Status DmaNode::AssignGeneralChannels(
    const std::vector<int32_t>& free_channels) {
  auto next = free_channels.begin();
  for (const PipelineStage* stage : mapped_stages()) {
    // Camera and gather transfers have their channels by now, and stages that skip configuration
    // get none.
    if (stage->IsMipiDmaStage() || stage->dma_operation()->gather_mode ||
        stage->IsSkipConfigureDmaStage()) {
      continue;
    }
    if (stage->IsOutputDmaStage() && IsDirectMipiOutputTransfer(*stage)) {
      CHECK_EQ(GetChannelIds(*stage).size(), 1u) << *stage;
      continue;
    }
    const int32_t num_channels = NumberOfChannelsUsed(*stage);
    CHECK_GT(num_channels, 0) << *stage;
    // Compares with what is left behind next, not with the whole list.
    if (num_channels > free_channels.end() - next) {
      return util::MakeInvalidArgumentStatus()
             << "DmaNode is out of allocated general channels. Stage " << *stage
             << " requires " << num_channels
             << " channels. Total allocated channels size: "
             << free_channels.size();
    }
    // Neighbours in the list need not have neighbouring numbers: if 1 and 5 are left, a stage that
    // needs two gets both.
    channel_ids_[stage].assign(next, next + num_channels);
    next += num_channels;
  }
  return util::OkStatus();
}

// The reference is valid until the channels are allocated anew or the mapping is cleared.
const std::vector<int32_t>& DmaNode::GetChannelIds(
    const PipelineStage& stage) const {
  const auto found = channel_ids_.find(&stage);
  CHECK(found != channel_ids_.end()) << stage;
  return found->second;
}

util::Status DmaNode::VerifyAllocation() const {
  for (const auto& [stage, channels] : channel_ids_) {
    // A stage's channels are in ascending order, so the last one stands for the others at the
    // upper limit. Stages without an entry are not looked at.
    const int32_t last = channels.back();
    if (last >= 0 && last < dma_.num_channels) continue;
    return util::MakeInvalidArgumentStatus()
           << "No DMA channel " << last << " for " << *stage;
  }
  return util::OkStatus();
}

void DmaNode::ClearMapping() {
  TargetNode::ClearMapping();
  // The keys are pointers to stages, so they must go along with the mapping.
  channel_ids_.clear();
}

std::string DmaNode::ToString() const {
  base::TextStream text;
  text << TargetNode::ToString() << "  Channel ID Map: ( "
       << channel_ids_.size() << " entries)\n";
  // Follows the mapped stages rather than the map, whose order depends on the addresses of the
  // stages.
  for (const PipelineStage* stage : mapped_stages()) {
    const auto found = channel_ids_.find(stage);
    if (found == channel_ids_.end()) continue;
    // Prints the first and last channel; those between them need not all belong to the stage.
    text << "  channel (" << found->second.front() << ":"
         << found->second.back() << "): " << *this << "("
         << stage->program_or_operation_name() << ") \n";
  }
  return text.str();
}

std::string DmaNode::AllocationToString() const {
  return "Dma node " + std::to_string(id()) + ":\n\n";
}

}  // namespace korvane::mapping
