#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_VERSION_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_VERSION_H_

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ClassId.h"

FACE_NAMESPACE_BEGIN

// Objects state the version of their data, so that older libraries refuse newer
// data. 1.03 is the number 103. Classes do it in one of two ways, which differ
// in a blank and in what "1.5" means; each has to stay with its own.

// Way one: "ebs_StringArr version = 1.00", or only "1.00" in the bare form.
// "1.5" is 1.50.
void ebs_writeVersion(esm_OutStream& outA, const ebs_ClassId& cidA,
                      int32 versionA, bool bareA);
// The version of the data. Raises if it is newer than versionA.
int32 ebs_version(esm_InStream& inA, const ebs_ClassId& cidA, int32 versionA,
                  bool bareA);

// Way two: "ebs_CodeVersion version = 1.00 ", with a blank at the end. "1.5"
// is 1.05.
void ebs_writeVersionLine(esm_OutStream& outA, const ebs_ClassId& cidA,
                          int32 versionA);
int32 ebs_readVersionLine(esm_InStream& inA, const ebs_ClassId& cidA,
                          int32 versionA);

// The number alone in way two.
class ebs_Version {
 public:
  ebs_Version() = default;
  explicit ebs_Version(int32 valueA) : value(valueA) {}

  std::string string() const;
  esm_OutStream& write(esm_OutStream& outA) const;
  esm_InStream& read(esm_InStream& inA);
  // Raises if that version of a class's data is newer than this one.
  void checkNewer(const ebs_Version& versionA,
                  const ebs_ClassId& classIdA) const;

  int32 value = 0;
};

inline ebs_Version ebs_version100() { return ebs_Version(100); }

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_VERSION_H_
