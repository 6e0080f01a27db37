#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/AltType.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr const char* kNames[] = {
    "ets_IDENTITY",     "ets_TRANS",    "ets_TRANS_SCALE",
    "ets_RIGID",        "ets_LINEAR",   "ets_TRANS_SCALE_XYZ",
    "ets_RIGID_MIRROR", "ets_RIGID_L2", "ets_RIGID_MIRROR_L2"};
constexpr int32 kCount = sizeof(kNames) / sizeof(kNames[0]);

}  // namespace

ebs_String ets_string(ets_AltType altTypeA) {
  if (altTypeA < 1 || altTypeA > kCount) {
    throw ert_Error(
        "ebs_String ets_string( ets_AltType altTypeA ): invalid type number "
        "'%i'",
        altTypeA);
  }
  return ebs_String(kNames[altTypeA - 1]);
}

ets_AltType ets_altType(const ebs_String& stringA) {
  for (int32 i = 0; i < kCount; ++i) {
    if (stringA == kNames[i]) return static_cast<ets_AltType>(i + 1);
  }
  throw ert_Error(
      "ets_AltType ets_altType( ebs_String stringA ): invalid string '%s'",
      stringA.c_str());
}

esm_OutStream& operator<<(esm_OutStream& outA, ets_AltType altTypeA) {
  const ebs_String name = ets_string(altTypeA);
  return outA.isText() ? outA << name.c_str()
                       : outA << static_cast<int32>(altTypeA);
}

esm_InStream& operator>>(esm_InStream& inA, ets_AltType& altTypeA) {
  if (!inA.isText()) {
    int32 number = 0;
    inA >> number;
    ets_string(static_cast<ets_AltType>(number));  // Raises for others.
    altTypeA = static_cast<ets_AltType>(number);
    return inA;
  }
  ebs_String string;
  if (inA.lookAhead("\"")) {
    string.read(inA);
  } else {
    string.readToken(inA);
  }
  altTypeA = ets_altType(string);
  return inA;
}

FACE_NAMESPACE_END
