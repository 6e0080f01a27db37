#ifndef KORVANE_COMPILER_REPRESENTATION_PROGRAM_BUFFER_H_
#define KORVANE_COMPILER_REPRESENTATION_PROGRAM_BUFFER_H_

#include <cstdint>
#include <ostream>
#include <string>
#include <string_view>

#include "korvane/base/image_region.h"
#include "korvane/base/partition_parameters.h"
#include "korvane/base/range.h"
#include "korvane/compiler/representation/isa_enums.h"
#include "korvane/compiler/representation/line_buffer_mapping.h"
#include "util/task/status.h"

namespace korvane {

class Instruction;
class Operand;

// What a buffer is to the program that declares it.
enum ProgramBufferType : int32_t {
  IO_INPUT = 0,
  IO_OUTPUT = 1,
  IO_LUT = 2,
  IO_CONSTANTS = 3,
  IO_ACCUMULATOR = 4,  // Read and written.
  IO_LOCAL = 5,
  IO_BLOCK_CONSTANTS = 6,
  IO_GROUP_LOCAL = 7,  // Shared by the lanes of a group.
};
inline constexpr int32_t kProgramBufferTypes = 8;

// "IN"
std::ostream& operator<<(std::ostream& stream, ProgramBufferType type);

// How many buffer elements the program goes on with each position. The number
// may come from a parameter that is only known when the program runs, clamped
// to a range that the compiler knows.
class ScaleFactor {
 public:
  void Set(int32_t scale);
  // Reads it from this buffer, and takes the least one for what is smaller.
  void BindBuffer(std::string_view buffer_name, int32_t least = 1);
  // The same, as an instruction computes it: an ldc with min and max behind it.
  void BindProducer(const Instruction* producer);

  bool is_late_bound() const { return is_late_bound_; }
  const std::string& buffer_name() const { return buffer_name_; }
  int32_t min() const { return min_; }
  int32_t GetMax() const;

  // For a copy of the program, which has no such operand.
  void ClearBufferOperand() { buffer_operand_ = nullptr; }

 private:
  bool is_late_bound_ = false;
  int32_t min_ = 0;
  int32_t max_ = 0;
  const Operand* buffer_operand_ = nullptr;  // What the ldc reads.
  std::string buffer_name_;
};

// What a program's positions along one axis have to do with a buffer's
// elements. At position p it uses the elements from
//
//   (scale * p + min_offset) / divisor
//
// to the same with max_offset, all rounded down.
struct BufferAxis {
  // Both ends belong to it.
  struct Span {
    int64_t first;
    int64_t last;
  };

  // The elements that these positions use.
  Span AccessedBy(const Span& positions) const;
  // What an output writes, which may be less than it uses.
  Span WrittenBy(const Span& positions) const;
  // The positions that use, or write, these elements.
  Span PositionsAccessing(const Span& elements) const;
  Span PositionsWriting(const Span& elements) const;
  int32_t FirstElementAt(int64_t position) const;
  int32_t PositionOf(int64_t element) const;

  void AddWriteOffsets(int64_t first, int64_t last);
  // Makes the offsets multiples of the divisor.
  void AlignOffsets();

  // Those that one position writes.
  Span EffectiveWriteOffsets() const;

  int64_t scale = 1;
  int64_t divisor = 1;
  int64_t min_offset = 0;
  int64_t max_offset = 0;
  base::Range write_offsets;  // Empty if it writes one element for each step.
  ScaleFactor run_time_scale;
};

struct BufferSize {
  int32_t width;
  int32_t height;
};

// A buffer that a program declares, as in
//
//   .buffer __in IN[0].b16 2/1:1/1 [0..1][0..0][0..0][0..-1][0..-1] 0 1 16
//
// Fill in the fields, then call Init().
struct ProgramBuffer {
  // Why the fields make no buffer, if they don't. For buffers from outside.
  util::Status Validate() const;
  // Completes a valid buffer: aligned offsets, and what follows from the type.
  void Init();
  // Adds what a second declaration of the buffer says. An input that is also an
  // output becomes an accumulator.
  void Merge(const ProgramBuffer& other);
  // Both must be 1, 2, 4 or 8.
  void SetLutLayout(int32_t partitions, int32_t granularity);

  // Whether it holds an image, which passes through while the program runs.
  bool IsStreamed() const { return type == IO_INPUT || IsOutputType(); }
  bool IsOutputType() const {
    return type == IO_OUTPUT || type == IO_ACCUMULATOR;
  }
  // Whether lanes have to look for their elements: the program goes on by a
  // fraction that is no whole number of elements, or by a very small one.
  bool IsFractional() const;

  // The elements that the program uses for these positions.
  base::ImageRegion AccessedRegion(const base::ImageRegion& positions) const;
  base::ImageRegion AccessedRegionForImage(int32_t width, int32_t height) const;
  base::ImageRegion WrittenRegion(const base::ImageRegion& positions) const;
  // The positions for which it uses these elements.
  base::ImageRegion IterationRangeForAccessedRegion(
      const base::ImageRegion& elements) const;
  base::ImageRegion IterationRangeForWrittenRegion(
      const base::ImageRegion& elements) const;

  BufferSize IterationSizeOfOutput(const BufferSize& elements) const;
  BufferSize BufferSizeOfIteration(const BufferSize& positions) const;
  BufferSize RoundSizeToBlocks(const BufferSize& elements) const;
  BufferSize FractionalInputSize(const BufferSize& positions) const;

  // Elements lie in blocks of scale.x by scale.y.
  struct ElementPlace {
    int64_t address;
    int64_t block_x;
    int64_t block_y;
  };
  ElementPlace ElementAddress(int64_t x_offset, int64_t y_offset,
                              int64_t component) const;
  // The place among all elements that one position can use.
  int64_t LinearIndex(int64_t x_offset, int64_t y_offset,
                      int64_t component) const;

  bool SameRatio(const ProgramBuffer& other) const;
  bool SameGeometry(const ProgramBuffer& other) const;
  // Whether only names and places differ. How much of each image the program
  // accesses doesn't matter.
  bool HasSameConfigurations(const ProgramBuffer& other) const;

  // For logs. The operator below prints the declaration.
  std::string DebugString() const;

  std::string name;
  ProgramBufferType type = IO_INPUT;
  InstructionModifiers element;  // Its type.
  int32_t element_width = 16;    // In bits.
  int64_t type_index = -1;       // Among the program's buffers of its type.
  BufferAxis x;
  BufferAxis y;
  int64_t min_z = 0;
  int64_t max_z = 0;
  int64_t address = -1;
  int64_t size = -1;  // In elements.

  LineBufferMapping line_buffer;

  bool is_indexed_dynamically = false;
  // Loaded before the program runs.
  bool is_preloaded = false;
  base::PartitionParameters partition_parameters;
  int32_t partition_minimum_size = 0;

  // What the pipeline says about the stage's reads and writes.
  struct PipelineAccess {
    base::ImageRegion region;
    int32_t min_iteration = 0;
  };
  PipelineAccess input_access;
  PipelineAccess output_access;
};

std::ostream& operator<<(std::ostream& stream, const ProgramBuffer& buffer);

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_PROGRAM_BUFFER_H_
