#ifndef KORVANE_COMPILER_DRIVER_DUMP_FILE_H_
#define KORVANE_COMPILER_DRIVER_DUMP_FILE_H_

#include <string>
#include <string_view>

#include "korvane/compiler/translation/util/translator_options.h"

// Files for developers, in the folder that the options name.
namespace korvane::translation {

// Names come from stored pipelines: they cannot lead to other folders.
std::string GetDumpPath(const TranslatorOptions& options,
                        std::string_view name);

// A file that cannot be written is left out.
void WriteDump(const std::string& path, const std::string& text);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_DRIVER_DUMP_FILE_H_
