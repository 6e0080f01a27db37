/*
 * Turns a device description into requests for processors, line buffer pools, DMA channels and
 * MIPI streams, and claims them through the HAL. IpuUnits describes each kind of unit in a table
 * with the HAL calls for it, so that the same code serves all kinds. MakeRequests() checks the
 * whole description before anything is claimed. Claims then takes the units one by one or in a
 * single bulk call, and remembers them in claims_. Interrupts are bound once all claims have
 * succeeded; if either step fails, everything goes back before the error is returned.
 */
#include "korvane/host_sw/api/ipu_resource_allocator.h"

#include <algorithm>
#include <cstddef>
#include <numeric>
#include <optional>
#include <string>
#include <utility>

#include "absl/strings/str_cat.h"
#include "base/log.h"
#include "korvane/host_sw/api/pending_commands.h"

namespace imx_internal {
namespace {

using common::hardware::IpuDescription;
using common::hardware::MipiInterfaceDescription;
using imx_hal::HalInterface;
using Ids = std::vector<int32_t>;

// All units of one kind.
struct Units {
  const char* label;
  const char* name;
  // Member pointers let Claims call the right HAL function for any kind. They return 0 on success.
  int32_t (HalInterface::*allocate)(int32_t id);
  int32_t (HalInterface::*free)(int32_t id);
  int32_t first_id;
  int32_t count;
  // Of the first unit. The others follow.
  int32_t first_interrupt = imx_hal::kNoInterrupt;
  // Null if jobs do that.
  int32_t (HalInterface::*bind)(int32_t id, int32_t interrupt_id) = nullptr;

  // Means something only if first_interrupt is set. With processors from id 1 and their interrupts
  // from 16, processor 3 has 16 + 3 - 1 = 18.
  int32_t GetInterrupt(int32_t id) const {
    return first_interrupt + id - first_id;
  }
  Ids GetIds() const;
};

Ids MakeIds(int32_t first_id, int32_t count) {
  Ids ids(count);
  std::iota(ids.begin(), ids.end(), first_id);
  return ids;
}

Ids Units::GetIds() const { return MakeIds(first_id, count); }

// Camera links in one direction. Each stream needs a DMA channel.
struct MipiLinks {
  // The division finds the interface only if all interfaces have as many streams as the first.
  // With four each, stream 5 belongs to interface 1; if that starts at stream 4 and channel 4, the
  // channel is 4 + 5 - 4 = 5.
  int32_t GetDmaChannel(int32_t stream) const {
    const MipiInterfaceDescription& interface =
        interfaces[stream / interfaces.front().num_streams];
    return interface.first_dma_channel_id + stream - interface.first_stream_id;
  }

  const char* name;
  const std::vector<MipiInterfaceDescription>& interfaces;
  bool share_dma_channels;
  Units streams;
};

int32_t CountStreams(const std::vector<MipiInterfaceDescription>& interfaces) {
  int32_t count = 0;
  for (const auto& interface : interfaces) count += interface.num_streams;
  return count;
}

// Requests and claims point to these members, and Claims tells the kinds apart by their addresses.
// One object therefore has to serve a whole allocation and outlive both.
struct IpuUnits {
  explicit IpuUnits(const IpuDescription& ipu);

  const Units interrupts, processors, pools, channels;
  // These refer to the interfaces in the description, which must live as long.
  const MipiLinks mipi_inputs, mipi_outputs;
};

// The values go by position, so they depend on the order of fields in Units and MipiLinks.
// Processors count from 1, the others from 0. Pools have no interrupt; processors have one that is
// claimed but not bound here.
IpuUnits::IpuUnits(const IpuDescription& ipu)
    : interrupts{"int",
                 "interrupt",
                 &HalInterface::AllocateInterrupt,
                 &HalInterface::FreeInterrupt,
                 0,
                 ipu.interrupt_desc.num_interrupts},
      processors{"stp",
                 "processor",
                 &HalInterface::AllocateProcessor,
                 &HalInterface::FreeProcessor,
                 1,
                 ipu.num_stencil_processors,
                 ipu.interrupt_desc.stp_interrupt_base},
      pools{"lbp",
            "line buffer pool",
            &HalInterface::AllocateLineBufferPool,
            &HalInterface::FreeLineBufferPool,
            0,
            ipu.num_line_buffer_pools},
      channels{"dma_ch",
               "dma channel",
               &HalInterface::AllocateDmaChannel,
               &HalInterface::FreeDmaChannel,
               0,
               ipu.dma_desc.num_channels,
               ipu.interrupt_desc.dma_interrupt_base,
               &HalInterface::BindDmaInterrupt},
      mipi_inputs{
          "mipi input",
          ipu.mipi_desc.input_interfaces,
          false,
          {"mipi_in", "mipi in stream", &HalInterface::AllocateMipiInputStream,
           &HalInterface::FreeMipiInputStream, 0,
           CountStreams(ipu.mipi_desc.input_interfaces),
           ipu.interrupt_desc.mipi_input_interrupt_base,
           &HalInterface::BindMipiInputInterrupt}},
      mipi_outputs{"mipi output",
                   ipu.mipi_desc.output_interfaces,
                   ipu.mipi_desc.mipi_output_interfaces_share_dma_channels,
                   {"mipi_out", "mipi out stream",
                    &HalInterface::AllocateMipiOutputStream,
                    &HalInterface::FreeMipiOutputStream, 0,
                    CountStreams(ipu.mipi_desc.output_interfaces),
                    ipu.interrupt_desc.mipi_output_interrupt_base,
                    &HalInterface::BindMipiOutputInterrupt}} {}

// Some units of one kind: the first ones that are free.
struct Request {
  const Units* units;
  const MipiLinks* links;  // Null unless they are streams.
  // Tried from front to back until enough are claimed, so their order decides who is preferred.
  Ids candidates;
  int32_t count;
  // If set, running out of candidates is a success, even with none claimed.
  bool accepts_fewer;
  std::string description;
};
using Requests = std::vector<Request>;

// Whether these modes go together.
bool AreSupported(ImxResourceDescriptionMode core,
                  ImxResourceDescriptionMode streams) {
  // Where both parts are described by counts or ids, they must be described the same way: ids for
  // the core go with ids for streams, not with counts. All core resources at once exclude streams,
  // since the bulk call has no mask for them. Describing neither part is refused as well.
  switch (core) {
    case IMX_NO_RESOURCES_DESCRIPTION:
      return streams == IMX_NUMBER_OF_RESOURCES_DESCRIPTION ||
             streams == IMX_SPECIFIC_RESOURCES_DESCRIPTION;
    case IMX_ALL_RESOURCES_DESCRIPTION:
      return streams == IMX_NO_RESOURCES_DESCRIPTION;
    case IMX_NUMBER_OF_RESOURCES_DESCRIPTION:
    case IMX_SPECIFIC_RESOURCES_DESCRIPTION:
      return streams == IMX_NO_RESOURCES_DESCRIPTION || streams == core;
    case IMX_ALL_RESOURCES_IMMEDIATE_DESCRIPTION:
      return streams == IMX_NO_RESOURCES_DESCRIPTION ||
             streams == IMX_ALL_RESOURCES_DESCRIPTION ||
             streams == IMX_NUMBER_OF_RESOURCES_DESCRIPTION;
  }
  return false;
}

// False if there are no such units.
bool AddIds(const ImxNumberList& ids, const Units& units,
            const MipiLinks* links, const std::string& description,
            Requests* requests) {
  // A null list is fine if it is empty. It then makes a request for nothing, which succeeds.
  if (ids.count < 0 || (ids.count > 0 && ids.numbers == nullptr)) return false;
  const Ids candidates(ids.numbers, ids.numbers + ids.count);
  for (auto id = candidates.begin(); id != candidates.end(); ++id) {
    // The search ends before the current id, so it finds only earlier copies. In {2, 2} the second
    // 2 meets the first, and the list is refused.
    if (*id < units.first_id || *id >= units.first_id + units.count ||
        std::find(candidates.begin(), id, *id) != id) {
      return false;
    }
  }
  // As many as there are candidates, so a single id that is taken makes the request fail.
  requests->push_back({&units, links, candidates, ids.count,
                       /*accepts_fewer=*/false, description});
  return true;
}

// Ids make one request across all interfaces; the other modes make one for each interface used.
// Without a description of streams num_used stays 0, and nothing is added.
bool AddStreams(ImxResourceDescriptionMode mode, const ImxNumberList& list,
                const MipiLinks& links, Requests* requests) {
  if (mode == IMX_SPECIFIC_RESOURCES_DESCRIPTION) {
    return AddIds(list, links.streams, &links,
                  absl::StrCat("specific streams (& dma channels & interrupts) "
                               "for ",
                               links.name),
                  requests);
  }
  const auto num_interfaces = static_cast<int32_t>(links.interfaces.size());
  int32_t num_used = 0;
  if (mode == IMX_ALL_RESOURCES_DESCRIPTION) {
    // A channel carries one stream.
    num_used = links.share_dma_channels ? 1 : num_interfaces;
  } else if (mode == IMX_NUMBER_OF_RESOURCES_DESCRIPTION) {
    // Here the list has counts by interface, not ids: {1, 2} means one stream of interface 0 and
    // two of interface 1. Interfaces past its end get none.
    num_used = list.count;
    if (num_used > 0 && list.numbers == nullptr) return false;
  }
  if (num_used < 0 || num_used > num_interfaces) return false;
  for (int32_t i = 0; i < num_used; ++i) {
    const MipiInterfaceDescription& interface = links.interfaces[i];
    const int32_t count = mode == IMX_ALL_RESOURCES_DESCRIPTION
                              ? interface.num_streams
                              : list.numbers[i];
    // A count above the streams of the interface is not refused here. Claims::Add() runs out of
    // candidates instead, so the caller hears that resources are unavailable rather than that the
    // argument is invalid.
    requests->push_back(
        {&links.streams, &links,
         MakeIds(interface.first_stream_id, interface.num_streams), count,
         /*accepts_fewer=*/false,
         absl::StrCat(count, " streams (dma channels & interrupts) for ",
                      links.name, " interface ", i)});
  }
  return true;
}

bool AddCoreUnits(const ImxDeviceDescription& wanted, const IpuUnits& ipu,
                  Requests* requests) {
  const ImxCoreResourceIds& ids = wanted.core_ids;
  const ImxCoreResourceCounts& counts = wanted.core_counts;
  const auto add_count = [requests](const Units& units, int32_t count,
                                    const char* name,
                                    bool accepts_fewer = false) {
    // Every unit of the kind is a candidate in ascending order, which is why the lowest free ids
    // win.
    requests->push_back({&units, nullptr, units.GetIds(), count, accepts_fewer,
                         absl::StrCat(count, " ", name)});
  };
  switch (wanted.core_resource_description_mode) {
    case IMX_NO_RESOURCES_DESCRIPTION:
      return true;
    case IMX_SPECIFIC_RESOURCES_DESCRIPTION:
      return AddIds(ids.stencil_processors, ipu.processors, nullptr,
                    "specific processors", requests) &&
             AddIds(ids.line_buffer_pools, ipu.pools, nullptr,
                    "specific line buffer pools.", requests) &&
             AddIds(ids.dma_channels, ipu.channels, nullptr,
                    "specific channels", requests);
    case IMX_NUMBER_OF_RESOURCES_DESCRIPTION:
      add_count(ipu.processors, counts.stencil_processors, "processors");
      add_count(ipu.pools, counts.line_buffer_pools, "line buffer pools");
      add_count(ipu.channels, counts.dma_channels, "channels");
      return true;
    default:
      // Both modes for all resources end up here. Only Claims::Add() looks at accepts_fewer;
      // AddTogether() insists on every candidate.
      for (const Units* units : {&ipu.processors, &ipu.pools, &ipu.channels}) {
        add_count(*units, units->count, units->name, /*accepts_fewer=*/true);
      }
      return true;
  }
}

// Only checks and lists, without touching the HAL. No value means that the chip cannot have what
// is described, whoever holds its units.
std::optional<Requests> MakeRequests(const ImxDeviceDescription& wanted,
                                     const IpuUnits& ipu) {
  const ImxResourceDescriptionMode streams =
      wanted.io_resource_description_mode;
  // If core units came first, two channels could be 0 and 1, and the streams tied to just these
  // channels would be lost.
  Requests requests;
  // Streams come first, as they cannot choose their DMA channels.
  if (AreSupported(wanted.core_resource_description_mode, streams) &&
      AddStreams(streams, wanted.mipi_inputs, ipu.mipi_inputs, &requests) &&
      AddStreams(streams, wanted.mipi_outputs, ipu.mipi_outputs, &requests) &&
      AddCoreUnits(wanted, ipu, &requests)) {
    return requests;
  }
  return std::nullopt;
}

// Ids must be below 64. Processors 1 to 8 make 0x1fe, with bit 0 left clear.
uint64_t MakeMask(const Ids& ids) {
  uint64_t mask = 0;
  for (const int32_t id : ids) mask |= uint64_t{1} << id;
  return mask;
}

// What one user has claimed.
class Claims {
 public:
  Claims(const IpuUnits& ipu, HalInterface* hal) : ipu_(ipu), hal_(hal) {}

  // After a failure, what was claimed so far stays in claims_ until GiveBackAll().
  bool Add(const Request& request);
  // The core units of three requests, as soon as all of them are free.
  bool AddTogether(const Requests& requests, absl::Duration timeout);
  bool BindInterrupts();
  void GiveBackAll();

  IpuResources GetResources() const;

 private:
  struct Claim {
    const Units* units;
    int32_t id;
    // Tells GiveBack() which interrupts to unbind if binding stopped halfway.
    bool is_bound = false;
  };

  // With its interrupt.
  bool AddUnit(const Units& units, int32_t id);
  bool AddStream(const MipiLinks& links, int32_t stream);
  // Without its interrupt.
  bool AddOnly(const Units& units, int32_t id);
  // Frees the newest claims until this many are left.
  void GiveBack(size_t num_to_keep);

  Ids GetIds(const Units& units) const;

  const IpuUnits& ipu_;
  HalInterface* const hal_;
  std::vector<Claim> claims_;
  bool has_claimed_ = false;  // Anything, ever.
};

// Skips candidates that cannot be had. If two processors are wanted while 1 and the interrupt of 3
// are taken, 1 fails, 2 is claimed, 3 is given back and 4 completes the request.
bool Claims::Add(const Request& request) {
  int32_t count = 0;
  for (const int32_t id : request.candidates) {
    if (count >= request.count) break;
    const bool is_mine = request.links != nullptr
                             ? AddStream(*request.links, id)
                             : AddUnit(*request.units, id);
    if (is_mine) ++count;
  }
  if (count >= request.count || request.accepts_fewer) return true;
  LOG(ERROR) << (request.links != nullptr ? "mipi" : request.units->label)
             << ": unable to allocate " << request.description;
  return false;
}

// Needs claims_ to be empty, as the masks are made from all of it. The claims are therefore
// written down before the HAL is asked, and dropped again if it refuses.
bool Claims::AddTogether(const Requests& requests, absl::Duration timeout) {
  for (const Request& request : requests) {
    for (const int32_t id : request.candidates) {
      claims_.push_back({request.units, id});
      if (request.units->first_interrupt == imx_hal::kNoInterrupt) continue;
      claims_.push_back({&ipu_.interrupts, request.units->GetInterrupt(id)});
    }
  }
  const int32_t error = hal_->AllocateBulkResources(
      MakeMask(GetIds(ipu_.processors)), MakeMask(GetIds(ipu_.pools)),
      MakeMask(GetIds(ipu_.channels)), MakeMask(GetIds(ipu_.interrupts)),
      absl::ToInt64Nanoseconds(timeout));
  ImxError result = error == 0 ? IMX_SUCCESS : IMX_FAILURE;
  // With a command queue the outcome is known only after waiting, and it replaces the result from
  // above. The chip may spend the whole timeout waiting for other users, so its answer gets
  // kCommandTimeout on top.
  if (auto* const remote_hal = ipu::CommandQueueHal::From(hal_)) {
    result = WaitForCommands(SendPendingCommands(remote_hal),
                             timeout + kCommandTimeout);
  }
  // A chip that does not answer may have given them.
  has_claimed_ = result != IMX_FAILURE;
  if (result == IMX_SUCCESS) return true;
  LOG(ERROR) << "AllocateSpecificCoreResources failed."
             << (error != 0 ? absl::StrCat(" error=", base::StrError(-error))
                            : " command queue failed")
             << ", timeout value=" << absl::ToInt64Nanoseconds(timeout) << "ns";
  // Units that were not granted must not be freed one by one. If the chip may have granted them
  // after all, has_claimed_ still makes GiveBackAll() clean up.
  claims_.clear();
  return false;
}

bool Claims::BindInterrupts() {
  for (Claim& claim : claims_) {
    const Units& units = *claim.units;
    // Skips pools, processors and the interrupts' own claims.
    if (units.bind == nullptr) continue;
    if ((hal_->*units.bind)(claim.id, units.GetInterrupt(claim.id)) != 0) {
      return false;
    }
    claim.is_bound = true;
  }
  // Commands may still be queued, so success is known only now.
  return CompletePendingCommands(hal_);
}

void Claims::GiveBackAll() {
  GiveBack(0);
  // Other chips get everything back at once, maybe also what others have.
  if (!has_claimed_) return;
  // Needed even when claims_ is empty by now, such as after a request that got seven of eight
  // processors and gave them back.
  hal_->Cleanup();
  CompletePendingCommands(hal_);
}

// Channels of streams and of the core are claims of the same kind, so they are sorted out here. If
// streams hold channels 0, 4 and 5 and the core got 1 and 2, the list starts as {0, 4, 5, 1, 2}
// and ends as {1, 2}.
IpuResources Claims::GetResources() const {
  IpuResources resources;
  resources.stencil_processors = GetIds(ipu_.processors);
  resources.line_buffer_pools = GetIds(ipu_.pools);
  resources.dma_channels = GetIds(ipu_.channels);
  for (auto [links, result] :
       {std::pair(&ipu_.mipi_inputs, &resources.mipi_inputs),
        std::pair(&ipu_.mipi_outputs, &resources.mipi_outputs)}) {
    result->streams = GetIds(links->streams);
    for (const int32_t stream : result->streams) {
      const int32_t channel = links->GetDmaChannel(stream);
      result->dma_channels.push_back(channel);
      Ids& others = resources.dma_channels;
      // The channel is always found, because AddStream() keeps a stream only together with its
      // channel. Erasing at the end would be undefined.
      others.erase(std::find(others.begin(), others.end(), channel));
    }
  }
  return resources;
}

bool Claims::AddUnit(const Units& units, int32_t id) {
  const size_t num_before = claims_.size();
  // A unit is of no use without its interrupt. If that is taken, the unit goes back too, while
  // earlier claims stay.
  if (AddOnly(units, id) &&
      (units.first_interrupt == imx_hal::kNoInterrupt ||
       AddOnly(ipu_.interrupts, units.GetInterrupt(id)))) {
    return true;
  }
  GiveBack(num_before);
  return false;
}

bool Claims::AddStream(const MipiLinks& links, int32_t stream) {
  const size_t num_before = claims_.size();
  // Takes up to four claims: the stream, its channel and the interrupt of each. They are kept or
  // given back as one.
  if (AddUnit(links.streams, stream) &&
      AddUnit(ipu_.channels, links.GetDmaChannel(stream))) {
    return true;
  }
  GiveBack(num_before);
  return false;
}

bool Claims::AddOnly(const Units& units, int32_t id) {
  // A unit that this user already holds counts as taken, so claims_ has no duplicates. This is how
  // a channel wanted both by id and for a stream fails.
  const Ids mine = GetIds(units);
  if (std::find(mine.begin(), mine.end(), id) != mine.end() ||
      (hal_->*units.allocate)(id) != 0 || !CompletePendingCommands(hal_)) {
    return false;
  }
  // Written down only when the HAL has confirmed it, so GiveBack() never frees what was not
  // granted.
  claims_.push_back({&units, id});
  has_claimed_ = true;
  return true;
}

void Claims::GiveBack(size_t num_to_keep) {
  for (; claims_.size() > num_to_keep; claims_.pop_back()) {
    const auto& [units, id, is_bound] = claims_.back();
    if (is_bound) (hal_->*units->bind)(id, imx_hal::kNoInterrupt);
    // A failed release is logged and the claim dropped all the same, so that the rest still goes
    // back.
    if ((hal_->*units->free)(id) != 0) {
      LOG(ERROR) << units->label << id << ": unable to release " << units->name;
    }
  }
}

// Keeps the order of claiming, which becomes the order of ids in IpuResources.
Ids Claims::GetIds(const Units& units) const {
  Ids ids;
  for (const Claim& claim : claims_) {
    if (claim.units == &units) ids.push_back(claim.id);
  }
  return ids;
}

}  // namespace

ImxError AllocateIpuResources(const ImxDeviceDescription& wanted,
                              absl::Duration timeout, const IpuDescription& ipu,
                              HalInterface* hal, IpuResources* resources) {
  // Requests and claims point into this, so it is declared before them.
  const IpuUnits units(ipu);
  const std::optional<Requests> requests = MakeRequests(wanted, units);
  if (!requests.has_value()) {
    LOG(ERROR) << "IMX Validation failed: the device has no such resources "
                  "(modes "
               << wanted.core_resource_description_mode << " and "
               << wanted.io_resource_description_mode << ")";
    return IMX_INVALID_ARGUMENT;
  }
  // Only these two go through the bulk call, and only there does the timeout matter. The rest
  // either get their units now or fail.
  const bool is_together =
      wanted.io_resource_description_mode == IMX_NO_RESOURCES_DESCRIPTION &&
      (wanted.core_resource_description_mode == IMX_ALL_RESOURCES_DESCRIPTION ||
       wanted.core_resource_description_mode ==
           IMX_SPECIFIC_RESOURCES_DESCRIPTION);
  Claims claims(units, hal);
  ImxError error = IMX_SUCCESS;
  // Stops at the first request that fails; the later ones are not tried.
  if (!(is_together
            ? claims.AddTogether(*requests, timeout)
            : std::all_of(requests->begin(), requests->end(),
                          [&](const auto& r) { return claims.Add(r); }))) {
    error = IMX_RESOURCE_UNAVAILABLE;
  } else if (!claims.BindInterrupts()) {
    error = IMX_FAILURE;
  }
  if (error != IMX_SUCCESS) {
    claims.GiveBackAll();
    return error;
  }
  *resources = claims.GetResources();
  return IMX_SUCCESS;
}

}  // namespace imx_internal
