/*
 * Holds the standard streams and connects them to the descriptors of the process. Until then their
 * pointers are empty, and target() raises with the name of the function that was called.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/StreamRef.h"

#include <unistd.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"

FACE_NAMESPACE_BEGIN

esm_OutStreamRef esm_out;
esm_OutStreamRef esm_err;
esm_OutStreamRef esm_log;
esm_InStreamRef esm_in;

esm_InStream& esm_InStreamRef::target(const char* functionA) const {
  if (ptr) return *ptr;
  throw esm_Error(
      "%s: no output stream attached (forgot to initialize library ?)",
      functionA);
}

esm_OutStream& esm_OutStreamRef::target(const char* functionA) const {
  if (ptr) return *ptr;
  throw esm_Error(
      "%s: no output stream attached (forgot to initialize library ?)",
      functionA);
}

void esm_connectStandardStreams() {
  esm_out.ptr.adopt(new esm_OutFStream(STDOUT_FILENO, esm_IO_TEXT));
  esm_err.ptr.adopt(new esm_OutFStream(STDERR_FILENO, esm_IO_TEXT));
  // Has to come after esm_out is connected, because it takes the stream that esm_out has at this
  // moment.
  esm_log = esm_out;
  esm_in.ptr.adopt(new esm_InFStream(STDIN_FILENO, esm_IO_TEXT));
}

FACE_NAMESPACE_END
