/*
 * Copies a piece of an image, element by element, between a line buffer and the registers or
 * memories of lanes. Check() should come first, because the copying relies on the limits it tests.
 * Begin() saves the pointer and then moves the caller's, and Run() judges by the saved one;
 * without Begin() nothing counts as passed. For each lane, Run() asks a Sampling for the image
 * element and GetStorage() for the register, and MoveElement() applies the padding and copies.
 */
#include "korvane/simulator/sheet_generator_transfer.h"

#include <algorithm>
#include <cstdlib>

#include "korvane/base/integer_math.h"
#include "korvane/interfaces/hardware/line_buffer_address.h"

namespace korvane {
namespace {

using common::hardware::Axis;
using common::hardware::LineBufferAddress;
using common::hardware::PaddingMethod;

constexpr char kUser[] = "sheet generator";

// The ways to load: to the lanes, or whole blocks to scalar memory.
constexpr int32_t kLoadToLanes = 1;
constexpr int32_t kLoadToScalar = 3;
constexpr int32_t kBlockSize = 4;

// By SheetGeneratorRegisters::padding_mode.
constexpr PaddingMethod kPaddingMethods[] = {
    PaddingMethod::DO_NOT_PAD,      PaddingMethod::MIRROR_IMAGE,
    PaddingMethod::PERIODIC,        PaddingMethod::CONSTANT,
    PaddingMethod::MIRROR_INTERIOR, PaddingMethod::REPEAT_IMAGE};

// How the columns of a piece, or its rows, spread over registers and lanes.
struct Sampling {
  // The column or row at which the piece begins in the image.
  int64_t first;
  // At least 1, since it is a divisor and the number of registers.
  int32_t scale;
  bool is_upsampled;
  int32_t upsample_offset;
  int32_t mirror;  // The last lane of a flipped piece, else 0.

  // One past the last element, for at least one lane. Four lanes from 0 with a scale of 2 end at
  // 8. Upsampled by 2 from 1 with an offset of 1, they show 1, 2, 2, 3 and end at 1 + (3 + 1) / 2
  // + 1 = 4.
  int64_t EndOf(int32_t lanes) const {
    return is_upsampled ? first + (lanes - 1 + upsample_offset) / scale + 1
                        : first + int64_t{lanes} * scale;
  }
  int32_t num_registers() const { return is_upsampled ? 1 : scale; }
  // Without a flip `mirror` is 0 and the lane stays as it is. In a flipped piece of 4 it is 3, so
  // lanes 0 to 3 become 3 to 0.
  int64_t ElementAt(int32_t lane, int32_t number) const {
    lane = std::abs(mirror - lane);
    return is_upsampled ? first + (lane + upsample_offset) / scale
                        : first + int64_t{lane} * scale + number;
  }
};

// A scale of 0 counts as 1. The same register holds the factor for upsampling.
Sampling ColumnsOf(const SheetGeneratorRegisters& registers, int64_t x) {
  return {x, std::max(1, registers.x_scale_whole), registers.x_upsample != 0,
          registers.x_upsample_offset,
          registers.x_flip ? registers.x_size - 1 : 0};
}

Sampling RowsOf(const SheetGeneratorRegisters& registers, int64_t y) {
  return {y, std::max(1, registers.y_scale_whole), registers.y_upsample != 0,
          registers.y_upsample_offset,
          registers.y_flip ? registers.y_size - 1 : 0};
}

// The element that an image shows at a coordinate. Nothing if there is none.
bool FollowPadding(const LineBufferAddress& address, Axis axis, int64_t min,
                   int64_t max, int64_t* coordinate) {
  // Both ends belong to the image.
  if (*coordinate >= min && *coordinate <= max) return true;
  if (address.padding.method == PaddingMethod::DO_NOT_PAD ||
      address.padding.method == PaddingMethod::CONSTANT) {
    return false;
  }
  *coordinate = common::hardware::MapBufferCoordinate(address, axis,
                                                      *coordinate, false, 1)
                    .coordinate;
  // The new coordinate is not compared with the range again; the caller still asks the image
  // whether it contains it.
  return true;
}

}  // namespace

util::Status SheetGeneratorTransfer::Check() const {
  // MoveElement() treats whatever is not a load as a store, so one of the two must hold. The limit
  // on `padding_mode` is the size of kPaddingMethods, which is indexed without another test.
  const bool is_plain =
      (registers_.IsLoad() || registers_.IsStore()) &&
      (registers_.mode <= kLoadToLanes || registers_.mode == kLoadToScalar) &&
      !registers_.use_x_for_y && !registers_.physical_addressing &&
      registers_.slice_id_width == 0 && registers_.padding_mode < 6;
  return is_plain ? util::OkStatus()
                  : util::UnimplementedError(
                        "Simulated sheet generators only move plain sheets");
}

void SheetGeneratorTransfer::Begin(const IoFlags& flags,
                                   LineBufferPointer* pointer) {
  // Saved before the pointer moves, or the piece would find its own elements already passed.
  pointer_ = *pointer;
  // Where the registers settle the matter, their update bit decides, else the flag that the
  // program gives for the axis: 0 for x, 1 for y, 2 for the frame.
  const auto moves = [&](int axis, int32_t is_known, int32_t known) {
    return is_known != 0 ? known != 0 : flags.flag[axis];
  };
  // An empty piece ends where it begins. EndOf() would not say so: no lanes, upsampled by 2, give
  // (0 - 1) / 2 + 1 = 1.
  const bool is_empty = registers_.IsEmptyLoad() || registers_.IsEmptyStore();
  const int64_t x =
      is_empty ? place_.x
               : ColumnsOf(registers_, place_.x).EndOf(registers_.x_size);
  const int64_t y = is_empty
                        ? place_.y
                        : RowsOf(registers_, place_.y).EndOf(registers_.y_size);
  // The outermost move wins. A new frame forgets all progress. A move in y finishes the rows of
  // the piece for all columns. A move in x finishes them only left of its end and keeps `y` for
  // the columns that follow. Without a move the pointer stays.
  if (moves(2, registers_.preserve_ptr_frame, registers_.update_ptr_frame)) {
    *pointer = {};
  } else if (moves(1, registers_.preserve_ptr_y, registers_.update_ptr_y)) {
    *pointer = {LineBufferPointer::kBegin, y, y};
  } else if (moves(0, registers_.preserve_ptr_x, registers_.update_ptr_x)) {
    *pointer = {x, pointer->y, y};
  }
}

bool SheetGeneratorTransfer::Run(SimulatedLineBuffer* line_buffer,
                                 Processor* lanes) const {
  if (registers_.mode == kLoadToScalar) {
    LoadBlocks(line_buffer, lanes);
    return true;
  }
  const Sampling columns = ColumnsOf(registers_, place_.x);
  const Sampling rows = RowsOf(registers_, place_.y);
  // Lanes and halo count as one ring. The remainder rounds down, so lane -1 becomes ring_width - 1
  // instead of a negative index.
  const int32_t ring_width = stp_->simd_width + stp_->halo_width;
  const int32_t ring_height = stp_->simd_height + stp_->halo_height;
  // Registers are numbered row by row: with a scale of 2 both ways, 0 and 1 take the even rows, 2
  // and 3 the odd ones.
  int32_t number = 0;
  bool are_there = true;
  for (int32_t row = 0; row < rows.num_registers(); ++row) {
    for (int32_t column = 0; column < columns.num_registers(); ++column) {
      const Storage storage = GetStorage(number++, lanes);
      for (int32_t y = 0; y < registers_.y_size; ++y) {
        for (int32_t x = 0; x < registers_.x_size; ++x) {
          // No short circuit here: the rest of the piece is moved even after an element that the
          // pointer had passed.
          are_there &= MoveElement(columns.ElementAt(x, column),
                                   rows.ElementAt(y, row), storage,
                                   base::remainder_round_minus_inf(
                                       registers_.array_x + x, ring_width),
                                   base::remainder_round_minus_inf(
                                       registers_.array_y + y, ring_height),
                                   line_buffer);
        }
      }
    }
  }
  return are_there;
}

// The blocks of 4 x 4 elements that hold the piece, side by side in the image
// and one behind the other in memory.
void SheetGeneratorTransfer::LoadBlocks(SimulatedLineBuffer* line_buffer,
                                        Processor* lanes) const {
  // Rounds down to the start of a block, also left of the image: 5 gives 4, and -1 gives -4.
  const auto first = [](int64_t element) {
    return kBlockSize * base::FloorOfRatio(element, kBlockSize);
  };
  // The address counts blocks of 16 entries, so address 2 begins at entry 32.
  Storage storage = {lanes->GetDataMemory(DATA_MEMORY_SCALAR),
                     registers_.ram_rf_address * kBlockSize * kBlockSize};
  for (int64_t x = first(place_.x); x < place_.x + registers_.x_size;
       x += kBlockSize) {
    // Row by row within a block. The index runs on from one block to the next.
    for (int32_t i = 0; i < kBlockSize * kBlockSize; ++i, ++storage.index) {
      MoveElement(x + i % kBlockSize, first(place_.y) + i / kBlockSize, storage,
                  0, 0, line_buffer);
    }
  }
}

SheetGeneratorTransfer::Storage SheetGeneratorTransfer::GetStorage(
    int32_t number, Processor* lanes) const {
  // Register addresses run through the shift registers and on into the temporary ones. With 8
  // shift registers, address 9 would be temporary register 1, so a scaled piece may use both
  // kinds.
  const int32_t address = registers_.ram_rf_address + number;
  if (registers_.target != 0) {
    return {lanes->GetDataMemory(DATA_MEMORY_VECTOR), address};
  }
  const int32_t num_shift = stp_->number_of_register[OPERAND_REGISTER_Shift];
  return address < num_shift
             ? Storage{lanes->GetMemory(OPERAND_REGISTER_Shift), address}
             : Storage{lanes->GetMemory(OPERAND_REGISTER_Temp),
                       address - num_shift};
}

bool SheetGeneratorTransfer::MoveElement(
    int64_t x, int64_t y, const Storage& storage, int32_t lane_x,
    int32_t lane_y, SimulatedLineBuffer* line_buffer) const {
  const auto& config = line_buffer->config;
  SimulatedImage& image = line_buffer->image;
  LineBufferAddress address;
  // Coordinates count from the image's offset: a width of 8 with an offset of 1 spans columns -1
  // to 6, and column 0 is stored at 1.
  address.x_abstract_min = -int64_t{config.image_offset.x};
  address.y_abstract_min = -int64_t{config.image_offset.y};
  address.x_abstract_max = address.x_abstract_min + image.width() - 1;
  address.y_abstract_max = address.y_abstract_min + image.height() - 1;
  if (registers_.IsLoad()) {
    address.padding = {kPaddingMethods[registers_.padding_mode],
                       registers_.padding_value};
    // Older chips leave this to their line buffers.
    if (address.padding.method == PaddingMethod::DO_NOT_PAD) {
      address.padding = {config.padding.method, config.padding.value_or_period};
    }
  }
  // Padding changes `x` and `y` themselves, so the test of the pointer below sees the element
  // really read, not the one asked for.
  const bool is_inside =
      FollowPadding(address, Axis::kX, address.x_abstract_min,
                    address.x_abstract_max, &x) &&
      FollowPadding(address, Axis::kY, address.y_abstract_min,
                    address.y_abstract_max, &y) &&
      image.Contains(x - address.x_abstract_min, y - address.y_abstract_min,
                     place_.component);
  uint16_t* const element =
      is_inside ? &image.At(x - address.x_abstract_min,
                            y - address.y_abstract_min, place_.component)
                : nullptr;
  // A load without an element writes the padding value. A store without one is dropped, and the
  // others keep the low 16 bits of the lane's value.
  if (registers_.IsLoad()) {
    const int64_t value =
        element != nullptr ? *element : address.padding.value_or_period;
    storage.memory->Write(storage.index, lane_x, lane_y, value, kUser);
  } else if (element != nullptr) {
    *element = static_cast<uint16_t>(
        storage.memory->Read(storage.index, lane_x, lane_y, kUser));
  }
  // Loads may still use rows that the pointer left behind, as many as are reused. With 2 of them
  // and a pointer at row 10, row 8 is there and row 7 has gone. Padding without an element never
  // counts as passed.
  const int32_t reused_rows = registers_.IsLoad() ? config.num_reuse_rows : 0;
  return element == nullptr || !pointer_.HasPassed(x, y + reused_rows);
}

}  // namespace korvane
