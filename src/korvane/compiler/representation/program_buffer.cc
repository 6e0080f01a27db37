/*
 * Works out which elements of a buffer a program touches at given positions, and the reverse.
 * BufferAxis does the integer arithmetic for one axis; ProgramBuffer runs it for columns and rows
 * and joins the two spans into a region. Init checks and completes the filled-in fields and copies
 * the declared scale into run_time_scale. A scale that comes from a parameter is bound after that,
 * because Set refuses one that is already bound; Merge runs Init again and so has the same limit.
 */
#include "korvane/compiler/representation/program_buffer.h"

#include <algorithm>
#include <iterator>
#include <limits>

#include "base/check.h"
#include "base/text_stream.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/program.h"

namespace korvane {
namespace {

using Span = BufferAxis::Span;

struct TypeProperties {
  const char* name;
  bool is_preloaded;
};

// Indexed by ProgramBufferType, so the rows must stand in the order of the enum. The assertion
// below catches a missing row, but not two that are swapped.
constexpr TypeProperties kTypes[] = {
    {"IN", false},         {"OUT", false},       {"LUT", true},
    {"CONST", true},       {"ACCUM", false},     {"LOCAL", true},
    {"BLOCK_CONST", true}, {"GROUP_LOCAL", true}};
static_assert(std::size(kTypes) == kProgramBufferTypes);

bool IsTypeValid(ProgramBufferType type) {
  return type >= 0 && type < kProgramBufferTypes;
}

Span PositionsFor(const BufferAxis& axis, const Span& elements,
                  const Span& offsets) {
  return {
      base::FloorOfRatio(axis.divisor * elements.first - offsets.first,
                         axis.scale),
      base::CeilOfRatio(axis.divisor * (elements.last + 1) - 1 - offsets.last,
                        axis.scale)};
}

Span Columns(const base::ImageRegion& region) {
  return {region.left, region.right};
}

Span Rows(const base::ImageRegion& region) {
  return {region.top, region.bottom};
}

base::ImageRegion MakeRegion(const Span& columns, const Span& rows) {
  return {columns.first, columns.last, rows.first, rows.last};
}

// A sheet generator repeats elements up to this often.
constexpr int64_t kMaxPositionsForElement = 32;

void CheckUsesFirstElementOnly(const BufferAxis& axis) {
  CHECK_EQ(axis.min_offset, 0);
  CHECK_EQ(axis.max_offset, 0);
}

// Two different streamed types mean that the image is both read and written. A local buffer that
// one side shares within a group is shared for both. Other pairs of different types end the
// program.
ProgramBufferType MergeTypes(const ProgramBuffer& a, const ProgramBuffer& b) {
  const auto is_local = [](ProgramBufferType type) {
    return type == IO_LOCAL || type == IO_GROUP_LOCAL;
  };
  if (a.type == b.type) return a.type;
  if (a.IsStreamed() && b.IsStreamed()) return IO_ACCUMULATOR;
  if (is_local(a.type) && is_local(b.type)) return IO_GROUP_LOCAL;
  LOG(FATAL) << "Invalid type change from " << static_cast<int32_t>(a.type)
             << " to " << static_cast<int32_t>(b.type) << ", " << a;
  return a.type;
}

// Offsets count in parts of an element, 1 / divisor each, so they can only be compared once the
// ratios are known to match.
void MergeAxis(const BufferAxis& from, BufferAxis* into) {
  CHECK_EQ(from.scale, into->scale);
  CHECK_EQ(from.divisor, into->divisor);
  into->min_offset = std::min(into->min_offset, from.min_offset);
  into->max_offset = std::max(into->max_offset, from.max_offset);
}

bool HaveSameRatio(const BufferAxis& a, const BufferAxis& b) {
  return a.scale == b.scale && a.divisor == b.divisor;
}

bool HaveSameOffsets(const BufferAxis& a, const BufferAxis& b) {
  return a.min_offset == b.min_offset && a.max_offset == b.max_offset;
}

// An empty range of write offsets, which ends one before it starts, is valid and selects the
// default of EffectiveWriteOffsets.
util::Status ValidateAxis(const BufferAxis& axis) {
  if (axis.scale < 1 || axis.divisor < 1) {
    return util::InvalidArgumentError("Scales and divisors must be positive");
  }
  if (axis.min_offset > axis.max_offset ||
      axis.write_offsets.end < axis.write_offsets.start - 1) {
    return util::InvalidArgumentError("Range that ends before it starts");
  }
  return util::OkStatus();
}

template <typename T>
void PrintRange(T first, T last, std::ostream& stream) {
  stream << "[" << first << ".." << last << "]";
}

// Whether it gives the low byte of a number with its sign.
bool ExtendsByte(const Instruction& instruction) {
  // BindProducer steps over both shifts at once and relies on the null check here for the first
  // step.
  if (instruction.Opcode() != OPCODE_shr || !instruction.IsConstantInt(1, 8)) {
    return false;
  }
  const Instruction* const shift = instruction.Input(0)->producer();
  return shift != nullptr && shift->Opcode() == OPCODE_shl &&
         shift->IsConstantInt(1, 8);
}

}  // namespace

// Init prints a buffer that Validate refuses, perhaps for this very type, so a number outside the
// table must not become an index.
std::ostream& operator<<(std::ostream& stream, ProgramBufferType type) {
  return stream << (IsTypeValid(type) ? kTypes[type].name : "");
}

void ScaleFactor::Set(int32_t scale) {
  CHECK(!is_late_bound_) << buffer_name_;
  CHECK_NE(scale, 0);
  min_ = max_ = scale;
}

// Leaves max_ as it was: the declared scale if Set ran before, else 0, which GetMax refuses.
// Binding again must name the same buffer and replaces the lower limit.
void ScaleFactor::BindBuffer(std::string_view buffer_name, int32_t least) {
  if (is_late_bound_) {
    CHECK_EQ(buffer_name_, buffer_name) << "Conflicting buffer names";
  }
  is_late_bound_ = true;
  buffer_name_ = buffer_name;
  min_ = least;
}

// Walks back from the result to the ldc and narrows the limits at each min and max on the way.
// Besides these, only mov and the shifts that ExtendsByte knows may lie between. For an ldc
// followed by max 4 and min 32, it meets 32 first and then 4, which gives 4..32.
void ScaleFactor::BindProducer(const Instruction* producer) {
  constexpr char kNeeds[] =
      ". A scale that is only known when the program runs is the first word "
      "that ldc finds, with max and min behind it, which tell how small and "
      "how large it can be";
  CHECK(producer != nullptr) << "No number that an instruction gives" << kNeeds;
  const Instruction& scale = *producer;
  // Starting here keeps both limits within int32_t for the casts at the end: max can only fall,
  // min can only rise, and min <= max is checked.
  int64_t min = 1, max = std::numeric_limits<int32_t>::max();
  bool has_min = false, has_max = false;
  while (producer != nullptr && producer->Opcode() != OPCODE_ldc) {
    if (ExtendsByte(*producer)) {
      producer = producer->Input(0)->producer()->Input(0)->producer();
      continue;
    }
    const bool is_limit =
        producer->Opcode() == OPCODE_min || producer->Opcode() == OPCODE_max;
    CHECK(is_limit ? producer->HasConstantInput(1)
                   : producer->Opcode() == OPCODE_mov)
        << *producer << kNeeds;
    if (producer->Opcode() == OPCODE_min) {
      max = std::min(max, producer->ReadConstantInput(1));
      has_max = true;
    } else if (producer->Opcode() == OPCODE_max) {
      min = std::max(min, producer->ReadConstantInput(1));
      has_min = true;
    }
    producer = producer->Input(0)->producer();
  }
  // Both kinds of clamp must have appeared, or the starting values above would pass for limits.
  // Clamps that contradict each other, such as max 8 with min 4, fail too.
  const bool has_limits = has_min && has_max && min <= max;
  const bool is_first_word =
      producer != nullptr && producer->IsConstantInt(1, 0);
  CHECK(has_limits) << scale << kNeeds;
  CHECK(is_first_word) << scale << kNeeds;
  const Operand* const buffer = producer->Input(0);
  // A second call must find the same operand and limits. BindBuffer alone doesn't set
  // buffer_operand_, and ClearBufferOperand resets it, so matching by operand needs an earlier
  // call of this method.
  if (is_late_bound_) {
    CHECK(buffer == buffer_operand_ && min == min_ && max == max_)
        << "Two scales for one image, one of them in " << scale;
  }
  BindBuffer(
      producer->program()->GetBuffer(producer->ReadConstantInput(0)).name,
      static_cast<int32_t>(min));
  buffer_operand_ = buffer;
  max_ = static_cast<int32_t>(max);
}

int32_t ScaleFactor::GetMax() const {
  CHECK_GT(max_, 0);
  CHECK_LE(min_, max_);
  return max_;
}

Span BufferAxis::AccessedBy(const Span& positions) const {
  // Any scale within its limits may come.
  const int64_t least =
      run_time_scale.is_late_bound() ? run_time_scale.min() : scale;
  // The first end needs the smallest product and the last end the largest; below zero, the larger
  // scale gives the smaller product. With limits 1 and 4, positions -2..3 reach from 4 * -2 = -8
  // to 4 * 3 = 12, but positions 2..3 from 1 * 2 = 2 to 12. The declared scale serves as the upper
  // limit, so a late-bound one must not exceed it.
  const auto reach = [&](int64_t position, bool is_last) {
    return ((position < 0) == is_last ? least : scale) * position;
  };
  return {
      base::FloorOfRatio(reach(positions.first, false) + min_offset, divisor),
      base::FloorOfRatio(reach(positions.last, true) + max_offset, divisor)};
}

Span BufferAxis::WrittenBy(const Span& positions) const {
  const Span offsets = EffectiveWriteOffsets();
  return {base::FloorOfRatio(scale * positions.first + offsets.first, divisor),
          base::FloorOfRatio(scale * positions.last + offsets.last, divisor)};
}

// With scale 1 and offsets -1..1, both offsets clamp to 0 and elements 0..7 give positions 0..7.
// Unclamped, the first would be 0 + 1 = 1, and position 0 would be missing.
Span BufferAxis::PositionsAccessing(const Span& elements) const {
  // At the edges, neighbours that are missing leave no position out.
  return PositionsFor(*this, elements,
                      {std::max<int64_t>(min_offset, 0),
                       std::min<int64_t>(max_offset, scale - 1)});
}

Span BufferAxis::PositionsWriting(const Span& elements) const {
  return PositionsFor(*this, elements, EffectiveWriteOffsets());
}

int32_t BufferAxis::FirstElementAt(int64_t position) const {
  return static_cast<int32_t>(
      base::FloorOfRatio(scale * position + min_offset, divisor));
}

// With divisor 1, this is the last position whose window starts no later than the element. For
// scale 2 and min_offset -1, elements 3 and 4 both give 2, since position 2 starts at 3 and
// position 3 at 5.
int32_t BufferAxis::PositionOf(int64_t element) const {
  return static_cast<int32_t>(
      base::FloorOfRatio(divisor * element - min_offset, scale));
}

// Rounds outwards, so the divisor must be set first: with divisor 4, offsets 1..5 are added as
// 0..8.
void BufferAxis::AddWriteOffsets(int64_t first, int64_t last) {
  write_offsets.Union(
      {static_cast<int32_t>(base::FloorOfRatio(first, divisor) * divisor),
       static_cast<int32_t>(base::CeilOfRatio(last, divisor) * divisor)});
}

// Offsets that are already aligned stay as they are, which lets Merge run Init a second time.
void BufferAxis::AlignOffsets() {
  min_offset = base::FloorOfRatio(min_offset, divisor) * divisor;
  max_offset = base::CeilOfRatio(max_offset, divisor) * divisor;
}

// By default, a position writes as many elements as the program goes on by. With scale 3 and
// divisor 1 that is 0..2, so neighbours neither overlap nor leave gaps.
Span BufferAxis::EffectiveWriteOffsets() const {
  if (write_offsets.IsEmpty()) return {0, scale - 1};
  return {write_offsets.start, write_offsets.end};
}

util::Status ProgramBuffer::Validate() const {
  if (name.empty()) return util::InvalidArgumentError("Buffer without a name");
  if (!IsTypeValid(type)) {
    return util::InvalidArgumentError("Unknown type of buffer");
  }
  if (element_width < 1 || element_width > 64) {
    return util::InvalidArgumentError("Elements must have 1 to 64 bits");
  }
  if (max_z < min_z - 1) {
    return util::InvalidArgumentError("Range that ends before it starts");
  }
  for (const BufferAxis* axis : {&x, &y}) {
    const util::Status status = ValidateAxis(*axis);
    if (!status.ok()) return status;
  }
  return util::OkStatus();
}

void ProgramBuffer::Init() {
  const util::Status status = Validate();
  CHECK(status.ok()) << status << ": " << *this;
  for (BufferAxis* axis : {&x, &y}) {
    axis->AlignOffsets();
    axis->run_time_scale.Set(static_cast<int32_t>(axis->scale));
  }
  min_z = std::min<int64_t>(min_z, 0);
  is_preloaded = kTypes[type].is_preloaded;
  line_buffer.line_buffer_name = name;
}

// A pair of types that can't be merged fails before any field changes. A size defaults to -1, so
// the larger one keeps what either side knows. The layout of a LUT is dropped, and SetLutLayout
// has to be called again afterwards.
void ProgramBuffer::Merge(const ProgramBuffer& other) {
  type = MergeTypes(*this, other);
  MergeAxis(other.x, &x);
  MergeAxis(other.y, &y);
  min_z = std::min(min_z, other.min_z);
  max_z = std::max(max_z, other.max_z);
  size = std::max(size, other.size);
  partition_parameters = {};
  partition_minimum_size = 0;
  Init();
}

void ProgramBuffer::SetLutLayout(int32_t partitions, int32_t granularity) {
  CHECK_EQ(type, IO_LUT) << *this;
  partition_parameters = {partitions, granularity};
}

// 3/2 is fractional, but 1/2 is not, since each element just serves two positions. An input at
// 1/64 counts because 64 exceeds kMaxPositionsForElement; an output at 1/64 does not.
bool ProgramBuffer::IsFractional() const {
  const auto is_fractional = [this](const BufferAxis& axis) {
    return axis.divisor != 1 &&
           (axis.scale != 1 ||
            (type == IO_INPUT && axis.divisor > kMaxPositionsForElement));
  };
  return is_fractional(x) || is_fractional(y);
}

// Both ends of a region belong to it, so the zeros returned for a table stand for its first
// element. Local buffers have no region here and fail the CHECK.
base::ImageRegion ProgramBuffer::AccessedRegion(
    const base::ImageRegion& positions) const {
  if (IsStreamed()) {
    return MakeRegion(x.AccessedBy(Columns(positions)),
                      y.AccessedBy(Rows(positions)));
  }
  CHECK(type == IO_LUT || type == IO_CONSTANTS || type == IO_BLOCK_CONSTANTS)
      << "Unreachable code " << *this;
  CheckUsesFirstElementOnly(x);
  CheckUsesFirstElementOnly(y);
  return {0, 0, 0, 0};
}

base::ImageRegion ProgramBuffer::AccessedRegionForImage(int32_t width,
                                                        int32_t height) const {
  return AccessedRegion({0, int64_t{width} - 1, 0, int64_t{height} - 1});
}

base::ImageRegion ProgramBuffer::WrittenRegion(
    const base::ImageRegion& positions) const {
  return MakeRegion(x.WrittenBy(Columns(positions)),
                    y.WrittenBy(Rows(positions)));
}

base::ImageRegion ProgramBuffer::IterationRangeForAccessedRegion(
    const base::ImageRegion& elements) const {
  return MakeRegion(x.PositionsAccessing(Columns(elements)),
                    y.PositionsAccessing(Rows(elements)));
}

base::ImageRegion ProgramBuffer::IterationRangeForWrittenRegion(
    const base::ImageRegion& elements) const {
  return MakeRegion(x.PositionsWriting(Columns(elements)),
                    y.PositionsWriting(Rows(elements)));
}

// A last position that is only partly used still counts: 10 elements at 3/1 need ceil(10 / 3) = 4.
// Offsets play no part.
BufferSize ProgramBuffer::IterationSizeOfOutput(
    const BufferSize& elements) const {
  CHECK(IsOutputType()) << *this;
  const auto convert = [](const BufferAxis& axis, int64_t length) {
    return static_cast<int32_t>(
        base::CeilOfRatio(axis.divisor * length, axis.scale));
  };
  return {convert(x, elements.width), convert(y, elements.height)};
}

// Rounds up as well, so converting there and back can give more than at first: at 3/1, 10 elements
// make 4 positions, and these make 12 elements.
BufferSize ProgramBuffer::BufferSizeOfIteration(
    const BufferSize& positions) const {
  const auto convert = [](const BufferAxis& axis, int64_t length) {
    return static_cast<int32_t>(
        base::CeilOfRatio(axis.scale * length, axis.divisor));
  };
  return {convert(x, positions.width), convert(y, positions.height)};
}

// Rounds up before it multiplies, unlike IterationSizeOfOutput: 10 elements at 4/2 give 3 * 2 = 6
// instead of 5.
BufferSize ProgramBuffer::RoundSizeToBlocks(const BufferSize& elements) const {
  const auto convert = [](const BufferAxis& axis, int64_t length) {
    return static_cast<int32_t>(base::CeilOfRatio(length, axis.scale) *
                                axis.divisor);
  };
  return {convert(x, elements.width), convert(y, elements.height)};
}

// Makes room for the largest scale that may come, so Init or BindProducer must have set one. With
// an upper limit of 3, divisor 2 and offsets 0..2, 5 positions give end = 2 + 15 = 17 and a size
// of 9 + 2 - 0 = 11.
BufferSize ProgramBuffer::FractionalInputSize(
    const BufferSize& positions) const {
  CHECK(IsFractional()) << *this;
  const auto convert = [](const BufferAxis& axis, int64_t length) {
    const int64_t end = axis.max_offset + axis.run_time_scale.GetMax() * length;
    return static_cast<int32_t>(
        base::CeilOfRatio(end, axis.divisor) + 2 -
        base::FloorOfRatio(axis.min_offset, axis.divisor));
  };
  return {convert(x, positions.width), convert(y, positions.height)};
}

// Counts each offset from the smallest one and splits it into a block and a place within it. The
// address covers only the component and the place within the block; how far to go for block_x and
// block_y is left to the caller. Rounding down keeps row and column from 0 to scale - 1 even for
// offsets below the smallest.
ProgramBuffer::ElementPlace ProgramBuffer::ElementAddress(
    int64_t x_offset, int64_t y_offset, int64_t component) const {
  const int64_t dx = x_offset - x.min_offset;
  const int64_t dy = y_offset - y.min_offset;
  const int64_t row = base::remainder_round_minus_inf(dy, y.scale);
  const int64_t column = base::remainder_round_minus_inf(dx, x.scale);
  return {address + ((component - min_z) * y.scale + row) * x.scale + column,
          base::FloorOfRatio(dx, x.scale), base::FloorOfRatio(dy, y.scale)};
}

// Unlike ElementAddress, this refuses offsets outside the window. x runs fastest, then y, then the
// component: with x -1..1, y 0..1 and min_z 0, offsets 0 and 1 of component 1 give (1 * 2 + 1) * 3
// + 1 = 10.
int64_t ProgramBuffer::LinearIndex(int64_t x_offset, int64_t y_offset,
                                   int64_t component) const {
  CHECK(x_offset >= x.min_offset && x_offset <= x.max_offset) << x_offset;
  CHECK(y_offset >= y.min_offset && y_offset <= y.max_offset) << y_offset;
  CHECK(component >= min_z && component <= max_z) << component;
  const int64_t width = x.max_offset - x.min_offset + 1;
  const int64_t height = y.max_offset - y.min_offset + 1;
  return ((component - min_z) * height + y_offset - y.min_offset) * width +
         x_offset - x.min_offset;
}

bool ProgramBuffer::SameRatio(const ProgramBuffer& other) const {
  return HaveSameRatio(x, other.x) && HaveSameRatio(y, other.y);
}

bool ProgramBuffer::SameGeometry(const ProgramBuffer& other) const {
  return SameRatio(other) && HaveSameOffsets(x, other.x) &&
         HaveSameOffsets(y, other.y) && min_z == other.min_z &&
         max_z == other.max_z;
}

bool ProgramBuffer::HasSameConfigurations(const ProgramBuffer& other) const {
  return SameGeometry(other) && element == other.element &&
         type == other.type && element_width == other.element_width &&
         x.write_offsets == other.x.write_offsets &&
         y.write_offsets == other.y.write_offsets &&
         is_indexed_dynamically == other.is_indexed_dynamically &&
         is_preloaded == other.is_preloaded;
}

std::string ProgramBuffer::DebugString() const {
  base::TextStream text;
  text << *this << ", lb_addr " << line_buffer.address
       << ", wr_offsets: " << x.write_offsets << y.write_offsets
       << ", in access: " << input_access.region << "("
       << input_access.min_iteration
       << "), out access: " << output_access.region << "("
       << output_access.min_iteration << "), "
       << (is_preloaded ? "preload" : "stream");
  return text.str();
}

std::ostream& operator<<(std::ostream& stream, const ProgramBuffer& buffer) {
  stream << buffer.name << " " << buffer.type << "[" << buffer.type_index << "]"
         << buffer.element << " ";
  // More than one partition selects a short form without ratios and offsets. Merge resets the
  // layout, so a merged LUT prints the long form again.
  if (buffer.partition_parameters.partitions() > 1) {
    PrintRange(buffer.min_z, buffer.max_z, stream);
    stream << "/" << buffer.partition_parameters.partitions() << ","
           << buffer.partition_parameters.granularity();
  } else {
    stream << buffer.x.scale << "/" << buffer.x.divisor << ":" << buffer.y.scale
           << "/" << buffer.y.divisor << " ";
    PrintRange(buffer.x.min_offset, buffer.x.max_offset, stream);
    PrintRange(buffer.y.min_offset, buffer.y.max_offset, stream);
    PrintRange(buffer.min_z, buffer.max_z, stream);
    PrintRange(buffer.x.write_offsets.start, buffer.x.write_offsets.end,
               stream);
    PrintRange(buffer.y.write_offsets.start, buffer.y.write_offsets.end,
               stream);
  }
  return stream << " " << buffer.address << " " << buffer.size << " "
                << buffer.element_width;
}

}  // namespace korvane
