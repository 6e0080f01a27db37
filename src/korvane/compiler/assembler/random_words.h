#ifndef KORVANE_COMPILER_ASSEMBLER_RANDOM_WORDS_H_
#define KORVANE_COMPILER_ASSEMBLER_RANDOM_WORDS_H_

#include <string>

#include "korvane/interfaces/hardware/hw_config.h"

namespace korvane::assembler {

// Words that this version of the processor can run, as text. Long enough, the
// program uses every operation that there is. It always is the same.
std::string MakeRandomProgram(common::hardware::IsaVersion version,
                              int num_words);

}  // namespace korvane::assembler

#endif  // KORVANE_COMPILER_ASSEMBLER_RANDOM_WORDS_H_
