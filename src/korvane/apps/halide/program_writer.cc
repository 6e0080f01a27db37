#include "korvane/apps/halide/program_writer.h"

namespace korvane::halide {

std::string ProgramWriter::Constant(const std::string& name) {
  absl::StrAppend(&head_, ".external_type __", name, " INT 16\n");
  return Scalar("ldc", "__" + name, 0);
}

void ProgramWriter::SetProperty(const std::string& name, int32_t value) {
  absl::StrAppend(&head_, ".property ", name, "=", value, "\n");
}

void ProgramWriter::SetOption(const std::string& name, int32_t value) {
  SetProperty(absl::StrCat("__translator_option_", name), value);
}

std::string ProgramWriter::Finish() const {
  return absl::StrCat(head_, body_, "terminate;\n");
}

}  // namespace korvane::halide
