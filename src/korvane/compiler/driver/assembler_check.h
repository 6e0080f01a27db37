#ifndef KORVANE_COMPILER_DRIVER_ASSEMBLER_CHECK_H_
#define KORVANE_COMPILER_DRIVER_ASSEMBLER_CHECK_H_

#include <string>

#include "korvane/compiler/representation/pipeline.h"
#include "korvane/compiler/translation/util/translator_options.h"
#include "korvane/interfaces/hardware/ipu_description.h"
#include "util/task/status.h"

namespace korvane::translation {

// Assembles every program, reads it back and assembles it again: both must give
// the same words. Fails after all programs, and says on the way what differs.
util::Status RunAssemblerRoundTrip(const common::hardware::IpuDescription& ipu,
                                   const TranslatorOptions& options,
                                   const Pipeline& pipeline);

// Why a program cannot be assembled; empty if it can.
std::string RoundTripSkipReason(const Program& program);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_DRIVER_ASSEMBLER_CHECK_H_
