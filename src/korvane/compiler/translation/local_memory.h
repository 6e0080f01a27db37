#ifndef KORVANE_COMPILER_TRANSLATION_LOCAL_MEMORY_H_
#define KORVANE_COMPILER_TRANSLATION_LOCAL_MEMORY_H_

#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/translation/util/translator_options.h"

namespace korvane::translation {

// Keeps a program's memories in registers as far as the elements of all their
// accesses are known. Such a memory has no elements any more. One that is read
// where nothing was written yet may hold what an earlier round has left, and
// stays.
void PrepareLocalMemory(Program* program, const TranslatorOptions& options);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_LOCAL_MEMORY_H_
