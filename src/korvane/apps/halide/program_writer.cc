/*
 * Collects declarations and options apart from the instructions, so that they can be added at any
 * time and still precede the code in the finished text.
 */
#include "korvane/apps/halide/program_writer.h"

namespace korvane::halide {

// Constant("gain") as the first instruction declares __gain and writes "ldc st0 <- __gain, 0;".
std::string ProgramWriter::Constant(const std::string& name) {
  absl::StrAppend(&head_, ".external_type __", name, " INT 16\n");
  return Scalar("ldc", "__" + name, 0);
}

void ProgramWriter::SetOption(const std::string& name, int32_t value) {
  absl::StrAppend(&head_, ".property __translator_option_", name, "=", value,
                  "\n");
}

void ProgramWriter::SetStep(int32_t size) {
  for (const char* const axis : {"x", "y"}) {
    // At 16, the processor's own step, only the alignment is written.
    if (size < 16) SetOption(absl::StrCat("custom_stride_", axis), size);
    absl::StrAppend(&head_, ".property __start_address_alignment_", axis, "=",
                    size, "\n.property __start_address_alignment_", axis,
                    "_offset=0\n");
  }
}

void ProgramWriter::SetMirrored(const std::string& image) {
  absl::StrAppend(&head_,
                  ".property __translator_option_enforce_padding_method=\"__",
                  image, ":mirror_image\"\n");
}

std::string ProgramWriter::Finish() const {
  return absl::StrCat(head_, body_, "terminate;\n");
}

}  // namespace korvane::halide
