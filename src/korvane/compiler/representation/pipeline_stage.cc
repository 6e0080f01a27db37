/*
 * Implements one step of a pipeline: either a compute stage that points to a program, or a DMA
 * stage that owns a transfer operation. Whether there is an operation decides the kind, and the
 * accessors of each kind check it. Stages know each other only through buffers, so neighbours are
 * found by going from a stage to its buffers and on to their writers or readers. All step
 * calculations start from Stride(), which hides the difference between the two kinds.
 */
#include "korvane/compiler/representation/pipeline_stage.h"

#include <algorithm>
#include <set>
#include <utility>

#include "base/check.h"
#include "base/text_stream.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_util.h"

namespace korvane {
namespace {

using Buffers = std::vector<PipelineBuffer*>;
using Stages = std::vector<PipelineStage*>;

// If several buffers have the same program name, the one that was connected first wins.
PipelineBuffer* FindByName(const Buffers& buffers, std::string_view name) {
  const auto found = std::find_if(
      buffers.begin(), buffers.end(), [name](const PipelineBuffer* buffer) {
        return buffer->program_buffer_name() == name;
      });
  return found == buffers.end() ? nullptr : *found;
}

bool HasImage(const Buffers& buffers) {
  return std::any_of(
      buffers.begin(), buffers.end(),
      [](const PipelineBuffer* buffer) { return buffer->IsImage(); });
}

// The result also serves as the list of stages already met, across calls: a stage found through
// one buffer isn't added again through the next. The order is that of the first meeting.
void AddOthers(const Stages& stages, const PipelineStage* self,
               Stages* result) {
  for (PipelineStage* stage : stages) {
    if (stage != self && !Contains(*result, stage)) result->push_back(stage);
  }
}

// Whether `next` leads from one stage to the other. Pipelines may have cycles.
bool LeadsTo(Stages (PipelineStage::*next)() const, const PipelineStage* from,
             const PipelineStage* to) {
  // Marking what was seen ends the search in a cycle, where it would otherwise go round forever.
  std::set<const PipelineStage*> seen = {from};
  std::vector<const PipelineStage*> pending = {from};
  while (!pending.empty()) {
    const PipelineStage* const stage = pending.back();
    pending.pop_back();
    for (const PipelineStage* neighbour : (stage->*next)()) {
      // Tested before `seen`, so a stage can lead to itself: in a -> b -> a the search from a
      // comes back to a and returns true. A stage that merely reads its own output doesn't count,
      // because the neighbour lists leave the stage itself out.
      if (neighbour == to) return true;
      if (seen.insert(neighbour).second) pending.push_back(neighbour);
    }
  }
  return false;
}

}  // namespace

PipelineStage::PipelineStage(int32_t stage_id, Program* program)
    : PipelineNode("stage" + std::to_string(stage_id)),
      stage_id_(stage_id),
      program_(program) {
  // Without an operation the stage counts as a compute stage, and Stride() and the name would then
  // go through a null program.
  CHECK(program != nullptr) << name();
}

PipelineStage::PipelineStage(int32_t stage_id,
                             std::unique_ptr<DmaOperation> operation)
    : PipelineNode("stage" + std::to_string(stage_id)),
      stage_id_(stage_id),
      dma_operation_(std::move(operation)) {
  // A null operation would turn this silently into a compute stage without a program.
  CHECK(dma_operation_ != nullptr) << name();
}

// Reads the program's name and block size, so a compute stage can't be printed after
// ForgetProgram().
std::string PipelineStage::ToString() const {
  const Pixels stride = Stride();
  base::TextStream text;
  text << name() << "(" << program_or_operation_name() << ")"
       << (IsDmaStage() ? "[DMA:" : "[COMPUTE:") << image_region()
       << "], stride " << stride.x << ":" << stride.y;
  if (IsComputeStage() && program_->HasStartAddressAlignment()) {
    const StartAddressAlignment alignment =
        program_->GetStartAddressAlignment();
    text << ", align " << alignment.x << ":" << alignment.y << "/"
         << alignment.x_offset << ":" << alignment.y_offset;
  }
  // The split is shown only for a transfer that has a buffer of its own and a positive split
  // width.
  if (IsDmaStage() && dma_operation_->buffer.has_value() &&
      dma_operation_->split_width > 0) {
    text << ", split " << dma_operation_->split_width << ":"
         << dma_operation_->split_boundary;
  }
  return text.str();
}

Program* PipelineStage::program() const {
  CHECK(!IsDmaStage()) << name();
  return program_;
}

void PipelineStage::ReplaceProgram(std::unique_ptr<Program> program) {
  // The parameter hides the method, hence `this->`. The method's check stops a DMA stage before
  // anything is deleted. Pointers obtained earlier from program() dangle from here on.
  delete this->program();
  program_ = program.release();
}

DmaOperation* PipelineStage::dma_operation() const {
  CHECK(IsDmaStage()) << name();
  return dma_operation_.get();
}

const std::string& PipelineStage::program_or_operation_name() const {
  return IsDmaStage() ? dma_operation_->name : program_->name();
}

int32_t PipelineStage::mipi_interface() const {
  CHECK(IsMipiDmaStage()) << name();
  return *mipi_interface_;
}

void PipelineStage::set_mipi_interface(int32_t index) {
  CHECK(IsDmaStage()) << name();
  // Having a value is what makes IsMipiDmaStage() true, so this call also changes how the stage is
  // classified.
  mipi_interface_ = index;
}

bool PipelineStage::HasInputBuffer(const PipelineBuffer* buffer) const {
  return Contains(inputs_, buffer);
}

bool PipelineStage::HasOutputBuffer(const PipelineBuffer* buffer) const {
  return Contains(outputs_, buffer);
}

PipelineBuffer* PipelineStage::FindInputBufferByName(
    std::string_view name) const {
  return FindByName(inputs_, name);
}

PipelineBuffer* PipelineStage::FindOutputBufferByName(
    std::string_view name) const {
  return FindByName(outputs_, name);
}

bool PipelineStage::HasImageInputBuffer() const { return HasImage(inputs_); }

bool PipelineStage::HasImageOutputBuffer() const { return HasImage(outputs_); }

void PipelineStage::RemoveInputBuffer(PipelineBuffer* buffer) {
  // Remove() takes out every occurrence and reports whether there was one. It may stand inside
  // CHECK because CHECK is evaluated in all builds.
  CHECK(Remove(buffer, &inputs_)) << name() << " reads no " << buffer->name();
}

void PipelineStage::RemoveOutputBuffer(PipelineBuffer* buffer) {
  CHECK(Remove(buffer, &outputs_)) << name() << " writes no " << buffer->name();
}

// Replaces the whole map, so dependencies refined earlier are lost, and buffers connected later
// aren't in it. With inputs __a and __b and output __c the result is __c -> {__a, __b}. A merged
// stage is refused.
void PipelineStage::InitializeBufferDependencies() {
  CHECK(!is_merged_) << name();
  std::vector<std::string> inputs;
  for (const PipelineBuffer* input : inputs_) {
    inputs.push_back(input->program_buffer_name());
  }
  BufferDependencies::Map dependencies;
  for (const PipelineBuffer* output : outputs_) {
    dependencies[output->program_buffer_name()] = inputs;
  }
  buffer_dependencies_ = BufferDependencies(std::move(dependencies));
}

std::vector<PipelineBuffer*> PipelineStage::GetInputBuffersOf(
    const PipelineBuffer& output) const {
  Buffers inputs;
  const BufferDependencies::Map& map = buffer_dependencies_.map();
  const auto found = map.find(output.program_buffer_name());
  // An output without an entry needs no inputs and isn't an error. An entry that names an input
  // which isn't connected ends the process below.
  if (found == map.end()) return inputs;
  for (const std::string& input : found->second) {
    PipelineBuffer* const buffer = FindInputBufferByName(input);
    CHECK(buffer != nullptr) << name() << " reads no " << input;
    inputs.push_back(buffer);
  }
  return inputs;
}

Stages PipelineStage::ProducerStages() const {
  Stages producers;
  for (const PipelineBuffer* input : inputs_) {
    AddOthers(input->writers(), this, &producers);
  }
  return producers;
}

Stages PipelineStage::ConsumerStages() const {
  Stages consumers;
  for (const PipelineBuffer* output : outputs_) {
    AddOthers(output->readers(), this, &consumers);
  }
  return consumers;
}

bool PipelineStage::DependsOn(const PipelineStage* other) const {
  return LeadsTo(&PipelineStage::ProducerStages, this, other);
}

bool PipelineStage::FeedsInto(const PipelineStage* other) const {
  return LeadsTo(&PipelineStage::ConsumerStages, this, other);
}

Buffers PipelineStage::OutputBuffersReadBy(const PipelineStage* reader) const {
  Buffers buffers;
  for (PipelineBuffer* output : outputs_) {
    if (output->HasReader(reader)) buffers.push_back(output);
  }
  return buffers;
}

void PipelineStage::CombineWith(PipelineStage* other) {
  // The link is kept on both sides, so both lists are checked before either changes. Combining the
  // same pair twice ends the process, whichever stage is asked.
  CHECK(!Contains(combined_stages_, other)) << *this << ", " << *other;
  CHECK(!Contains(other->combined_stages_, this)) << *this << ", " << *other;
  combined_stages_.push_back(other);
  other->combined_stages_.push_back(this);
}

Pixels PipelineStage::Stride() const {
  if (IsDmaStage()) return dma_operation_->stride;
  const TraversalMethod& method = program_->traversal_method();
  // One step of a program covers one block of its traversal.
  return {method.block_width, method.block_height};
}

TraversalMethod PipelineStage::GetTraversalMethod() const {
  if (IsComputeStage()) return program_->traversal_method();
  // A transfer is treated like a program that goes over the image in raster order with blocks of
  // its stride.
  return {TraversalMethod::FIXED_RASTER_SCAN, Stride().x, Stride().y};
}

// Rounds up, so the last step may reach past the edge: a width of 100 with a stride of 16 gives 7
// steps, of which the last has only 4 columns inside the region.
Pixels PipelineStage::IterationCount() const {
  const Pixels stride = Stride();
  return {static_cast<int32_t>(
              base::CeilOfRatio(image_region().GetWidth(), stride.x)),
          static_cast<int32_t>(
              base::CeilOfRatio(image_region().GetHeight(), stride.y))};
}

base::ImageRegion PipelineStage::FirstIterationRegion() const {
  const Pixels stride = Stride();
  // Region bounds are inclusive, hence the -1: from left 0 a stride of 16 covers columns 0 to 15.
  // The region isn't cut to the image, so it can be larger than a small image.
  return {image_region().left, image_region().left + stride.x - 1,
          image_region().top, image_region().top + stride.y - 1};
}

BufferSize PipelineStage::IterationSizeInBuffer(
    const PipelineBuffer& buffer) const {
  const Pixels stride = Stride();
  // A transfer covers as much of the buffer as its stride. A program may scale its accesses, so
  // there the size comes from its own declaration of the buffer.
  if (IsDmaStage()) return {stride.x, stride.y};
  const ProgramBuffer* const program_buffer =
      program_->FindBuffer(buffer.program_buffer_name());
  CHECK(program_buffer != nullptr)
      << buffer.program_buffer_name() << " not found for " << *this;
  return program_buffer->BufferSizeOfIteration({stride.x, stride.y});
}

bool PipelineStage::IsInputBufferImplicitlyUpdated(
    const PipelineBuffer* input) const {
  CHECK(HasInputBuffer(input)) << *this;
  if (IsDmaStage()) return true;
  const ProgramProperties& properties = program_->properties();
  // The property is a list of buffer names. A program without it updates none of its inputs
  // implicitly.
  return properties.HasStringProperty(kImplicitUpdateInputBufferList) &&
         Contains(properties.GetStringProperty(kImplicitUpdateInputBufferList),
                  input->program_buffer_name());
}

}  // namespace korvane
