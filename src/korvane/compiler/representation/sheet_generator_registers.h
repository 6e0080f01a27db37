#ifndef KORVANE_COMPILER_REPRESENTATION_SHEET_GENERATOR_REGISTERS_H_
#define KORVANE_COMPILER_REPRESENTATION_SHEET_GENERATOR_REGISTERS_H_

#include <cstdint>

#include "korvane/interfaces/hardware/line_buffer_address.h"

namespace korvane {

// What a processor's sheet generator can do.
struct SheetGeneratorFeatures {
  bool lbp_spanning = false;  // Use buffers that are spread over several pools.
  bool padding = false;
};

// The registers that tell a sheet generator how to move a piece of an image
// between a line buffer and the lanes, packed into words of 16 bits:
//
//   SheetGeneratorRegisters registers({/*lbp_spanning=*/true});
//   registers.Configure(buffer.line_buffer.address);
//   for (int32_t i = 0; i < registers.NumWords(); ++i) {
//     Append(registers.EncodeWord(i));
//   }
//
// A field that the hardware lacks has to keep its value.
struct SheetGeneratorRegisters {
  explicit SheetGeneratorRegisters(const SheetGeneratorFeatures& features)
      : features(features) {}

  int32_t NumWords() const;
  uint16_t EncodeWord(int32_t word) const;
  // Ignores what the word says of fields that the hardware lacks, unless told
  // to check them.
  void DecodeWord(int32_t word, uint16_t value, bool check_all_fields = true);

  // Refuses another value for a field that the hardware lacks.
  void Set(int32_t SheetGeneratorRegisters::*field, int32_t value);
  // Chooses the line buffer, its image and its padding.
  void Configure(const common::hardware::LineBufferAddress& address);

  bool IsLoad() const { return mode != 0 && dst == 0; }
  bool IsStore() const { return dst != 0 && mode == 0; }
  // These only move the line buffer's pointers.
  bool IsEmptyLoad() const { return IsLoad() && x_size == 0 && y_size == 0; }
  bool IsEmptyStore() const { return IsStore() && x_size == 0 && y_size == 0; }

  SheetGeneratorFeatures features;

  int32_t lbp_id = 0;
  int32_t lb_id = 0;
  int32_t rdptr_id = 0;

  int32_t x_scale_whole = 0;  // 1 to 32.
  int32_t x_upsample = 0;
  int32_t x_flip = 0;
  int32_t use_x_for_y = 0;
  int32_t y_scale_whole = 0;
  int32_t y_upsample = 0;
  int32_t y_flip = 0;

  // The offsets share the bits of the fractions, and win.
  int32_t x_scale_fractional = 0;
  int32_t y_scale_fractional = 0;
  int32_t x_upsample_offset = 0;
  int32_t y_upsample_offset = 0;

  int32_t physical_addressing = 0;
  int32_t mode = 0;  // How to load.
  int32_t dst = 0;   // Where to store.
  int32_t num_samples_x = 0;
  int32_t num_samples_y = 0;
  int32_t num_samples = 0;  // Shares bits with num_samples_x, and wins.

  int32_t array_x = 0;
  int32_t preserve_x = 0;
  int32_t array_y = 0;
  int32_t preserve_y = 0;
  int32_t preserve_c = 0;

  int32_t ram_rf_address = 0;
  int32_t preserve_ptr_x = 0;
  int32_t preserve_ptr_y = 0;
  int32_t preserve_ptr_frame = 0;
  int32_t check = 0;
  int32_t early_rspns = 0;
  int32_t target = 0;

  int32_t x_size = 0;
  int32_t y_size = 0;
  int32_t x_abstract_addr = 0;
  int32_t y_abstract_addr = 0;

  int32_t channel = 0;
  int32_t update_ptr_x = 0;
  int32_t update_ptr_y = 0;
  int32_t update_ptr_frame = 0;

  int32_t slice_id_lsb = 0;
  int32_t slice_id_width = 0;
  int32_t padding_mode = 0;
  int32_t x_abstract_min = -32768;
  int32_t x_abstract_max = 32767;
  int32_t y_abstract_min = -32768;
  int32_t y_abstract_max = 32767;
  int32_t padding_value = 0;
};

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_SHEET_GENERATOR_REGISTERS_H_
