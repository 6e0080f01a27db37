/*
 * Sets is_preloaded on a program's buffers in two stages. First a list of names is taken from the
 * property kPreloadBufferList or, where that is absent, built from the types and sizes of the
 * buffers and stored there. Then the flags are worked out anew from that list, from the type
 * IO_GROUP_LOCAL and from a name suffix. The options matter just while the list is built.
 */
#include "korvane/compiler/translation/util/preload_selection.h"

#include <cstdint>
#include <string>
#include <vector>

#include "absl/strings/match.h"
#include "base/check.h"
#include "base/vlog.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/program_buffer.h"
#include "korvane/compiler/representation/program_properties.h"

namespace korvane::translation {
namespace {

constexpr char kParametersSuffix[] = ".ipu_params";

// How many words of memory hold the elements of one position.
int64_t CountWords(const ProgramBuffer& buffer) {
  const int64_t bits = buffer.element.width();
  // Rounds down rather than towards zero, which matters below z 0: 8-bit elements at z -1 and 0 in
  // 16-bit words give first = -1 and last = 0, so 2 words. Truncation would make both 0 and count
  // 1.
  const int64_t first =
      base::FloorOfRatio(buffer.min_z * bits, buffer.element_width);
  const int64_t last =
      base::FloorOfRatio((buffer.max_z + 1) * bits - 1, buffer.element_width);
  CHECK_GE(last - first + 1, 0) << buffer;
  return last - first + 1;
}

bool ShouldPreload(const ProgramBuffer& buffer,
                   const TranslatorOptions& options) {
  switch (buffer.type) {
    case IO_INPUT:
    case IO_OUTPUT:
    case IO_ACCUMULATOR:
      return !options.use_line_buffer_io;
    case IO_LUT:
    case IO_GROUP_LOCAL:
      return true;
    case IO_CONSTANTS:
    case IO_BLOCK_CONSTANTS:
      // The limit itself is already too large: 256 words don't pass a threshold of 256, but 255
      // do.
      return buffer.x.scale * buffer.y.scale * CountWords(buffer) <
             options.preload_table_threshold;
    case IO_LOCAL:
      break;
  }
  return false;
}

std::vector<std::string> ChooseBuffers(const Program& program,
                                       const TranslatorOptions& options) {
  std::vector<std::string> names;
  for (const ProgramBuffer& buffer : program.buffers()) {
    if (ShouldPreload(buffer, options)) names.push_back(buffer.name);
  }
  return names;
}

}  // namespace

void SelectPreloadBuffers(Program* program, const TranslatorOptions& options) {
  VLOG(2) << "Select preload buffers for " << program->name();
  ProgramProperties& properties = program->properties();
  // Log readers know these texts as they are.
  if (properties.HasStringProperty(kPreloadBufferList)) {
    VLOG(2) << "preload_buffer_list specified in the proram.";
  } else {
    VLOG(2) << "No preload_buffer_list in the proram. Select based on "
               "threshold: "
            << options.preload_table_threshold;
    properties.SetStringProperty(kPreloadBufferList,
                                 ChooseBuffers(*program, options));
  }
  // Clears what an earlier call has set, so a buffer that has left the list loses its flag.
  // Groups' buffers and parameters keep theirs even if the list omits them.
  for (ProgramBuffer& buffer : program->buffers()) {
    buffer.is_preloaded = buffer.type == IO_GROUP_LOCAL ||
                          absl::EndsWith(buffer.name, kParametersSuffix);
  }
  // The list may name buffers that the program has no more.
  for (const std::string& name :
       properties.GetStringProperty(kPreloadBufferList)) {
    ProgramBuffer* const buffer = program->FindBuffer(name);
    if (buffer == nullptr) continue;
    buffer->is_preloaded = true;
    VLOG(2) << "  Buffer " << name << " is set to preload buffer.";
  }
}

}  // namespace korvane::translation
