#ifndef KORVANE_COMPILER_HARDWARE_SETUP_KNOWN_IPUS_H_
#define KORVANE_COMPILER_HARDWARE_SETUP_KNOWN_IPUS_H_

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "korvane/interfaces/hardware/hw_config.h"

namespace korvane {

// A row for each chip with an image processor: its name, the hardware id that
// its driver tells, how many stencil processors and line-buffer pools it has,
// and the function in known_ipus.cc that sets up the rest.
#define KORVANE_CHIPS(X)                          \
  X(SmallPrototype, 3, 2, 3, SetUpSmallPrototype) \
  X(MipiPrototype, 5, 2, 3, SetUpMipiPrototype)   \
  X(Tavik, 6, 8, 9, SetUpTavik)                   \
  X(LargePrototype, 7, 8, 9, SetUpLargePrototype) \
  X(Pelmar, 8, 8, 9, SetUpPelmar)                 \
  X(LargePelmar, 9, 12, 13, SetUpLargePelmar)     \
  X(Mirlox, 11, 14, 16, SetUpMirlox)              \
  X(SmallMirlox, 13, 2, 3, SetUpMirlox)           \
  X(MediumMirlox, 14, 8, 9, SetUpMirlox)          \
  X(SmallTavik, 15, 2, 3, SetUpTavik)             \
  X(Borvell, 16, 12, 14, SetUpBorvell)            \
  X(Travine, 18, 8, 9, SetUpTravine)              \
  X(Fendrake, 19, 8, 9, SetUpFendrake)            \
  X(SmallTravine, 20, 2, 3, SetUpTravine)         \
  X(SmallBorvell, 21, 2, 3, SetUpBorvell)         \
  X(SmallFendrake, 22, 2, 3, SetUpFendrake)       \
  X(Ostrel, 23, 10, 11, SetUpOstrel)              \
  X(SmallOstrel, 24, 2, 3, SetUpOstrel)

enum Chip : int32_t {
#define KORVANE_CHIP(name, id, ...) k##name = id,
  KORVANE_CHIPS(KORVANE_CHIP)
#undef KORVANE_CHIP
};

// "Tavik".
std::string NameOfChip(Chip chip);
std::optional<Chip> FindChip(std::string_view name);

// Nothing if no chip has this id.
std::optional<common::hardware::HwConfig> HardwareConfigForHardwareId(
    int32_t hardware_id);

}  // namespace korvane

#endif  // KORVANE_COMPILER_HARDWARE_SETUP_KNOWN_IPUS_H_
