/*
 * Decides where a program's buffers lie in the memories of a core and how much stays free for
 * sheets and spilled registers. TryTranslate sizes each buffer and sums the sizes by type, then
 * gives each type a block towards the end of its memory, takes room from the sheets where spills
 * have too little, and finally hands out addresses within the blocks. The steps share usage_,
 * bases_ and the tops, so their order matters, and the methods that count slots need a successful
 * run first. The Describe methods turn the same sizes into advice for error messages.
 */
#include "korvane/compiler/translation/core_memory_mapper.h"

#include <algorithm>
#include <iostream>
#include <vector>

#include "absl/strings/str_cat.h"
#include "absl/strings/str_join.h"
#include "base/check.h"
#include "base/log.h"
#include "base/vlog.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/pipeline.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/translation/accumulate_subsample.h"
#include "korvane/compiler/translation/util/debug_output.h"
#include "korvane/compiler/translation/util/sheet_entries.h"
#include "util/task/status_builder.h"

namespace korvane::translation {
namespace {

// Registers need that many slots to be spilled to.
constexpr int32_t kSpillEntries = 16;

}  // namespace

// A table with fewer entries than the minimum stays whole, whatever partitions were asked for.
int32_t CountTablePartitions(const ProgramBuffer& table) {
  return table.max_z - table.min_z + 1 < table.partition_minimum_size
             ? 1
             : table.partition_parameters.partitions();
}

// Empty if twice as many partitions aren't supported, so that the message never suggests a number
// that would be refused.
std::string DescribeMorePartitions(const ProgramBuffer& table) {
  const int32_t partitions = 2 * table.partition_parameters.partitions();
  return base::PartitionParameters::IsSupported(partitions)
             ? absl::StrCat(". .partition ", table.name, " /", partitions,
                            ",1 halves its room")
             : "";
}

util::Status CoreMemoryMapper::TryTranslate() {
  for (ProgramBuffer& buffer : program_->buffers()) {
    // Sizes are stored before any check, since the error messages print them. usage_ is added to,
    // so running this again without clearing it would count each buffer twice.
    buffer.size = CountEntries(buffer);
    usage_[buffer.type] += static_cast<int32_t>(buffer.size);
    VLOG(2) << "Buffer " << buffer.name << " requires " << buffer.size << ": "
            << buffer;
    if (buffer.type == IO_LUT && buffer.min_z < 0) {
      return util::MakeInvalidArgumentStatus()
             << program_->name() << ": The index of " << buffer.name
             << DescribeLine(buffer.name)
             << " may be below 0. max.s t0 <- t0, 0 in front of it limits it";
    }
    // Catches a single buffer that can't fit in any case, so that the message can name it. Whether
    // all of them fit together shows in ReserveSheetsForSpills.
    if (buffer.type == IO_LOCAL &&
        buffer.size > processor_.private_memory_entries) {
      return util::MakeInvalidArgumentStatus()
             << program_->name() << ": " << buffer.name
             << DescribeLine(buffer.name) << " needs " << buffer.size
             << " elements of memory for each pixel, and there are "
             << processor_.private_memory_entries << DescribeLimits(buffer);
    }
  }
  RETURN_IF_ERROR(PlaceTypes());
  RETURN_IF_ERROR(ReserveSheetsForSpills());
  PlaceBuffers();
  return util::OkStatus();
}

int64_t CoreMemoryMapper::CountEntries(const ProgramBuffer& buffer) const {
  const int32_t word_lanes = processor_.lane_group_size();
  switch (buffer.type) {
    case IO_LUT:
      CHECK(buffer.is_preloaded) << buffer;
      // Each partition holds its share of the elements, and a word spreads over the lanes of a
      // group. 1000 elements in 4 partitions are 250 each, and with groups of 16 lanes that takes
      // 16 entries. Both divisions round up so that the last elements have room.
      return base::CeilOfRatio(base::CeilOfRatio(CountLoadedElements(buffer),
                                                 CountTablePartitions(buffer)),
                               word_lanes);
    case IO_LOCAL: {
      const int64_t elements = CountLoadedElements(buffer);
      // Without a pipeline, a buffer above the threshold takes no room here. One that just equals
      // it still does.
      const bool has_line_buffer = program_->pipeline() == nullptr;
      return has_line_buffer && elements > options_.local_buffer_threshold
                 ? 0
                 : elements;
    }
    case IO_GROUP_LOCAL:
      CHECK(buffer.is_preloaded) << buffer;
      // Loops go through all words, also where sums only reach the first ones.
      return std::max(buffer.size,
                      base::CeilOfRatio(buffer.max_z + 1, word_lanes));
    default:
      return buffer.is_preloaded ? CountLoadedElements(buffer) : 0;
  }
}

// Of tables as many as somebody writes there.
int64_t CoreMemoryMapper::CountLoadedElements(
    const ProgramBuffer& buffer) const {
  const bool is_table = buffer.type == IO_LUT || buffer.type == IO_CONSTANTS ||
                        buffer.type == IO_BLOCK_CONSTANTS;
  // With a pipeline, what the writers fill counts rather than the indices the program might use.
  // If an index may reach 255 but only 100 components are written, the table has 100. Without
  // writers or a known range, the program's own bounds decide below.
  if (is_table && program_->pipeline() != nullptr) {
    const PipelineBuffer* const source =
        program_->pipeline()->FindBufferByProgramBufferName(buffer.name);
    if (source != nullptr && !source->writers().empty() &&
        !source->component_range().IsEmpty()) {
      return source->component_range().GetLength();
    }
  }
  // Both bounds are inclusive, so 0 to 255 makes 256. The count may be 0 but not negative.
  const int64_t components = buffer.max_z - buffer.min_z + 1;
  CHECK_GE(components, 0) << buffer;
  return components * buffer.x.scale * buffer.y.scale;
}

// Constants and spilled scalars share these two memories as one range of addresses.
int32_t CoreMemoryMapper::ScalarEntries() const {
  return processor_.scalar_memory_entries + processor_.const_memory_entries;
}

// What the author can change.
std::string CoreMemoryMapper::DescribeUse() const {
  std::vector<std::string> parts;
  const auto add = [&parts](const std::string& name, int64_t entries) {
    // Leaves out what takes no room, so the list shows only what is worth changing.
    if (entries != 0) parts.push_back(absl::StrCat(name, " (", entries, ")"));
  };
  for (const ProgramBuffer& buffer : program_->buffers()) {
    add(buffer.name + DescribeLine(buffer.name), buffer.size);
  }
  for (const char* property : {kReserveSpillEntries, kReserveSheetEntries,
                               kReserveScalarEntries, kReserveSheetAsSpill}) {
    add(property, GetReservedEntries(*program_, property));
  }
  add("reserve_sheet_as_spill", options_.reserve_sheet_as_spill);
  return absl::StrJoin(parts, ", ");
}

// Where the program reads a buffer, if its author does.
std::string CoreMemoryMapper::DescribeLine(const std::string& buffer) const {
  for (const Instruction* instruction : program_->instructions()) {
    if (instruction->IsLoad() && instruction->source_line() > 0 &&
        !instruction->Inputs().empty() &&
        instruction->Input(0)->ToString() == buffer) {
      return absl::StrCat(" in line ", instruction->source_line());
    }
  }
  return "";
}

// How a buffer would need less.
std::string CoreMemoryMapper::DescribeLimits(
    const ProgramBuffer& buffer) const {
  if (buffer.type == IO_LUT) {
    return absl::StrCat(". The table ", buffer.name,
                        " has an entry for each index: and t0 <- t0, 255 "
                        "limits them",
                        DescribeMorePartitions(buffer));
  }
  if (buffer.type != IO_LOCAL) return "";
  if (HasLaneSums(buffer.name)) return absl::StrCat(". ", kFewerSums);
  return absl::StrCat(". The memory ", buffer.name,
                      " has an element for each index: and st0 <- st0, 15 "
                      "limits them");
}

// Every memory is filled from its end.
util::Status CoreMemoryMapper::PlaceTypes() {
  const auto reserved = [this](const char* property) {
    return GetReservedEntries(*program_, property);
  };
  vector_top_ =
      processor_.private_memory_entries - reserved(kReserveSpillEntries);
  sheet_total_ = GetAvailableSheetEntries(processor_, *program_, options_);
  sheet_top_ = sheet_total_ - reserved(kReserveSheetEntries);
  int32_t scalar_top = ScalarEntries() - reserved(kReserveScalarEntries);
  for (int32_t type = 0; type < kProgramBufferTypes; ++type) {
    int32_t* const top = type == IO_INPUT       ? &sheet_top_
                         : type == IO_CONSTANTS ? &scalar_top
                                                : &vector_top_;
    // The shared vector memory isn't checked here. Its top may sink below the sheets, which
    // ReserveSheetsForSpills resolves or refuses.
    if (top != &vector_top_ && *top < usage_[type]) {
      return util::MakeInvalidArgumentStatus()
             << "No memory for " << static_cast<ProgramBufferType>(type)
             << " buffers of " << program_->name()
             << ". Entries: " << DescribeUse()
             << (type == IO_CONSTANTS
                     ? ". A table for ldc has one for each index: and st0 <- "
                       "st0, 15 limits them"
                     : "");
    }
    bases_[type] = *top - usage_[type];
    if (top == &vector_top_) vector_top_ = bases_[type];
    if (ShowsDebugOutput()) {
      std::cout << "Type " << type << ": " << bases_[type] << "\n";
    }
  }
  return util::OkStatus();
}

// Where tables leave too little room, spilled registers take that of sheets.
util::Status CoreMemoryMapper::ReserveSheetsForSpills() {
  // Sheets lie below and buffers above, so this is the gap between them. It is negative where they
  // overlap.
  const int32_t free_entries = vector_top_ - sheet_total_;
  int32_t reservation = 0;
  if (free_entries < kSpillEntries) {
    // What sheets and spills can divide among themselves. If even giving up all sheets doesn't
    // cover the overlap, the buffers are too large.
    const int32_t total_free = sheet_top_ + free_entries;
    if (total_free < 0) {
      util::StatusBuilder error = util::MakeInvalidArgumentStatus();
      error << "More vector memory was reserved than available. Entries: "
            << DescribeUse();
      for (const ProgramBuffer& buffer : program_->buffers()) {
        error << DescribeLimits(buffer);
      }
      return error;
    }
    if (processor_.private_memory_entries > 4 * total_free) {
      LOG(INFO) << "more than 3/4 of STP memory is reserver for for local "
                   "buffers; This may lead to register allocation failure!";
    }
    // Spills get 16 slots, or half of the room if that is less. With 100 entries for sheets and a
    // gap of 4, 12 move over and the gap becomes 16. With 10 and a gap of 4, 3 move and both have
    // 7.
    reservation =
        std::max(std::min(total_free / 2, kSpillEntries) - free_entries, 0);
  }
  // The three values describe the same border and must move together, or inputs would overlap the
  // spill slots.
  sheet_total_ -= reservation;
  sheet_top_ -= reservation;
  bases_[IO_INPUT] -= reservation;
  // Added to what the program already reserves, so an earlier request isn't lost.
  program_->SetOption(
      kReserveSheetAsSpill,
      GetReservedEntries(*program_, kReserveSheetAsSpill) + reservation);
  return util::OkStatus();
}

void CoreMemoryMapper::PlaceBuffers() {
  // A copy, because CountSheetSlots still needs the bases. Buffers of a type follow each other in
  // the program's order: from 200, one with 8 entries gets 200 and the next 208. One without
  // entries shares its address with the next.
  std::array<int32_t, kProgramBufferTypes> next = bases_;
  for (ProgramBuffer& buffer : program_->buffers()) {
    buffer.address = next[buffer.type];
    next[buffer.type] += static_cast<int32_t>(buffer.size);
    if (ShowsDebugOutput()) {
      std::cout << "Allocated " << buffer.name << " @ " << buffer.address;
    }
  }
}

// Input buffers fill the end of the sheet memory, so what lies below their base is free.
int32_t CoreMemoryMapper::CountSheetSlots() const { return bases_[IO_INPUT]; }

int32_t CoreMemoryMapper::CountSpillSlots() const {
  return vector_top_ - sheet_total_;
}

// Constants lie at the end, so everything below the lowest of their addresses is free. This needs
// the addresses from PlaceBuffers, and without constants the whole range counts.
int32_t CoreMemoryMapper::CountScalarSpillSlots() const {
  int64_t count = ScalarEntries();
  for (const ProgramBuffer& buffer : program_->buffers()) {
    if (buffer.type == IO_CONSTANTS) count = std::min(count, buffer.address);
  }
  return static_cast<int32_t>(count);
}

}  // namespace korvane::translation
