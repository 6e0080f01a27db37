#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TIME_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TIME_H_

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ClassId.h"

FACE_NAMESPACE_BEGIN

// A moment, new ones the current. Text "Thu Jan  1 01:00:00.000 +0h 1970" and a
// line feed, in local time to the millisecond; +1h stands for daylight saving
// time.
class ebs_Time {
 public:
  ebs_Time();
  explicit ebs_Time(double secondsA) : seconds(secondsA) {}

  FACE_STATIC_CLASS_ID(ebs_Time)
  const ebs_ClassId& classId() const { return staticClassId(); }

  // From the text. If that raises, the time stays.
  ebs_Time& time(const std::string& timeA);
  std::string string() const;

  esm_OutStream& write(esm_OutStream& outA) const;
  esm_InStream& read(esm_InStream& inA);

  double seconds;  // Since the start of 1970, UTC.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TIME_H_
