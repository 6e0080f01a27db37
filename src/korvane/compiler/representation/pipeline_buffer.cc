/*
 * Ties a buffer to the stages that write and read it and answers what depends on them. A
 * connection is recorded on both sides, in the buffer's lists and in the stage, and the Connect
 * and Disconnect methods change the two together. Whether the buffer is preloaded, partitioned or
 * physically addressed is looked up by name in the programs of the connected stages, so these must
 * be connected first. Sizes come from the mapping and the image region, for the whole buffer or
 * for one slice.
 */
#include "korvane/compiler/representation/pipeline_buffer.h"

#include <algorithm>
#include <utility>

#include "absl/strings/ascii.h"
#include "absl/strings/match.h"
#include "absl/strings/str_split.h"
#include "base/check.h"
#include "base/text_stream.h"
#include "korvane/compiler/common/line_buffer_util.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/compiler/representation/pipeline_util.h"
#include "korvane/interfaces/hardware/line_buffer_address.h"

namespace korvane {
namespace {

using Stages = std::vector<PipelineStage*>;

const char* KindText(PipelineBuffer::Kind kind) {
  switch (kind) {
    case PipelineBuffer::INPUT_OUTPUT:
      return "INOUT";
    case PipelineBuffer::ACCUMULATOR:
      return "ACCUM";
    case PipelineBuffer::LUT:
      return "LUT";
    case PipelineBuffer::CONSTANTS:
      return "CONST";
    case PipelineBuffer::LOCAL:
      return "LOCAL";
    case PipelineBuffer::BLOCK_CONSTANTS:
      return "BLOCK_CONST";
    case PipelineBuffer::GROUP_LOCAL:
      return "GROUP_LOCAL";
    case PipelineBuffer::INSTRUCTION:
      return "INST";
  }
  return "";
}

bool HasDmaStage(const Stages& stages) {
  return std::any_of(
      stages.begin(), stages.end(),
      [](const PipelineStage* stage) { return stage->IsDmaStage(); });
}

const ProgramBuffer& FindProgramBuffer(const PipelineBuffer& buffer,
                                       const PipelineStage& stage) {
  const ProgramBuffer* const program_buffer =
      stage.program()->FindBuffer(buffer.program_buffer_name());
  CHECK(program_buffer != nullptr)
      << buffer.program_buffer_name() << " not found for " << stage;
  return *program_buffer;
}

// Whether the program's processor has no room for the buffer in its own memory.
bool IsLeftOut(const PipelineBuffer& local, const PipelineStage& stage) {
  if (stage.IsDmaStage()) return false;
  const ProgramBuffer* const buffer =
      stage.program()->FindBuffer(local.program_buffer_name());
  // A size of 0 alone could also mean an empty buffer. With min_z 0 and max_z 3 it means left out;
  // with max_z -1 there is nothing to place.
  return buffer != nullptr && buffer->size == 0 &&
         buffer->max_z >= buffer->min_z;
}

// " __in : 2:4" has three fields.
std::vector<std::string> SplitOptionEntry(const std::string& entry) {
  std::vector<std::string> fields;
  // Blank fields are dropped, so "__in::4" gives two fields, and an entry of blanks and colons
  // gives none.
  for (const absl::string_view field :
       absl::StrSplit(entry, ':', absl::SkipWhitespace())) {
    fields.emplace_back(absl::StripAsciiWhitespace(field));
  }
  return fields;
}

}  // namespace

// Buffer 3 gets the node name "buffer3", which tells clones apart that share a program buffer
// name.
PipelineBuffer::PipelineBuffer(int32_t buffer_id,
                               std::string program_buffer_name, Kind kind)
    : PipelineNode("buffer" + std::to_string(buffer_id)),
      buffer_id_(buffer_id),
      program_buffer_name_(std::move(program_buffer_name)),
      kind_(kind) {}

std::string PipelineBuffer::ToString() const {
  base::TextStream text;
  text << name() << "(" << program_buffer_name_ << ")[" << KindText(kind_)
       << ":" << image_region() << ",(" << component_range_.start << ":"
       << component_range_.end << ")," << mapping_.size << ", bytes "
       << SizeInBytes() << "][Padding: " << padding_.method << "("
       << padding_.value_or_period << ")" << padding_.padding_region << "]";
  return text.str();
}

bool PipelineBuffer::HasWriter(const PipelineStage* stage) const {
  return Contains(writers_, stage);
}

bool PipelineBuffer::HasReader(const PipelineStage* stage) const {
  return Contains(readers_, stage);
}

bool PipelineBuffer::HasDmaWriter() const { return HasDmaStage(writers_); }

bool PipelineBuffer::HasDmaReader() const { return HasDmaStage(readers_); }

// DMA stages that skip configuration give way to another writer. With such a stage first and a
// compute stage second, the latter is taken; two different writers that don't skip are fatal. If
// all of them skip, the first is returned.
PipelineStage* PipelineBuffer::GetUniqueWriter() const {
  CHECK(!writers_.empty()) << "No writer for buffer " << program_buffer_name_;
  PipelineStage* unique_writer = writers_.front();
  for (PipelineStage* writer : writers_) {
    if (writer == unique_writer || writer->IsSkipConfigureDmaStage()) continue;
    CHECK(unique_writer->IsSkipConfigureDmaStage())
        << "Multiple writers found that are not skipped dma stages. "
        << program_buffer_name_;
    unique_writer = writer;
  }
  return unique_writer;
}

PipelineStage* PipelineBuffer::GetUniqueReader() const {
  CHECK_EQ(1u, readers_.size())
      << "Non-unique reader for buffer " << program_buffer_name_;
  return readers_.front();
}

// The rank by stage id, whatever the order of connecting: of readers with the ids 7, 2 and 5,
// stage 5 has index 1. Connecting or removing a reader with a lower id shifts it.
int32_t PipelineBuffer::ReaderIndex(const PipelineStage* reader) const {
  CHECK(HasReader(reader)) << "Cannot find reader " << reader->name() << " in "
                           << name();
  return static_cast<int32_t>(std::count_if(
      readers_.begin(), readers_.end(), [reader](const PipelineStage* other) {
        return other->stage_id() < reader->stage_id();
      }));
}

// Both sides must know of the connection, so use this rather than AddWriter alone.
void PipelineBuffer::ConnectWriter(PipelineStage* stage) {
  stage->AddOutputBuffer(this);
  AddWriter(stage);
}

void PipelineBuffer::ConnectReader(PipelineStage* stage) {
  stage->AddInputBuffer(this);
  AddReader(stage);
}

void PipelineBuffer::DisconnectWriter(PipelineStage* stage) {
  stage->RemoveOutputBuffer(this);
  RemoveWriter(stage);
}

void PipelineBuffer::DisconnectReader(PipelineStage* stage) {
  stage->RemoveInputBuffer(this);
  RemoveReader(stage);
}

// Changes the buffer's side only; DisconnectWriter also takes the buffer from the stage.
void PipelineBuffer::RemoveWriter(PipelineStage* stage) {
  CHECK(Remove(stage, &writers_)) << stage->name() << " writes no " << name();
}

void PipelineBuffer::RemoveReader(PipelineStage* stage) {
  CHECK(Remove(stage, &readers_)) << stage->name() << " reads no " << name();
}

const ProgramBuffer& PipelineBuffer::GetProgramBuffer(
    const PipelineStage* reader) const {
  CHECK(HasReader(reader)) << *this;
  return FindProgramBuffer(*this, *reader);
}

const ProgramBuffer& PipelineBuffer::GetWriterProgramBuffer(
    const PipelineStage* writer) const {
  CHECK(HasWriter(writer)) << *this;
  return FindProgramBuffer(*this, *writer);
}

// The first compute reader sets the parameters and the others must agree. DMA readers aren't
// asked; without compute readers the default is returned.
base::PartitionParameters PipelineBuffer::GetPartitionParameters() const {
  std::optional<base::PartitionParameters> parameters;
  for (const PipelineStage* reader : readers_) {
    if (reader->IsDmaStage()) continue;
    const ProgramBuffer& buffer = GetProgramBuffer(reader);
    if (!parameters.has_value()) parameters = buffer.partition_parameters;
    CHECK(*parameters == buffer.partition_parameters) << *this;
  }
  return parameters.value_or(base::PartitionParameters());
}

// Only a buffer that a DMA stage fills can be preloaded. Its readers must all be programs, and the
// last one is asked for the flag. Readers without a writer are fatal in GetUniqueWriter.
bool PipelineBuffer::IsPreloaded() const {
  if (readers_.empty() || !GetUniqueWriter()->IsDmaStage()) return false;
  CHECK(!HasDmaReader()) << *this;
  return GetProgramBuffer(readers_.back()).is_preloaded;
}

// All programs that touch the buffer must address it in the same way; a mix is fatal. DMA stages
// have no say, so with only those the answer is false.
bool PipelineBuffer::UsesPhysicalAddressing() const {
  bool has_physical = false, has_abstract = false;
  const auto look_at = [&](const ProgramBuffer& buffer) {
    (buffer.element.Has(INSTRUCTION_MODIFIER_phys) ? has_physical
                                                   : has_abstract) = true;
  };
  for (const PipelineStage* writer : writers_) {
    if (writer->IsComputeStage()) look_at(GetWriterProgramBuffer(writer));
  }
  for (const PipelineStage* reader : readers_) {
    if (reader->IsComputeStage()) look_at(GetProgramBuffer(reader));
  }
  CHECK(!has_physical || !has_abstract) << *this;
  return has_physical;
}

// Writers come before readers, and the first matching entry wins. For the buffer "__in", the entry
// " __in : 2:4" gives "__in", "2" and "4". The name in the entry need only be a prefix, so it fits
// a buffer "__in2" as well. Empty if nothing matches.
std::vector<std::string> PipelineBuffer::FindOption(
    std::string_view option) const {
  for (const Stages* stages : {&writers_, &readers_}) {
    for (const PipelineStage* stage : *stages) {
      if (stage->IsDmaStage() ||
          !stage->program()->properties().HasStringProperty(option)) {
        continue;
      }
      for (const std::string& entry :
           stage->program()->properties().GetStringProperty(option)) {
        std::vector<std::string> fields = SplitOptionEntry(entry);
        if (!fields.empty() &&
            absl::StartsWith(program_buffer_name_, fields.front())) {
          return fields;
        }
      }
    }
  }
  return {};
}

void PipelineBuffer::set_preferred_mapping(const LineBufferMapping& mapping) {
  mapping_ = mapping;
  // Resized after the mapping is stored, so that the number of slices is the new one.
  ResizeMappedIpuNodes(num_slices());
}

void PipelineBuffer::SetSlices(int32_t id_width, int32_t id_lsb) {
  mapping_.address.slice_id_width = id_width;
  mapping_.address.slice_id_lsb = id_lsb;
  ResizeMappedIpuNodes(num_slices());
}

bool PipelineBuffer::RequiresLineBuffer() const {
  switch (kind_) {
    case INPUT_OUTPUT:
      // A lone writer combined with the lone reader is the one case that needs no line buffer. The
      // counts are tested first, as front() needs an element.
      return writers_.size() != 1 || readers_.size() != 1 ||
             !Contains(writers_.front()->combined_stages(), readers_.front());
    case ACCUMULATOR:
    case GROUP_LOCAL:
      return true;
    case LUT:
    case CONSTANTS:
    case BLOCK_CONSTANTS: {
      if (writers_.empty()) return false;
      const bool is_computed = std::any_of(
          writers_.begin(), writers_.end(),
          [](const PipelineStage* stage) { return stage->IsComputeStage(); });
      // Past this test the buffer is filled by DMA stages and read by programs only, so
      // readers_.back() exists and has a program to ask. Such a buffer needs a line buffer only if
      // that program streams it.
      if (readers_.empty() || is_computed || HasDmaReader()) return true;
      const ProgramBuffer* const buffer =
          readers_.back()->program()->FindBuffer(program_buffer_name_);
      return buffer != nullptr && buffer->IsStreamed();
    }
    case LOCAL:
      // One reader without room for the buffer is enough.
      return std::any_of(readers_.begin(), readers_.end(),
                         [this](const PipelineStage* reader) {
                           return IsLeftOut(*this, *reader);
                         });
    case INSTRUCTION:
      return false;
  }
  LOG(FATAL) << "Unreachable code " << static_cast<int32_t>(kind_);
  return false;
}

// Unlike SizeInBytes, this doesn't test whether region and components are valid. 640 x 480 with 3
// components gives 921600.
int64_t PipelineBuffer::NumElements() const {
  return image_region().GetWidth() * image_region().GetHeight() *
         component_range_.GetLength();
}

int64_t PipelineBuffer::SizeInBytes() const {
  return RegionSizeInBytes(image_region());
}

int64_t PipelineBuffer::SliceSizeInBytes(int32_t slice_id) const {
  return RegionSizeInBytes(SliceRegion(slice_id));
}

// Doesn't go through RegionSizeInBytes, so an invalid region isn't turned into 0 here.
int64_t PipelineBuffer::SliceFbSizeInBytes(int32_t slice_id) const {
  return SlidingBufferFbSizeInBytes(mapping_.size, SliceRegion(slice_id),
                                    component_range_);
}

int64_t PipelineBuffer::RegionSizeInBytes(
    const base::ImageRegion& region) const {
  // The size is 0 while the region or the components aren't valid, so ToString can ask for it on
  // an unfinished buffer. A constant mapping needs no component range.
  const bool has_components =
      component_range_.IsValid() ||
      mapping_.size.type == common::hardware::MAPPING_CONSTANT;
  if (!region.IsValid() || !has_components) return 0;
  return LineBufferSizeInBytes(mapping_.size, region, component_range_);
}

// Slices count from 0: with two of them, a slice_id of 2 is already fatal.
base::ImageRegion PipelineBuffer::SliceRegion(int32_t slice_id) const {
  CHECK(slice_id >= 0 && slice_id < num_slices()) << *this;
  return common::hardware::MapBufferRegionToSlice(mapping_.address,
                                                  image_region(), slice_id);
}

}  // namespace korvane
