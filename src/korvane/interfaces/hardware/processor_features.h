#ifndef KORVANE_INTERFACES_HARDWARE_PROCESSOR_FEATURES_H_
#define KORVANE_INTERFACES_HARDWARE_PROCESSOR_FEATURES_H_

#include "korvane/interfaces/hardware/hw_config.h"

namespace common::hardware {

inline constexpr IsaVersion kIsaVersions[] = {
    IsaVersion::TAVIK, IsaVersion::PELMAR, IsaVersion::MIRLOX,
    IsaVersion::BORVELL};

// What not all image processors can do, and which ones can:
//
//   if (!FeaturesOf(processor.isa_version).votes_across_groups) ...
//
// With the instruction set, the units around it have changed as well. Which
// instructions there are stands in the assembler's machine_operations.cc.
struct ProcessorFeatures {
  IsaVersion version;

  // A vote is one of all lanes. Others only tell whether each group of lanes
  // has a yes.
  bool votes_across_groups = version > IsaVersion::TAVIK;
  // Others always compute the halo when lanes read their neighbours.
  bool shifts_without_halo = version > IsaVersion::TAVIK;
  // Others keep 16 bits of a product with fraction bits.
  bool keeps_wide_products = version > IsaVersion::TAVIK;
  // Where several lanes share an element of an image, a sheet may begin or end
  // within one. Others load whole elements.
  bool loads_parts_of_elements = version > IsaVersion::TAVIK;
  // Transfers between units never wait for each other in a circle.
  bool is_free_of_deadlocks = version > IsaVersion::TAVIK;
  // DMA writes images in tiles, too.
  bool writes_tiles = version >= IsaVersion::MIRLOX;
  // Two line buffers can have the readers of one image.
  bool pairs_line_buffers = version >= IsaVersion::MIRLOX;
};

constexpr ProcessorFeatures FeaturesOf(IsaVersion version) { return {version}; }

}  // namespace common::hardware

#endif  // KORVANE_INTERFACES_HARDWARE_PROCESSOR_FEATURES_H_
