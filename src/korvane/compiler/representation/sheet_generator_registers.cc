/*
 * Converts between the named registers of a sheet generator and their packed words. One table
 * gives each register its word, bits, sign and required feature; EncodeWord and DecodeWord walk
 * it, and Set looks its field up there. DecodeWord and Set store through SetField, which guards
 * registers that the feature set lacks. Configure translates a line buffer's address into register
 * values, mostly by way of Set.
 */
#include "korvane/compiler/representation/sheet_generator_registers.h"

#include <algorithm>

#include "base/check.h"
#include "korvane/base/integer_math.h"

namespace korvane {
namespace {

using Registers = SheetGeneratorRegisters;
using common::hardware::PaddingMethod;

enum Requirement { kNothing, kSpanning, kPadding, kSpanningOrPadding };

// A row of the layout. The pointer to member lets the same row serve for reading and for writing,
// and offset counts from the word's lowest bit. Signed fields are extended from their top bit when
// decoded.
struct Field {
  const char* name;  // Log readers know those that hardware may lack.
  int32_t Registers::*value;
  int32_t word;
  int32_t offset;
  int32_t width;
  bool is_signed = false;
  Requirement requirement = kNothing;
};

// Of fields that share bits the last one is written.
constexpr Field kFields[] = {
    {"lbp_id", &Registers::lbp_id, 0, 0, 5},
    {"lb_id", &Registers::lb_id, 0, 5, 4},
    {"rdptr_id", &Registers::rdptr_id, 0, 9, 4},

    {"x_scale_whole", &Registers::x_scale_whole, 1, 0, 5},
    {"x_upsample", &Registers::x_upsample, 1, 5, 1},
    {"x_flip", &Registers::x_flip, 1, 6, 1},
    {"use_x_for_y", &Registers::use_x_for_y, 1, 7, 1},
    {"y_scale_whole", &Registers::y_scale_whole, 1, 8, 5},
    {"y_upsample", &Registers::y_upsample, 1, 13, 1},
    {"y_flip", &Registers::y_flip, 1, 14, 1},

    {"x_scale_fractional", &Registers::x_scale_fractional, 2, 0, 8},
    {"y_scale_fractional", &Registers::y_scale_fractional, 2, 8, 8},
    {"x_upsample_offset", &Registers::x_upsample_offset, 2, 0, 8},
    {"y_upsample_offset", &Registers::y_upsample_offset, 2, 8, 8},

    {"physical_addressing", &Registers::physical_addressing, 3, 0, 1},
    {"mode", &Registers::mode, 3, 1, 3},
    {"dst", &Registers::dst, 3, 4, 2},
    {"num_samples_x", &Registers::num_samples_x, 3, 8, 4},
    {"num_samples_y", &Registers::num_samples_y, 3, 12, 4},
    {"num_samples", &Registers::num_samples, 3, 8, 2},

    {"array_x", &Registers::array_x, 4, 0, 6, true},
    {"preserve_x", &Registers::preserve_x, 4, 6, 1},
    {"array_y", &Registers::array_y, 4, 8, 6, true},
    {"preserve_y", &Registers::preserve_y, 4, 14, 1},
    {"preserve_c", &Registers::preserve_c, 4, 15, 1},

    {"ram_rf_address", &Registers::ram_rf_address, 5, 0, 10},
    {"preserve_ptr_x", &Registers::preserve_ptr_x, 5, 10, 1},
    {"preserve_ptr_y", &Registers::preserve_ptr_y, 5, 11, 1},
    {"preserve_ptr_frame", &Registers::preserve_ptr_frame, 5, 12, 1},
    {"check", &Registers::check, 5, 13, 1},
    {"early_rspns", &Registers::early_rspns, 5, 14, 1},
    {"target", &Registers::target, 5, 15, 1},

    {"x_size", &Registers::x_size, 6, 0, 8},
    {"y_size", &Registers::y_size, 6, 8, 8},
    {"x_abstract_addr", &Registers::x_abstract_addr, 7, 0, 16, true},
    {"y_abstract_addr", &Registers::y_abstract_addr, 8, 0, 16, true},

    {"channel", &Registers::channel, 9, 0, 8},
    {"update_ptr_x", &Registers::update_ptr_x, 9, 13, 1},
    {"update_ptr_y", &Registers::update_ptr_y, 9, 14, 1},
    {"update_ptr_frame", &Registers::update_ptr_frame, 9, 15, 1},

    {"SliceIdLsb", &Registers::slice_id_lsb, 10, 0, 4, false, kSpanning},
    {"SliceIdWidth", &Registers::slice_id_width, 10, 4, 2, false, kSpanning},
    {"PaddingMode", &Registers::padding_mode, 10, 6, 3, false, kPadding},
    {"XAbstractMin", &Registers::x_abstract_min, 11, 0, 16, true,
     kSpanningOrPadding},
    {"XAbstractMax", &Registers::x_abstract_max, 12, 0, 16, true,
     kSpanningOrPadding},
    {"YAbstractMin", &Registers::y_abstract_min, 13, 0, 16, true, kPadding},
    {"YAbstractMax", &Registers::y_abstract_max, 14, 0, 16, true, kPadding},
    {"PaddingValue", &Registers::padding_value, 15, 0, 16, true, kPadding},
};

bool IsSupported(const Field& field, const SheetGeneratorFeatures& features) {
  switch (field.requirement) {
    case kNothing:
      return true;
    case kSpanning:
      return features.lbp_spanning;
    case kPadding:
      return features.padding;
    case kSpanningOrPadding:
      return features.lbp_spanning || features.padding;
  }
  return false;
}

void SetField(const Field& field, int32_t value, Registers* registers) {
  if (!IsSupported(field, registers->features)) {
    // Writing the present value again is allowed, so callers need not ask for features before they
    // pass on a default. Without padding, a padding_mode that is still 0 accepts 0, while 1 ends
    // the process.
    CHECK_EQ(value, registers->*field.value)
        << "SHG field " << field.name << " not supported by feature set";
  }
  registers->*field.value = value;
}

// The registers know coordinates of 16 bits.
int32_t ClampCoordinate(int64_t value) {
  return std::clamp(static_cast<int32_t>(value), -32768, 32767);
}

int32_t PaddingMode(const common::hardware::LineBufferAddress::Padding& from) {
  // These codes are the registers' own, so a cast of the method would not do: SYMMETRIC is number
  // 3 in the enumeration, but 3 here means CONSTANT. SYMMETRIC has no code and goes on to the
  // fatal log.
  switch (from.method) {
    case PaddingMethod::DO_NOT_PAD:
      return 0;
    case PaddingMethod::MIRROR_IMAGE:
      return 1;
    case PaddingMethod::PERIODIC:
      CHECK_EQ(1, from.value_or_period)
          << "Periodic padding only supported with period == 1.";
      return 2;
    case PaddingMethod::CONSTANT:
      return 3;
    case PaddingMethod::MIRROR_INTERIOR:
      return 4;
    case PaddingMethod::REPEAT_IMAGE:
      return 5;
    case PaddingMethod::SYMMETRIC:
      break;
  }
  LOG(FATAL) << "Unexpected padding_method: "
             << static_cast<int32_t>(from.method);
  return 0;
}

}  // namespace

int32_t SheetGeneratorRegisters::NumWords() const {
  // The highest words in kFields decide: 15 for padding, 12 for spanning, 9 for the rest. Padding
  // alone therefore brings the spanning words along.
  if (features.padding) return 16;
  return features.lbp_spanning ? 13 : 10;
}

uint16_t SheetGeneratorRegisters::EncodeWord(int32_t word) const {
  CHECK(word >= 0 && word < NumWords()) << word;
  uint32_t bits = 0;
  for (const Field& field : kFields) {
    if (field.word != word) continue;
    const uint32_t mask = (1u << field.width) - 1;
    // Masking keeps the low bits, which turns -1 in a field of 6 bits into 0x3F and a scale of 32
    // into 0.
    const uint32_t value = static_cast<uint32_t>(this->*field.value) & mask;
    // Clears the field's bits first, so that a later row replaces an earlier one rather than
    // mixing with it. Only the shared bits change: a num_samples_x of 13 and a num_samples of 2
    // leave 14 in those four bits.
    bits = (bits & ~(mask << field.offset)) | value << field.offset;
  }
  return static_cast<uint16_t>(bits);
}

void SheetGeneratorRegisters::DecodeWord(int32_t word, uint16_t value,
                                         bool check_all_fields) {
  CHECK(word >= 0 && word < NumWords()) << word;
  for (const Field& field : kFields) {
    if (field.word != word) continue;
    // Has to come before SetField, which would refuse a differing value; the field keeps the one
    // it has.
    if (!check_all_fields && !IsSupported(field, features)) continue;
    // Fields that share bits are all filled from them, so encoding the word again gives the same
    // bits whichever row wins.
    SetField(field,
             static_cast<int32_t>(base::ExtendBits(
                 value >> field.offset, field.width, field.is_signed)),
             this);
  }
  if (word != 1) return;
  for (int32_t* scale : {&x_scale_whole, &y_scale_whole}) {
    // Five bits hold at most 31, so 0 stands for a scale of 32, and EncodeWord's mask turns it
    // back into 0.
    if (*scale == 0) *scale = 32;
  }
}

void SheetGeneratorRegisters::Set(int32_t SheetGeneratorRegisters::*field,
                                  int32_t value) {
  // Counts on a row for each int32_t member, so a new register needs its row in kFields before it
  // can be set here.
  const auto found =
      std::find_if(std::begin(kFields), std::end(kFields),
                   [field](const Field& row) { return row.value == field; });
  SetField(*found, value, this);
}

void SheetGeneratorRegisters::Configure(
    const common::hardware::LineBufferAddress& address) {
  // These three need no feature, so they can do without Set's check.
  lbp_id = address.pool_id;
  lb_id = address.lb_id;
  rdptr_id = address.ptr_id;
  Set(&Registers::slice_id_width, address.slice_id_width);
  Set(&Registers::slice_id_lsb, address.slice_id_lsb);
  // Clamping also lets a very large image through on hardware without these fields: -100000 and
  // 100000 become -32768 and 32767, the initial values, which Set accepts.
  Set(&Registers::x_abstract_min, ClampCoordinate(address.x_abstract_min));
  Set(&Registers::x_abstract_max, ClampCoordinate(address.x_abstract_max));
  Set(&Registers::y_abstract_min, ClampCoordinate(address.y_abstract_min));
  Set(&Registers::y_abstract_max, ClampCoordinate(address.y_abstract_max));
  Set(&Registers::padding_mode, PaddingMode(address.padding));
  // For PERIODIC value_or_period is the period, not a value to pad with. Methods other than
  // CONSTANT leave padding_value as it was.
  if (address.padding.method == PaddingMethod::CONSTANT) {
    Set(&Registers::padding_value, address.padding.value_or_period);
  }
}

}  // namespace korvane
