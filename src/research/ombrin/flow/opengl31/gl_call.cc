/*
 * Drains the error flags of GL into a single status and, for GL_CALL, adds the place of the call.
 * GL keeps errors until somebody asks, so one that an unchecked call left behind is reported by
 * the next checked one.
 */
#include "research/ombrin/flow/opengl31/gl_call.h"

#include <string>

#include "absl/strings/str_cat.h"

namespace research::ombrin::flow::opengl {
namespace {

// A lost context can report its error for ever.
constexpr int kMaxErrors = 16;

const char* ErrorText(GLenum error) {
  switch (error) {
    case GL_INVALID_ENUM:
      return "[GL_INVALID_ENUM]: An unacceptable value is specified for an "
             "enumerated argument.";
    case GL_INVALID_VALUE:
      return "[GL_INVALID_VALUE]: A numeric argument is out of range.";
    case GL_INVALID_OPERATION:
      return "[GL_INVALID_OPERATION]: The specified operation is not allowed "
             "in the current state.";
    case GL_OUT_OF_MEMORY:
      return "[GL_OUT_OF_MEMORY]: There is not enough memory left to execute "
             "the command.";
    case GL_INVALID_FRAMEBUFFER_OPERATION:
      return "[GL_INVALID_FRAMEBUFFER_OPERATION]: The framebuffer object is "
             "not complete.";
    default:
      return "[UNKNOWN_GL_ERROR]";
  }
}

}  // namespace

util::Status GetGlErrors(GLenum (*next_error)()) {
  if (next_error == nullptr) next_error = glGetError;
  GLenum error = next_error();
  if (error == GL_NO_ERROR) return util::OkStatus();
  std::string message = ErrorText(error);
  // GL can hold several flags and each query clears one, so reading goes on until none is left.
  // The first error is already in the message, hence at most 15 more.
  for (int i = 1; i < kMaxErrors; ++i) {
    error = next_error();
    if (error == GL_NO_ERROR) break;
    absl::StrAppend(&message, ",", ErrorText(error));
  }
  return util::InternalError(message);
}

// Keeps the code and appends to the text, as in "...: glBindBuffer in file.cc:12". Success returns
// early, without building a string.
util::Status GetGlErrors(const GlCallSite& site, GLenum (*next_error)()) {
  const util::Status status = GetGlErrors(next_error);
  if (status.ok()) return status;
  return util::Status(status.error_code(),
                      absl::StrCat(status.message(), ": ", site.function,
                                   " in ", site.file, ":", site.line));
}

}  // namespace research::ombrin::flow::opengl
