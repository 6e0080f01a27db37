/*
 * Provides sheets of buffers as lists of registers, loading each place once and assembling sheets
 * between the loaded places from up to four neighbours. The constructor works out per buffer on
 * which grid sheets are loaded and how far they matter. GetSheet looks among the assembled sheets,
 * then AssembleSheet finds the neighbours and LoadSheet reuses or emits their loads. Rebuild fills
 * the loaded sheets from transfers already in the program, and Forget drops what is known about
 * one buffer.
 */
#include "korvane/compiler/translation/sheet_repository.h"

#include <algorithm>
#include <iterator>
#include <string>
#include <tuple>
#include <utility>

#include "absl/strings/str_cat.h"
#include "base/check.h"
#include "base/vlog.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/isa_enums.h"
#include "korvane/compiler/representation/program_buffer.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/value_util.h"
#include "korvane/interfaces/hardware/processor_features.h"

namespace korvane::translation {
namespace {

using common::hardware::StencilProcessorDescription;

// A missing base counts as id -1. Going by ids keeps the order of keys independent of where
// objects lie in memory.
int32_t IdOf(const Operand* base) { return base == nullptr ? -1 : base->id(); }
int32_t IdOf(const Instruction* block) {
  return block == nullptr ? -1 : block->id();
}

// The block belongs to the key, so a sheet loaded in one block is not found for the same place in
// another.
auto Order(const SheetKey& key) {
  return std::make_tuple(key.buffer, IdOf(key.y.base), key.y.offset,
                         IdOf(key.x.base), key.x.offset, IdOf(key.index.base),
                         key.index.scale, key.index.offset, IdOf(key.block));
}

std::string TextOf(const OffsetOperand& place) {
  return place.base == nullptr
             ? absl::StrCat(place.offset)
             : absl::StrCat(place.base->ToString(), "+", place.offset);
}

std::string TextOf(const ScaledOffsetOperand& index) {
  if (index.base == nullptr || index.scale == 1) {
    return TextOf(OffsetOperand{index.base, index.offset});
  }
  return absl::StrCat(index.base->ToString(), "*", index.scale, "+",
                      index.offset);
}

// --- Geometry

// The lanes along an axis, and what is special about it.
struct LaneAxis {
  int32_t lanes;
  int32_t halo;
  // Sheets come one after the other, and not with a halo of their own.
  bool is_tiled;
};

// Derives how sheets are laid along one axis. Offsets of the buffer are counted in pixels, those
// of the sheets in lanes, hence the divisions by the scale.
SheetAxis MakeSheetAxis(const LaneAxis& lanes, const BufferAxis& axis,
                        bool is_accumulator, bool is_aligned) {
  SheetAxis sheets;
  sheets.size = lanes.lanes;
  // How many elements one request can touch: the lanes and the halo beside them.
  sheets.reach = lanes.lanes + lanes.halo;
  const int64_t span = axis.max_offset - axis.min_offset;
  // With a scale of 2, offsets 0 and 1 stay within the step of a lane. With a scale of 1, offsets
  // -1 to 1 span 2 and reach into the next sheet.
  const bool exceeds_sheet = span >= axis.scale;
  if (is_aligned) {
    sheets.grid = lanes.lanes;
  } else {
    // If the halo covers the span, one larger sheet can begin at any offset. For 16 lanes, a halo
    // of 4 and offsets -1 to 1, the size is 20 and the grid 1. A span of 6 exceeds that halo, so
    // sheets of 16 lie on a grid of 16.
    const bool fits_into_halo =
        base::FloorOfRatio(span, axis.scale) <= lanes.halo && !is_accumulator &&
        !lanes.is_tiled;
    if (fits_into_halo && exceeds_sheet) sheets.size += lanes.halo;
    sheets.grid = fits_into_halo ? 1 : sheets.size;
  }
  // The end of what lanes read, counted from the smallest offset: 16 lanes with a span of 2 end at
  // 18.
  sheets.limit =
      static_cast<int32_t>(lanes.lanes + base::FloorOfRatio(span, axis.scale));
  // Makes the neighbour count as a whole sheet. With a limit of 18, just 2 columns of the sheet at
  // 16 would be loaded. With 34, all 16 are.
  if (lanes.is_tiled && exceeds_sheet) sheets.limit += lanes.lanes;

  const base::Range& writes = axis.write_offsets;
  if (!writes.IsEmpty()) {
    const auto first = static_cast<int32_t>(axis.min_offset);
    // Shifts the grid so that sheets begin where the program writes them. If writes start at 0 and
    // the smallest offset is -3, the phase for a size of 16 is 3.
    sheets.phase = static_cast<int32_t>(
        base::remainder_round_minus_inf(writes.start - first, sheets.size));
    sheets.limit = std::min(sheets.limit, writes.end - first + lanes.lanes);
  }
  // A request that begins on the grid must be covered by two neighbouring sheets.
  CHECK_GE(2 * sheets.size, sheets.reach);
  return sheets;
}

SheetRepository::Axes MakeAxes(const StencilProcessorDescription& processor,
                               const ProgramBuffer& buffer) {
  // A buffer is written along both axes or not at all, so both axes can decide about their phase
  // on their own.
  CHECK_EQ(buffer.x.write_offsets.IsEmpty(), buffer.y.write_offsets.IsEmpty())
      << buffer;
  const bool is_accumulator = buffer.type == IO_ACCUMULATOR;
  const LaneAxis x = {processor.simd_width, processor.halo_width,
                      !buffer.is_indexed_dynamically};
  const LaneAxis y = {processor.simd_height, processor.halo_height, false};
  // Who loads whole elements cannot begin anywhere.
  const bool is_aligned =
      !FeaturesOf(processor.isa_version).loads_parts_of_elements &&
      (buffer.type == IO_INPUT || is_accumulator) &&
      ((x.lanes + x.halo) % buffer.x.divisor != 0 ||
       (y.lanes + y.halo) % buffer.y.divisor != 0);
  // One axis that does not fit is enough to align both. A width of 16 + 4 with a divisor of 8
  // leaves 4 over, for example.
  return {MakeSheetAxis(x, buffer.x, is_accumulator, is_aligned),
          MakeSheetAxis(y, buffer.y, is_accumulator, is_aligned)};
}

SheetKey Move(SheetKey key, int64_t x, int64_t y) {
  key.x.offset += x;
  key.y.offset += y;
  return key;
}

std::string TextOf(const SheetRepository::Rectangle& rectangle) {
  std::string text =
      absl::StrCat("(", rectangle.right, "x", rectangle.bottom, ")");
  if (rectangle.left != 0 || rectangle.top != 0) {
    absl::StrAppend(&text, "[", rectangle.left, ",", rectangle.top, "]");
  }
  return text;
}

// Follows assemble instructions down to the stalls that deliver their parts. Null parts, shifts
// and sizes end the search, since they are no data or have no producer.
void AppendStalls(const Operand* value, std::vector<Instruction*>* stalls) {
  Instruction* const producer = value->producer();
  if (producer == nullptr || !value->IsData()) return;
  if (producer->Opcode() == OPCODE_stall) stalls->push_back(producer);
  if (producer->Opcode() != OPCODE_assemble) return;
  for (const Operand* part : producer->Inputs()) AppendStalls(part, stalls);
}

// Where a transfer moves its sheet.
SheetKey SheetKeyOfTransfer(const Instruction* transfer) {
  return {static_cast<int32_t>(GetIoBufferIndex(transfer)),
          DecomposeOffsetOperand(transfer->Input(IO_INPUT_X)),
          DecomposeOffsetOperand(transfer->Input(IO_INPUT_Y)),
          DecomposeScaledOffsetOperand(transfer->Input(IO_INPUT_Z)),
          transfer->block_head()};
}

}  // namespace

bool operator<(const SheetKey& a, const SheetKey& b) {
  return Order(a) < Order(b);
}

std::ostream& operator<<(std::ostream& stream, const SheetKey& key) {
  return stream << "[" << key.buffer << ":x " << TextOf(key.x) << ",y "
                << TextOf(key.y) << ",idx " << TextOf(key.index) << "]";
}

// Moves the place by the smallest offsets of the buffer, so that its first pixel lies at 0. With a
// smallest offset of -1, a read at x-1 gets the offset 0 and one at x+1 gets 2.
SheetKey SheetKeyOfInput(const Instruction* input) {
  const ProgramBuffer& buffer = GetIoBufferRecord(input);
  SheetKey key = {
      static_cast<int32_t>(GetIoBufferIndex(input)),
      DecomposeOffsetOperand(input->Input(GRID_INPUT_X + GRID_OFFSET)),
      DecomposeOffsetOperand(input->Input(GRID_INPUT_Y + GRID_OFFSET)),
      DecomposeScaledOffsetOperand(input->Input(GRID_INPUT_Z)),
      input->block_head()};
  return Move(key, -buffer.x.min_offset, -buffer.y.min_offset);
}

SheetRepository::SheetRepository(Program* program,
                                 const StencilProcessorDescription& processor)
    : program_(program) {
  // Keys name a buffer by its index, so the axes are kept in the order of the buffers.
  for (const ProgramBuffer& buffer : program->buffers()) {
    axes_.push_back(MakeAxes(processor, buffer));
  }
}

// Forgets assembled sheets as well, as their registers may no longer fit the program. If several
// transfers share a key, the last one in program order stays.
void SheetRepository::Rebuild(bool includes_stores) {
  loaded_.clear();
  assembled_.clear();
  for (const Instruction* instruction : program_->instructions()) {
    const Opcode opcode = instruction->Opcode();
    // Without a fixed buffer there is no index to put into a key.
    if ((opcode != OPCODE_ldsheet && opcode != OPCODE_stsheet) ||
        HasDynamicBufferId(instruction)) {
      continue;
    }
    if (opcode == OPCODE_ldsheet) {
      AddLoadedSheet(instruction);
    } else if (includes_stores) {
      AddStoredSheet(instruction);
    }
  }
}

void SheetRepository::AddLoadedSheet(const Instruction* ldsheet) {
  CHECK_EQ(ldsheet->Opcode(), OPCODE_ldsheet) << *ldsheet;
  Sheet sheet;
  // The registers of the sheet are what the stall returns, not the load. Outputs that are no data
  // are left out.
  for (Operand* output : FirstConsumer(ldsheet)->Outputs()) {
    if (output->IsData()) sheet.push_back(output);
  }
  loaded_[SheetKeyOfTransfer(ldsheet)] = std::move(sheet);
}

void SheetRepository::AddStoredSheet(const Instruction* stsheet) {
  CHECK_EQ(stsheet->Opcode(), OPCODE_stsheet) << *stsheet;
  // A stored sheet is still in registers, so a later read of that place can take it from there.
  // Its values are the data inputs from IO_INPUT_EXTRA on.
  loaded_[SheetKeyOfTransfer(stsheet)] =
      Sheet(stsheet->Inputs().begin() + IO_INPUT_EXTRA,
            stsheet->Inputs().begin() + stsheet->GetNumDataInputs());
}

void SheetRepository::Forget(int32_t buffer) {
  for (auto* const sheets : {&loaded_, &assembled_}) {
    for (auto sheet = sheets->begin(); sheet != sheets->end();) {
      // Erasing makes the iterator invalid, so the loop goes on with the one that erase returns.
      sheet = sheet->first.buffer == buffer ? sheets->erase(sheet)
                                            : std::next(sheet);
    }
  }
}

// Looks at loaded and stored sheets without emitting anything, and returns null if there is none
// for exactly this key.
const Sheet* SheetRepository::FindSheet(const SheetKey& key) const {
  const auto found = loaded_.find(key);
  return found == loaded_.end() ? nullptr : &found->second;
}

// A repeated request gets the registers that were emitted for the first one. Within a block,
// requests therefore have to come in program order, or a sheet would be used before it is defined.
const Sheet& SheetRepository::GetSheet(Instruction* before,
                                       const SheetKey& key) {
  const auto [entry, is_new] = assembled_.emplace(key, Sheet());
  if (is_new) entry->second = AssembleSheet(before, key);
  return entry->second;
}

// Rounds the place down to the grid and loads the sheet there and its right, lower and diagonal
// neighbours as far as they are needed. Every register is then cut out of the four.
Sheet SheetRepository::AssembleSheet(Instruction* before, const SheetKey& key) {
  const auto& [x, y] = GetAxes(key.buffer);
  SheetKey top_left = key;
  // For a grid of 16 and a phase of 3, offset 5 becomes 3 and offset 2 becomes -13. With a grid of
  // 1 the offset stays as it is.
  top_left.x.offset =
      base::RoundDownToCongruent(key.x.offset, x.grid, x.phase % x.grid);
  top_left.y.offset =
      base::RoundDownToCongruent(key.y.offset, y.grid, y.phase % y.grid);

  // What lies before the first element, or behind the last one, is not loaded.
  const auto needs_third = [](const SheetAxis& axis, int64_t offset,
                              int64_t first) {
    // True if the request ends behind the second sheet. With a size of 16 and a reach of 20,
    // offset 13 ends at 33, beyond 32, unless the limit comes earlier.
    return std::min<int64_t>(offset + axis.reach, axis.limit) >
           first + 2 * axis.size;
  };
  if (needs_third(x, key.x.offset, top_left.x.offset) ||
      needs_third(y, key.y.offset, top_left.y.offset)) {
    // Four parts would not cover the request, so the sheet is loaded right where it is wanted.
    return *LoadSheet(
        before, key,
        {0, 0, std::min(x.reach, x.limit), std::min(y.reach, y.limit)});
  }
  // A sheet at -13 has 13 columns before the first element, which are skipped.
  const auto left =
      static_cast<int32_t>(std::max<int64_t>(0, -top_left.x.offset));
  const auto top =
      static_cast<int32_t>(std::max<int64_t>(0, -top_left.y.offset));
  // The part of the right neighbour before the limit. It can be zero or negative, and LoadSheet
  // then loads nothing.
  const auto right = static_cast<int32_t>(
      std::min<int64_t>(x.size, x.limit - (top_left.x.offset + x.size)));
  const auto bottom = static_cast<int32_t>(
      std::min<int64_t>(y.size, y.limit - (top_left.y.offset + y.size)));

  struct Part {
    const char* name;
    SheetKey key;
    Rectangle rectangle;
    const Sheet* sheet;
  };
  // In the order of loading.
  Part parts[] = {
      {"top left     ", top_left, {left, top, x.size, y.size}, nullptr},
      {"bottom left  ",
       Move(top_left, 0, y.size),
       {left, 0, x.size, bottom},
       nullptr},
      {"top right    ",
       Move(top_left, x.size, 0),
       {0, top, right, y.size},
       nullptr},
      {"bottom right ",
       Move(top_left, x.size, y.size),
       {0, 0, right, bottom},
       nullptr}};
  VLOG(3) << "Assembled key " << key;
  for (Part& part : parts) {
    part.sheet = LoadSheet(before, part.key, part.rectangle);
    VLOG(3) << "  " << part.name << part.key.buffer << "[" << TextOf(part.key.x)
            << "][" << TextOf(part.key.y) << "][" << TextOf(part.key.index)
            << "] " << TextOf(part.rectangle);
  }
  const Sheet* const first = parts[0].sheet;
  // The first sheet tells how many registers there are to assemble, so it cannot be missing.
  CHECK(first != nullptr) << "Sheet key " << key;
  const bool begins_there =
      key.x.offset == top_left.x.offset && key.y.offset == top_left.y.offset;
  // The request lies on the grid and no neighbour is needed, so the loaded registers serve without
  // an assemble.
  if (begins_there &&
      std::all_of(std::begin(parts) + 1, std::end(parts),
                  [](const Part& part) { return part.sheet == nullptr; })) {
    return *first;
  }

  Sheet sheet;
  // A sheet can have several registers. Register i of the result is put together from register i
  // of each part.
  for (size_t i = 0; i < first->size(); ++i) {
    const auto sheet_of = [&parts, i](int part) {
      const Sheet* const source = parts[part].sheet;
      return source == nullptr ? CreateNull() : (*source)[i];
    };
    // Begins with the shift into the top left sheet and the sheet size, for x and then for y.
    // Offset 5 with sheets at 3 gives a shift of 2. The parts were loaded column by column, hence
    // the swap of 1 and 2.
    sheet.push_back(Emitter(before).Into(
        OPERAND_REGISTER_Shift, OPCODE_assemble,
        {key.x.offset - top_left.x.offset, x.size,
         key.y.offset - top_left.y.offset, y.size, sheet_of(0), sheet_of(2),
         sheet_of(1), sheet_of(3)}));  // Row by row.
  }
  return sheet;
}

// Returns null for an empty rectangle, the known registers if the key is loaded already, and
// otherwise emits a load before the given instruction and remembers its result.
const Sheet* SheetRepository::LoadSheet(Instruction* before,
                                        const SheetKey& key,
                                        const Rectangle& rectangle) {
  if (rectangle.right <= rectangle.left || rectangle.bottom <= rectangle.top) {
    return nullptr;
  }
  const auto [entry, is_new] = loaded_.emplace(key, Sheet());
  if (!is_new) return &entry->second;

  const ProgramBuffer& buffer = program_->GetBuffer(key.buffer);
  IoInstructionOperands operands;
  operands.buffer = program_->GetSymbolOperand(buffer.name);
  operands.x = CreateAddressCalculation(before, key.x.base, 1, key.x.offset);
  operands.y = CreateAddressCalculation(before, key.y.base, 1, key.y.offset);
  operands.z = CreateAddressCalculation(before, key.index.base, key.index.scale,
                                        key.index.offset);
  // A transfer moves one sheet for all lanes together, so it needs one address for them.
  for (const Operand* address : {operands.x, operands.y, operands.z}) {
    CHECK(address->IsScalar()) << key;
  }
  // Width and height count from the corner of the sheet, including what is skipped. Columns 13 to
  // 15 are a skip of 13 and a width of 16.
  operands.skip_x = CreateNumber(rectangle.left);
  operands.skip_y = CreateNumber(rectangle.top);
  operands.width = CreateNumber(rectangle.right);
  operands.height = CreateNumber(rectangle.bottom);
  operands.output_type = OPERAND_REGISTER_Sheet;
  // One register for each pixel in the step of a lane: scales of 2 and 2 give 4.
  operands.output_count = static_cast<int32_t>(buffer.x.scale * buffer.y.scale);
  const StalledIo load =
      MakeIoInstruction(before, OPCODE_ldsheet, before->modifiers(), operands);
  for (Operand* output : load.stall->Outputs()) {
    if (output->IsData()) entry->second.push_back(output);
  }
  return &entry->second;
}

// Stalls come in the order of the registers. One that delivers several of them is listed once for
// each.
std::vector<Instruction*> CollectSheetStalls(const Sheet& sheet) {
  std::vector<Instruction*> stalls;
  for (const Operand* value : sheet) AppendStalls(value, &stalls);
  return stalls;
}

}  // namespace korvane::translation
