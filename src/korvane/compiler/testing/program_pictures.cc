/*
 * Connects the memories of a lane processor with pictures, which are functions of a position. The
 * constructor installs a source for each memory, so that a read finds the buffer for its place and
 * asks the picture of that name. Images are moved by the position of the sheet, while scalar and
 * vector memory are read by address. After a run, CollectPrivateOutputs() takes outputs from
 * vector memory, and Written() adds those from the image memories. The sources keep a pointer to
 * this object, so the processor must not run once it is gone.
 */
#include "korvane/compiler/testing/program_pictures.h"

#include <algorithm>
#include <utility>

#include "base/check.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/execution/buffer_access.h"

namespace korvane {
namespace {

// In these memories x and y are places in the picture once they are translated. Written() goes
// through the same list.
constexpr DataMemory kImages[] = {DATA_MEMORY_INPUT, DATA_MEMORY_OUTPUT,
                                  DATA_MEMORY_ACCUMULATOR};

// Words of a buffer's memory that the program must not look at.
constexpr int64_t kGarbage = 0x5A5A;

// The first element of a sheet in the picture.
int32_t OriginOf(const BufferAxis& axis, int64_t position) {
  // For 3 / 2 elements per position, the sheet at 16 begins with element 24. For 1 / 3 it begins
  // with element 5.
  return static_cast<int32_t>(
      base::FloorOfRatio(position * axis.scale, axis.divisor));
}

// As an element of the buffer.
int64_t Convert(const ProgramBuffer& buffer, int64_t value) {
  // Brings stored words to one form, so that programs can be compared by value: 65535 in a signed
  // buffer of 16 bits becomes -1.
  return base::ExtendBits(value, buffer.element_width,
                          buffer.element.is_signed());
}

}  // namespace

ProgramPictures::ProgramPictures(const std::map<std::string, Picture>& pictures,
                                 const Program& program,
                                 LaneProcessor* processor)
    : pictures_(pictures), program_(program), processor_(processor) {
  for (const DataMemory memory : kImages) ConnectImages(memory);
  // These memories get no translation, so x and y reach the picture as the program gives them. A
  // place outside the declared buffers has no value.
  for (const DataMemory memory :
       {DATA_MEMORY_LOOKUP_TABLE, DATA_MEMORY_CONSTANT_TABLE,
        DATA_MEMORY_LOCAL}) {
    Supply(memory, [this, memory](const SparseMemory::Place& place) {
      const ProgramBuffer* const buffer = FindBuffer(memory, place.index);
      return buffer == nullptr ? std::nullopt
                               : Read(*buffer, place.x, place.y,
                                      ComponentAt(*buffer, place.index));
    });
  }
  // From here on places are addresses. Scalar memory has no lanes, so the address alone decides.
  Supply(DATA_MEMORY_SCALAR,
         [this](const auto& place) { return ReadScalarMemory(place.index); });
  Supply(DATA_MEMORY_VECTOR,
         [this](const auto& place) { return ReadVectorMemory(place); });
}

// Has to be called after the run for each sheet and before the processor moves on, because
// ElementOf() uses the current position. What it finds is kept in private_outputs_, where an
// element that is met again takes the later value.
void ProgramPictures::CollectPrivateOutputs() {
  const ProcessorConfig& config = processor_->config();
  for (const auto& [place, value] :
       processor_->GetDataMemory(DATA_MEMORY_VECTOR)->Contents()) {
    const ProgramBuffer* const buffer =
        FindBufferAt(place.index, /*is_scalar=*/false);
    // Vector memory also holds inputs, tables and lanes beyond the sheet, none of which are
    // results.
    if (buffer != nullptr && buffer->IsOutputType() &&
        place.x < config.lanes_x && place.y < config.lanes_y) {
      private_outputs_[buffer->name][ElementOf(*buffer, place)] =
          Convert(*buffer, value);
    }
  }
}

// Joins both ways in which a program can write: private memory gathered sheet by sheet, and
// images, whose places already are those of the picture.
std::map<std::string, Elements> ProgramPictures::Written() const {
  std::map<std::string, Elements> pictures = private_outputs_;
  for (const DataMemory memory : kImages) {
    for (const auto& [place, value] :
         processor_->GetDataMemory(memory)->Contents()) {
      // A word in an image memory must belong to a declared buffer, or the test program stops
      // here.
      const ProgramBuffer& buffer =
          *CHECK_NOTNULL(FindBuffer(memory, place.index));
      pictures[buffer.name][{ComponentAt(buffer, place.index), place.y,
                             place.x}] = Convert(buffer, value);
    }
  }
  return pictures;
}

void ProgramPictures::Supply(DataMemory memory, SparseMemory::Source source) {
  processor_->GetDataMemory(memory)->set_source(std::move(source));
}

// Programs address images relative to their sheet. The translation adds the origin of the sheet,
// so the sheets write side by side into one picture. With two elements per position, x = 3 at
// position 16 becomes 35. The position is asked for at each access, so one object serves all the
// sheets of a run.
void ProgramPictures::ConnectImages(DataMemory memory) {
  processor_->GetDataMemory(memory)->set_translation(
      [this, memory](const SparseMemory::Place& place) {
        const ProgramBuffer* const buffer = FindBuffer(memory, place.index);
        if (buffer == nullptr) return place;
        return SparseMemory::Place{
            place.index,
            place.x + OriginOf(buffer->x, processor_->GetPosition(0)),
            place.y + OriginOf(buffer->y, processor_->GetPosition(1))};
      });
  Supply(memory, [this, memory](const auto& place) -> std::optional<int64_t> {
    const ProgramBuffer* const buffer = FindBuffer(memory, place.index);
    if (buffer == nullptr) return {};
    const std::optional<int64_t> value =
        Read(*buffer, place.x, place.y, ComponentAt(*buffer, place.index));
    // A sum that has a picture begins with the picture's value, and one without begins with 0.
    // Other buffers without a picture have no value.
    return !value && IsAccumulated(*buffer) ? 0 : value;
  });
}

// Buffers in different memories can have the same index, so the memory has to match too. The range
// leaves out its end: 4 components from index 8 on take 8 to 11.
const ProgramBuffer* ProgramPictures::FindBuffer(DataMemory memory,
                                                 int64_t index) const {
  for (const ProgramBuffer& buffer : program_.buffers()) {
    const BufferPlace place = PlaceOf(program_, buffer);
    if (place.memory == memory && index >= place.first &&
        index < place.first + place.size) {
      return &buffer;
    }
  }
  return nullptr;
}

int64_t ProgramPictures::ComponentAt(const ProgramBuffer& buffer,
                                     int64_t index) const {
  // A buffer can begin below component 0: with a min_z of -1, its second index is component 0.
  return index - PlaceOf(program_, buffer).first + buffer.min_z;
}

// Sums begin with 0.
bool ProgramPictures::IsAccumulated(const ProgramBuffer& buffer) const {
  // A buffer counts as a sum if some instruction of the program adds to it, whatever its
  // declaration says.
  return std::any_of(program_.instructions().begin(),
                     program_.instructions().end(),
                     [&buffer](const Instruction* instruction) {
                       return (instruction->Meta() & META_ACCUMULATE) != 0 &&
                              instruction->Input(0)->ToString() == buffer.name;
                     });
}

// Gives no value for a buffer without a picture, which differs from a picture that gives 0.
std::optional<int64_t> ProgramPictures::Read(const ProgramBuffer& buffer,
                                             int64_t x, int64_t y,
                                             int64_t z) const {
  const auto picture = pictures_.find(buffer.name);
  if (picture == pictures_.end()) return {};
  return picture->second(x, y, z);
}

// --- Once buffers have addresses

const ProgramBuffer* ProgramPictures::FindBufferAt(int64_t address,
                                                   bool is_scalar) const {
  for (const ProgramBuffer& buffer : program_.buffers()) {
    // Scalar and vector memory count their addresses separately, so one address can mean two
    // buffers. Constants lie in the scalar one, and buffers of other types are looked for in the
    // vector one.
    if ((buffer.type == IO_CONSTANTS) == is_scalar &&
        address >= buffer.address && address < buffer.address + buffer.size) {
      return &buffer;
    }
  }
  return nullptr;
}

std::optional<int64_t> ProgramPictures::ReadScalarMemory(
    int64_t address) const {
  const ProgramBuffer* const buffer = FindBufferAt(address, /*is_scalar=*/true);
  if (buffer == nullptr) return {};
  const int64_t entry = address - buffer->address;
  // A parameter that has its place in this buffer goes before the picture, so symbols that the
  // case defines reach programs that load them by address.
  for (const auto& [name, symbol] : program_.symbol_table().symbols()) {
    if (symbol.buffer_name == buffer->name && symbol.buffer_index == entry) {
      return symbol.value;
    }
  }
  // Scalar memory has no position, so the picture is asked at x = 0 and y = 0.
  return Read(*buffer, 0, 0, entry + buffer->min_z);
}

// The element of a sheet that lies in a word of a lane.
Element ProgramPictures::ElementOf(const ProgramBuffer& buffer,
                                   const SparseMemory::Place& place) const {
  const int64_t word = place.index - buffer.address;
  // A lane holds this many elements of one component. Columns come first, then rows, then
  // components: with a scale of 2 x 2, word 7 is component 1, row 1, column 1 of what the lane
  // holds, before min_z and the first element at its position are added.
  const int64_t block = buffer.x.scale * buffer.y.scale;
  return {word / block + buffer.min_z,
          buffer.y.FirstElementAt(processor_->GetPosition(1) + place.y) +
              word % block / buffer.x.scale,
          buffer.x.FirstElementAt(processor_->GetPosition(0) + place.x) +
              word % buffer.x.scale};
}

std::optional<int64_t> ProgramPictures::ReadVectorMemory(
    const SparseMemory::Place& place) const {
  const ProgramBuffer* const buffer =
      FindBufferAt(place.index, /*is_scalar=*/false);
  if (buffer == nullptr) return {};
  const int64_t word = place.index - buffer->address;
  // An input depends on the position of the sheet. Block constants take the number of the lane as
  // it is, so they are the same for all sheets. Outputs have no value before the program writes
  // them.
  switch (buffer->type) {
    case IO_INPUT: {
      const auto [z, y, x] = ElementOf(*buffer, place);
      return Read(*buffer, x, y, z);
    }
    case IO_BLOCK_CONSTANTS:
      return Read(*buffer, place.x, place.y, word + buffer->min_z);
    case IO_LUT:
      return ReadTable(*buffer, word, place.x, place.y);
    default:
      return {};
  }
}

// The lanes of a group hold neighbouring words. With partitions, each row of
// groups only has the entries of one.
std::optional<int64_t> ProgramPictures::ReadTable(const ProgramBuffer& table,
                                                  int64_t word, int32_t lane_x,
                                                  int32_t lane_y) const {
  const int32_t width = processor_->config().lane_group_width;
  const int32_t height = processor_->config().lane_group_height;
  // Within a group lanes count along x first. With groups of 4 x 2, lane (5, 3) is number 1 * 4 +
  // 1 = 5, and its word 2 holds entry 2 * 8 + 5 = 21.
  int64_t entry = word * processor_->LanesPerGroup() + lane_y % height * width +
                  lane_x % width;
  const int64_t entries = table.max_z - table.min_z + 1;
  // Smaller tables are not divided, so each group holds them whole. In a divided one with 4
  // partitions, number 5 in lane row 3 is entry 5 * 4 + 1 = 21.
  if (entries >= table.partition_minimum_size) {
    const int32_t partitions = table.partition_parameters.partitions();
    entry = entry * partitions + lane_y / height % partitions;
  }
  // The last word of a table can have more lanes than entries are left: 20 entries for groups of 8
  // leave 4 lanes without one. They get a conspicuous value, so that a program that uses it writes
  // wrong results.
  return entry < entries ? Read(table, 0, 0, entry + table.min_z) : kGarbage;
}

}  // namespace korvane
