#ifndef KORVANE_COMPILER_TRANSLATION_UTIL_PRELOAD_SELECTION_H_
#define KORVANE_COMPILER_TRANSLATION_UTIL_PRELOAD_SELECTION_H_

#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/translation/util/translator_options.h"

namespace korvane::translation {

// Decides which buffers are loaded before the program runs: small tables, and
// where line buffers aren't used, images. The program remembers the choice as
// its property kPreloadBufferList. From then on that list decides, whatever the
// options say.
void SelectPreloadBuffers(Program* program, const TranslatorOptions& options);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_UTIL_PRELOAD_SELECTION_H_
