/*
 * Raises an error once the longer side of a face passes the limit: 8192 x 8192 pixels are
 * accepted, 8193 x 1 are not.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Limits.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"

FACE_NAMESPACE_BEGIN

void eim_requireFaceSize(int64 widthA, int64 heightA, const char* functionA) {
  if (std::max(widthA, heightA) <= eim_MAX_FACE_SIDE) return;
  throw ert_Error("%s:\na face of %lli x %lli pixels is too large", functionA,
                  static_cast<long long>(widthA),
                  static_cast<long long>(heightA));
}

FACE_NAMESPACE_END
