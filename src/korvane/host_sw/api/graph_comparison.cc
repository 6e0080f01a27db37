/*
 * Compares two compiled graphs stripe by stripe and logs what differs. ImxCompareCompiledGraphs
 * first decides which things belong together: with a layout on both sides, a PairUp matches them
 * by the keys of the two mappings, otherwise the other PairUp matches them by equal place.
 * CompareStripes then looks up each pair in both stripes and compares symbols, channels and line
 * buffers, in this order. Matching by mapping needs equal pipelines, so AreSamePipelines must run
 * before it. The log is the only result, as the return value is the same whether or not
 * differences are found.
 */
#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <tuple>
#include <vector>

#include "base/log.h"
#include "korvane/host_sw/api/compiled_graph.h"
#include "korvane/host_sw/api/imx.h"
#include "korvane/host_sw/api/stripe_configuration.h"

// Tells developers in the log where two graphs of the same pipeline want
// different things of the image processor.

using common::hardware::LineBufferConfig;
using korvane::DmaChannelInfo;
using korvane::StripeConfig;
using korvane::mapping::PipelineMapping;

namespace {

// The same thing in both graphs, which may have it at different places.
template <typename Place>
struct Pair {
  int32_t id;  // For the log.
  // Place in the first graph, then in the second. Pairs are filled and unpacked by position, so
  // with int32_t as Place a changed order of the fields would still compile and mix up id and
  // places.
  Place one, two;
};

// Filled by one of the two PairUp functions and read by CompareStripes. What an id stands for
// depends on which one ran: with mappings it comes from the mapping's key, such as the stage of a
// processor, without them it is the number of the thing itself.
struct Pairs {
  std::vector<Pair<int32_t>> processors;
  std::vector<Pair<int32_t>> channels;
  std::vector<Pair<StripeConfig::LineBufferId>> line_buffers;
};

// Stages and buffers as they are named in the log, and what they are. False if
// the pipelines differ.
bool AreSamePipelines(const precompiled_graph_proto::PipelineGraph& one,
                      const precompiled_graph_proto::PipelineGraph& two) {
  // Checked apart from the rest only to log both counts. The comparison below would find unequal
  // lengths, too.
  if (one.stage_size() != two.stage_size()) {
    LOG(ERROR) << "Pipelines have different number of stages: "
               << one.stage_size() << " vs " << two.stage_size();
    return false;
  }
  // A shared name is not enough: a stage with a DMA buffer name differs from one without. The
  // alignment base is a protobuf message without operator==, hence the comparison of its
  // serialized bytes.
  const auto is_same_stage = [](const auto& a, const auto& b) {
    return a.stage_id() == b.stage_id() &&
           a.has_dma_buffer_name() == b.has_dma_buffer_name() &&
           a.program_or_dma_name() == b.program_or_dma_name() &&
           a.alignment_base().SerializeAsString() ==
               b.alignment_base().SerializeAsString();
  };
  const auto is_same_buffer = [](const auto& a, const auto& b) {
    return a.buffer_id() == b.buffer_id() &&
           a.program_buffer_name() == b.program_buffer_name();
  };
  // Elements are compared by position, so the same stages or buffers in another order count as
  // different. Passing both ends makes lists of unequal length differ instead of reading past the
  // shorter one.
  if (std::equal(one.stage().begin(), one.stage().end(), two.stage().begin(),
                 two.stage().end(), is_same_stage) &&
      std::equal(one.buffer().begin(), one.buffer().end(), two.buffer().begin(),
                 two.buffer().end(), is_same_buffer)) {
    return true;
  }
  LOG(ERROR) << "Graphs have different pipelines";
  return false;
}

// What only one mapping has, the stripes tell, too.
Pairs PairUp(const PipelineMapping& one, const PipelineMapping& two) {
  Pairs pairs;
  // The key is the stage, the value its processor. If stage 7 runs on processor 1 in one graph and
  // on 3 in the other, the pair is {7, 1, 3}.
  for (const auto& [id, stp_id] : one.stencil_processors()) {
    const auto other = two.stencil_processors().find(id);
    if (other != two.stencil_processors().end()) {
      pairs.processors.push_back({id, stp_id, other->second});
    }
  }
  for (const auto& [id, channels] : one.dma_channels()) {
    const auto other = two.dma_channels().find(id);
    if (other == two.dma_channels().end() ||
        other->second.size() != channels.size()) {
      // Channels are matched by their position in the stage's list, which means nothing when the
      // lists differ in length. Such a stage gets no pairs at all. This is also where a stage ends
      // up that the second mapping lacks.
      LOG(ERROR) << "Transfers of stage " << id << " have different channels";
      continue;
    }
    // Channels 2 and 5 against 3 and 4 give the pairs {id, 2, 3} and {id, 5, 4}.
    for (size_t i = 0; i < channels.size(); ++i) {
      pairs.channels.push_back({id, channels[i], other->second[i]});
    }
  }
  for (const auto& [key, slice] : one.slices()) {
    const auto other = two.slices().find(key);
    if (other == two.slices().end()) continue;
    // The places are keys into linebuffer_configurations, so lbp_id must come before lb_id.
    pairs.line_buffers.push_back({key.first,
                                  {slice.lbp_id, slice.lb_id},
                                  {other->second.lbp_id, other->second.lb_id}});
  }
  return pairs;
}

// Without mappings, everything is expected at the same place.
Pairs PairUp(const StripeConfig& one, const StripeConfig& two) {
  // Sets hold each number once, although most are in both stripes, and the pairs come out in
  // ascending order whatever order the stripes have.
  std::set<int32_t> processors, channels;
  std::set<StripeConfig::LineBufferId> line_buffers;
  // Both stripes add their keys, so a thing that only one has is paired as well. With channel 2 in
  // both and 4 only in the second, the pairs are {2, 2, 2} and {4, 4, 4}, and the lookup of 4 in
  // the first finds nothing.
  for (const StripeConfig* stripe : {&one, &two}) {
    for (const auto& entry : stripe->stp_configurations) {
      processors.insert(entry.first);
    }
    for (const auto& entry : stripe->dma_channel_configurations) {
      channels.insert(entry.first);
    }
    for (const auto& entry : stripe->linebuffer_configurations) {
      line_buffers.insert(entry.first);
    }
  }
  Pairs pairs;
  for (const int32_t id : processors) pairs.processors.push_back({id, id, id});
  for (const int32_t id : channels) pairs.channels.push_back({id, id, id});
  for (const auto& id : line_buffers) {
    // Only the second half of the key goes to the log: buffer {0, 3} is reported as 3.
    pairs.line_buffers.push_back({id.second, id, id});
  }
  return pairs;
}

// Null if there is none.
template <typename Map>
const typename Map::mapped_type* Find(const Map& map,
                                      const typename Map::key_type& key) {
  // Unlike operator[], this adds no entry, so it works on the const maps of the stripes. The
  // pointer is valid as long as the map keeps the entry.
  const auto found = map.find(key);
  return found == map.end() ? nullptr : &found->second;
}

// Has to be declared before the code that uses it: lookup by argument type searches korvane, not
// this unnamed namespace.
bool operator==(const DmaChannelInfo::Pixels& a,
                const DmaChannelInfo::Pixels& b) {
  return a.x == b.x && a.y == b.y;
}

bool IsSame(const DmaChannelInfo& a, const DmaChannelInfo& b) {
  return a.channel_id == b.channel_id &&
         a.line_buffer_offset == b.line_buffer_offset &&
         a.image_offset == b.image_offset && a.image_region == b.image_region &&
         a.component_range == b.component_range &&
         a.sheet_size == b.sheet_size && a.stripe_height == b.stripe_height &&
         a.noc_outstanding == b.noc_outstanding &&
         a.retry_interval == b.retry_interval;
}

// Wherever it lies in its pool.
bool IsSame(const LineBufferConfig& a, const LineBufferConfig& b) {
  // A field added to LineBufferConfig is ignored until it is listed here. The base address and
  // chaining are left out on purpose, as the test expects.
  return a.image_width == b.image_width && a.image_height == b.image_height &&
         a.num_components == b.num_components &&
         a.image_offset.x == b.image_offset.x &&
         a.image_offset.y == b.image_offset.y &&
         a.image_offset.z == b.image_offset.z &&
         a.num_consumers == b.num_consumers && a.fb_rows == b.fb_rows &&
         a.num_reuse_rows == b.num_reuse_rows && a.sb_enable == b.sb_enable &&
         a.sb_rows == b.sb_rows && a.sb_cols == b.sb_cols &&
         a.fb_offset == b.fb_offset && a.padding == b.padding &&
         a.address_mode == b.address_mode;
}

void CompareSymbols(const StripeConfig& one, const StripeConfig& two,
                    const Pair<int32_t>& processor) {
  // Stands in for a processor that one stripe does not configure, so each symbol of the other
  // stripe is logged as missing. It must outlive the references below.
  const std::map<std::string, int64_t> none;
  const auto* const found_one = Find(one.stp_configurations, processor.one);
  const auto* const found_two = Find(two.stp_configurations, processor.two);
  const auto& symbols_one = found_one == nullptr ? none : *found_one;
  const auto& symbols_two = found_two == nullptr ? none : *found_two;
  for (const auto& [name, value] : symbols_one) {
    const int64_t* const other = Find(symbols_two, name);
    if (other == nullptr) {
      LOG(ERROR) << "Stripe " << one.stripe_id
                 << " Second stripe config doesn't have STP symbol: " << name;
    } else if (*other != value) {
      LOG(ERROR) << "Stripe " << one.stripe_id << " Symbol value different for "
                 << processor.id << ": " << name << ": " << value << " vs "
                 << *other;
    }
  }
  // The first loop has dealt with the names in both maps; this one adds those that only the second
  // has.
  for (const auto& [name, value] : symbols_two) {
    if (symbols_one.count(name) != 0) continue;
    LOG(ERROR) << "Stripe " << one.stripe_id
               << " First stripe config doesn't have STP symbol: " << name;
  }
}

// Both stripes come from the same position in their graphs. Messages name the stripe by the id of
// the first.
void CompareStripes(const StripeConfig& one, const StripeConfig& two,
                    const Pairs& pairs) {
  for (const auto& processor : pairs.processors) {
    CompareSymbols(one, two, processor);
  }
  for (const auto& [id, channel_one, channel_two] : pairs.channels) {
    const auto* const a = Find(one.dma_channel_configurations, channel_one);
    const auto* const b = Find(two.dma_channel_configurations, channel_two);
    // Pairs from a mapping hold for the whole graph, and this stripe may configure the channel in
    // neither.
    if (a == nullptr && b == nullptr) continue;
    if (a == nullptr || b == nullptr) {
      LOG(ERROR) << "Stripe " << one.stripe_id << " DMA config missing in "
                 << (a == nullptr ? "first" : "second")
                 << " config for channel "
                 << (a == nullptr ? channel_one : channel_two);
    } else if (!IsSame(*a, *b)) {
      LOG(ERROR) << "Stripe " << one.stripe_id << " DMA config different for "
                 << id << ": " << *a << " vs " << *b;
    }
  }
  for (const auto& [id, buffer_one, buffer_two] : pairs.line_buffers) {
    const auto* const a = Find(one.linebuffer_configurations, buffer_one);
    const auto* const b = Find(two.linebuffer_configurations, buffer_two);
    if (a != nullptr && b != nullptr && !IsSame(*a, *b)) {
      LOG(ERROR) << "Stripe " << one.stripe_id
                 << " LB config different for buffer " << id << ": " << *a
                 << " vs " << *b;
    }
  }
}

}  // namespace

ImxError ImxCompareCompiledGraphs(ImxCompiledGraph* a, ImxCompiledGraph* b) {
  // The names refer to the graphs' own lists, nothing is copied. Both graphs must have stripes by
  // now.
  const auto& [one, two] = std::tie(*a->stripes, *b->stripes);
  // The loop below uses one index for both lists, so they must be equally long.
  if (one.size() != two.size()) {
    LOG(ERROR) << "STP configuration size different.";
    return IMX_SUCCESS;
  }
  // A layout on one side alone is of no use, as there is nothing to match its keys with.
  const bool are_mapped = a->layout != nullptr && b->layout != nullptr;
  // Stage ids mean the same in both mappings only if the pipelines are the same.
  if (are_mapped &&
      !AreSamePipelines(a->layout->pipeline, b->layout->pipeline)) {
    return IMX_SUCCESS;
  }
  for (size_t i = 0; i < one.size(); ++i) {
    CompareStripes(one[i], two[i],
                   are_mapped ? PairUp(a->layout->mapping, b->layout->mapping)
                              : PairUp(one[i], two[i]));
  }
  return IMX_SUCCESS;
}
