/*
 * Keeps account of the buffer slices that lie in one line-buffer pool, and gives them line-buffer
 * numbers and byte addresses. While slices are being mapped, CanMapSlice weighs them against the
 * room in the pool. AllocateLineBuffers then has AssignLineBufferIds number and sort the slices,
 * and lays them out one after another in that order. The numbers are also written to the buffers
 * themselves, while line_buffers_ holds the place of each slice for LineBufferOf and
 * GetBaseAddress. VerifyAllocation compares the outcome with what the pool can hold.
 */
#include "korvane/compiler/mapping/storage_node.h"

#include <algorithm>
#include <deque>
#include <list>
#include <numeric>
#include <vector>

#include "base/check.h"
#include "base/log.h"
#include "base/text_stream.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "util/task/status_builder.h"

namespace korvane::mapping {
namespace {

using common::hardware::LbpVersion;
using common::hardware::LineBufferPoolDescription;
using common::hardware::LineBufferSize;

constexpr int32_t kNone = LineBufferMapping::kNone;

constexpr int64_t kMaxComponents = 255;  // Drivers have 8 bits for them.

// Only pools later than TAVIK can join two line buffers for one buffer. AssignLineBufferIds also
// has twice as many numbers for those.
bool SupportsChaining(const LineBufferPoolDescription& lbp) {
  return lbp.lbp_version > LbpVersion::TAVIK;
}

int64_t SizeOf(const BufferSlice& slice) {
  return slice.buffer->SliceSizeInBytes(slice.slice_id);
}

int32_t PreferredLineBuffer(const PipelineBuffer& buffer) {
  return buffer.preferred_mapping().address.lb_id;
}

// Changes the number alone: the rest of the mapping, such as its base address, is copied and put
// back.
void SetPreferredLineBuffer(int32_t lb_id, PipelineBuffer* buffer) {
  LineBufferMapping mapping = buffer->preferred_mapping();
  mapping.address.lb_id = lb_id;
  buffer->set_preferred_mapping(mapping);
}

// The first free number, or of two that follow each other the even one.
int32_t TakeLineBuffer(bool needs_two, std::list<int32_t>* free_ids) {
  for (auto id = free_ids->begin(); id != free_ids->end(); ++id) {
    // The number and the next entry are read before anything is erased, since erasing an entry
    // makes its iterator invalid.
    const int32_t result = *id;
    const auto next = std::next(id);
    if (!needs_two) {
      free_ids->erase(id);
      return result;
    }
    // Needs the list in ascending order, or neighbours in number wouldn't be neighbours here. With
    // 1, 2, 3 and 5 free, 1 is odd and is passed over, then 2 is taken together with 3, and 1 and
    // 5 remain.
    if (result % 2 == 0 && next != free_ids->end() && *next == result + 1) {
      free_ids->erase(id, std::next(next));
      return result;
    }
  }
  return kNone;
}

}  // namespace

// If a line buffer serves 8 readers, 8 of them need one and 9 to 16 need two. More readers than
// that, or two line buffers in a pool that can't join them, end the process, so a mapper has to
// rule this out before it asks the pool.
int32_t StorageNode::CountLineBuffers(const PipelineBuffer& buffer) const {
  const auto num_readers = static_cast<int32_t>(buffer.readers().size());
  const int32_t max_readers = lbp_.max_num_line_buffer_consumers;
  CHECK_LE(num_readers, 2 * max_readers) << buffer;
  if (num_readers <= max_readers) return 1;
  CHECK(SupportsChaining(lbp_)) << buffer;
  return 2;
}

// Counts anew over all mapped slices at each call, so nothing has to be kept up to date when
// slices come and go. The pool may be filled to its last byte and line buffer.
bool StorageNode::CanMapSlice(const PipelineBuffer& buffer,
                              int32_t slice_id) const {
  int32_t num_needed = CountLineBuffers(buffer);
  for (const BufferSlice& slice : mapped_slices()) {
    num_needed += CountLineBuffers(*slice.buffer);
  }
  return num_needed <= lbp_.max_num_line_buffers &&
         UsedBytes() + buffer.SliceSizeInBytes(slice_id) <= size_in_bytes();
}

int64_t StorageNode::UsedBytes() const {
  // The start value has 64 bits, and with it the whole sum.
  return std::accumulate(mapped_slices().begin(), mapped_slices().end(),
                         int64_t{0}, [](int64_t sum, const BufferSlice& slice) {
                           return sum + SizeOf(slice);
                         });
}

// The slice must be mapped, or the process ends. Places given out earlier stay in line_buffers_
// until it is cleared or filled anew.
void StorageNode::RemoveMappedSlice(const PipelineBuffer& buffer,
                                    int32_t slice_id) {
  std::vector<BufferSlice>& slices = mutable_mapped_slices();
  const auto found =
      std::find_if(slices.begin(), slices.end(), [&](const BufferSlice& slice) {
        return slice.buffer == &buffer && slice.slice_id == slice_id;
      });
  CHECK(found != slices.end())
      << "Cannot find mapped buffer: " << buffer << ", slice " << slice_id;
  slices.erase(found);
}

void StorageNode::ClearMapping() {
  TargetNode::ClearMapping();
  line_buffers_.clear();
}

// Numbers that buffers ask for are taken in a first pass, so that the second can't give them to
// others. A number that is taken or outside the pool isn't in the free list, and both fail in the
// same way. Numbers chosen here are written to the buffers and so count as asked for in a later
// call.
util::Status StorageNode::AssignLineBufferIds() {
  std::vector<BufferSlice>& slices = mutable_mapped_slices();
  const int32_t num_ids =
      lbp_.max_num_line_buffers * (SupportsChaining(lbp_) ? 2 : 1);
  if (slices.size() > static_cast<size_t>(num_ids)) {
    return util::MakeInvalidArgumentStatus()
           << "More slices than the maximum number of line buffers: "
           << slices.size() << " in " << *this;
  }
  std::list<int32_t> free_ids(num_ids);
  std::iota(free_ids.begin(), free_ids.end(), 0);

  // Those that need two come first, as long as there are pairs.
  std::deque<PipelineBuffer*> pending;
  for (const BufferSlice& slice : slices) {
    const int32_t given_id = PreferredLineBuffer(*slice.buffer);
    if (given_id != kNone) {
      const int32_t num_needed = CountLineBuffers(*slice.buffer);
      // A buffer that needs two line buffers takes the number it asks for and the one after it.
      for (int32_t i = 0; i < num_needed; ++i) {
        const auto id =
            std::find(free_ids.begin(), free_ids.end(), given_id + i);
        if (id == free_ids.end()) {
          return util::MakeInvalidArgumentStatus()
                 << "Line buffer taken: " << *slice.buffer;
        }
        free_ids.erase(id);
      }
    } else if (CountLineBuffers(*slice.buffer) > 1) {
      // Single ones could break up the last pair. With 0, 1 and 3 free, a single one would take 0
      // and leave no pair; if the pair takes 0 and 1 first, the single one still gets 3.
      pending.push_front(slice.buffer);
    } else {
      pending.push_back(slice.buffer);
    }
  }
  for (PipelineBuffer* buffer : pending) {
    const int32_t id = TakeLineBuffer(CountLineBuffers(*buffer) > 1, &free_ids);
    if (id == kNone) {
      return util::MakeInvalidArgumentStatus()
             << "No line buffer left for " << *buffer << " in " << *this;
    }
    SetPreferredLineBuffer(id, buffer);
  }
  // AllocateLineBuffers gives out addresses in this order, so they rise with the numbers. Slices
  // with equal numbers keep their order.
  std::stable_sort(slices.begin(), slices.end(),
                   [](const BufferSlice& a, const BufferSlice& b) {
                     return PreferredLineBuffer(*a.buffer) <
                            PreferredLineBuffer(*b.buffer);
                   });
  return util::OkStatus();
}

// Starts over at each call. Slices follow each other without gaps, unless a base address set by
// hand leaves one: behind a slice of 1000 bytes at 0, one that wants 1024 leaves 24 bytes unused,
// and one that wants 900 fails, as the two would overlap. Whether the end is still inside the pool
// is left to VerifyAllocation.
util::Status StorageNode::AllocateLineBuffers() {
  line_buffers_.clear();
  if (mapped_slices().empty()) return util::OkStatus();
  RETURN_IF_ERROR(AssignLineBufferIds());
  // The first slice decides for the whole pool, and the check in the loop holds the others to it.
  // If it is false, base addresses that buffers want are ignored.
  const bool is_given = mapped_slices().front().buffer->IsAllocated();
  int64_t end = 0;
  for (const BufferSlice& slice : mapped_slices()) {
    const PipelineBuffer& buffer = *slice.buffer;
    CHECK_EQ(is_given, buffer.IsAllocated())
        << "Manual and Affinity Mapping should not be mixed: " << buffer;
    const int32_t wanted = buffer.preferred_mapping().base_address;
    if (is_given && wanted != kNone) {
      if (wanted < end) {
        return util::MakeInvalidArgumentStatus()
               << "Linebuffer IDs should be organized in the same order they "
                  "will be physically ordered in if base_addresses are "
                  "specified: "
               << buffer;
      }
      end = wanted;
    }
    line_buffers_[{slice.buffer, slice.slice_id}] = {
        PreferredLineBuffer(buffer), static_cast<int32_t>(end)};
    end += SizeOf(slice);
  }
  return util::OkStatus();
}

// None if the slice has no place yet, where GetBaseAddress would end the process.
int32_t StorageNode::LineBufferOf(const PipelineBuffer& buffer,
                                  int32_t slice_id) const {
  const auto found = line_buffers_.find({&buffer, slice_id});
  return found == line_buffers_.end() ? kNone : found->second.id;
}

int32_t StorageNode::GetBaseAddress(const PipelineBuffer& buffer,
                                    int32_t slice_id) const {
  const auto found = line_buffers_.find({&buffer, slice_id});
  CHECK(found != line_buffers_.end()) << buffer;
  return found->second.base_address;
}

// Also works before line buffers are given out: slices without a place then count by their size
// alone. Constant images are spared the limits on rows, but not the one on components.
util::Status StorageNode::VerifyAllocation() const {
  int64_t end = 0;
  for (const BufferSlice& slice : mapped_slices()) {
    const PipelineBuffer& buffer = *slice.buffer;
    const LineBufferSize& size = buffer.preferred_size();
    const int64_t num_components = buffer.component_range().GetLength();
    if (buffer.IsImage() && num_components > kMaxComponents) {
      return util::MakeInvalidArgumentStatus()
             << buffer.program_buffer_name() << " has " << num_components
             << " components of 16 bits, and images between stages can have "
             << kMaxComponents;
    }
    if (buffer.IsImage() && size.type != common::hardware::MAPPING_CONSTANT &&
        (!size.IsValid() || size.fb_rows > lbp_.max_num_line_buffer_fb_rows ||
         size.reuse_rows < 0)) {
      return util::MakeInvalidArgumentStatus()
             << *this << " has no line buffers like that of " << buffer;
    }
    const auto place = line_buffers_.find({slice.buffer, slice.slice_id});
    if (place != line_buffers_.end()) {
      end = std::max(end, place->second.base_address + SizeOf(slice));
    }
  }
  // Gaps in front of given addresses can put the end beyond the sum: 1000 bytes at 0 and 500 at
  // 1024 end at 1524, though they are only 1500.
  const int64_t used = std::max(end, UsedBytes());
  if (used <= size_in_bytes()) return util::OkStatus();
  LOG(INFO) << AllocationToString();
  // There is at least one slice here, since a pool without slices uses 0 bytes and has returned
  // above. Of equally large ones the first is named.
  const BufferSlice& largest =
      *std::max_element(mapped_slices().begin(), mapped_slices().end(),
                        [](const BufferSlice& a, const BufferSlice& b) {
                          return SizeOf(a) < SizeOf(b);
                        });
  return util::MakeInvalidArgumentStatus()
         << "Allocated buffer size exceeds linebuffer pool size: allocated "
         << used << ", LBP" << id() << " size " << size_in_bytes() << ". "
         << largest.buffer->program_buffer_name()
         << " takes most. Narrower stripes need less, and so do readers that "
            "use the same rows";
}

// Shows the numbers that the buffers carry, not those in line_buffers_, so it also tells something
// before places are given out.
std::string StorageNode::AllocationToString() const {
  base::TextStream text;
  text << "Storage node (lbp id) " << id() << ":\n";
  for (const BufferSlice& slice : mapped_slices()) {
    const PipelineBuffer& buffer = *slice.buffer;
    text << "lb_id: " << PreferredLineBuffer(buffer)
         << " buffer_id: " << buffer.buffer_id()
         << " slice_id: " << slice.slice_id
         << " program_buffer_name: " << buffer.program_buffer_name()
         << buffer.preferred_size()
         << " components: " << buffer.component_range().GetLength()
         << " used_buffer_size (bytes): " << SizeOf(slice) << "\n";
  }
  text << "Total used buffer size (bytes): " << UsedBytes()
       << " Total available buffer size (bytes): " << size_in_bytes() << "\n\n";
  return text.str();
}

std::string StorageNode::ToString() const {
  base::TextStream text;
  text << TargetNode::ToString() << "  Allocation Map: ( "
       << line_buffers_.size() << " entries)\n";
  // Not in the order of the map's addresses, so that logs can be compared.
  for (const BufferSlice& slice : mapped_slices()) {
    // Slices without a place are passed over, as the count above is one of places.
    const auto found = line_buffers_.find({slice.buffer, slice.slice_id});
    if (found == line_buffers_.end()) continue;
    text << "    " << slice.buffer->name() << " slice " << slice.slice_id
         << ": LB_ID: " << found->second.id
         << " BaseAddr: " << found->second.base_address
         << " num_of_readers: " << slice.buffer->readers().size()
         << " used_buffer_size (bytes): " << SizeOf(slice) << "\n";
  }
  return text.str();
}

}  // namespace korvane::mapping
