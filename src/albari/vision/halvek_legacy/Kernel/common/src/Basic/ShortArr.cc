/*
 * Compares arrays by length and elements, and adds up their elements.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ShortArr.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ArrStatistics.h"

FACE_NAMESPACE_BEGIN

bool ebs_ShortArr::operator==(const ebs_ShortArr& arrA) const {
  return std::equal(begin(), end(), arrA.begin(), arrA.end());
}

int32 ebs_ShortArr::sum() const {
  if (ebs_isEmpty(*this, "int32 ebs_ShortArr::sum() const")) return 0;
  // Unsigned, so that overflow wraps instead of being undefined. Negative elements still count
  // right: 1 + (-2) becomes 4294967295, which is -1 again as int32.
  uint32 sum = 0;
  for (const int16 element : *this) sum += element;
  return static_cast<int32>(sum);
}

FACE_NAMESPACE_END
