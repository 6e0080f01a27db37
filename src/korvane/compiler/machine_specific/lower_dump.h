#ifndef KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_DUMP_H_
#define KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_DUMP_H_

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// The hardware reports values to the host by an interrupt, and waits until the
// host has read them:
//
//   dump <- t0, 10;    ->    interrupt <- spt, 1, "16", t0, "000a\n";
//                            stall <- src8, t0;
//
// Dumps are numbered from 1. The host knows them by these numbers.
class LowerDump final : public BaseTranslation {
 public:
  using BaseTranslation::BaseTranslation;
  void Translate() override;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_DUMP_H_
