#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_ENUMNAMES_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_ENUMNAMES_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"

FACE_NAMESPACE_BEGIN

// The names of an enum whose values count from 1. Text files hold the names,
// without quotes, but they are read with them, too; binary files hold the
// numbers. Other values and names raise.
//
//   constexpr ebs_EnumNames<ets_AltType, 2> kNames = {
//       {"ets_IDENTITY", "ets_TRANS"},
//       "ebs_String ets_string( ets_AltType altTypeA )",
//       "ets_AltType ets_altType( ebs_String stringA )"};
template <typename Enum, int32 kCount>
struct ebs_EnumNames {
  ebs_String string(Enum valueA) const {
    if (valueA >= 1 && valueA <= kCount) return names[valueA - 1];
    throw ert_Error("%s: invalid type number '%i'", stringSignature, valueA);
  }
  Enum value(const ebs_String& stringA) const {
    for (int32 i = 0; i < kCount; ++i) {
      if (stringA == names[i]) return static_cast<Enum>(i + 1);
    }
    throw ert_Error("%s: invalid string '%s'", valueSignature, stringA.c_str());
  }

  esm_OutStream& write(esm_OutStream& outA, Enum valueA) const {
    const ebs_String name = string(valueA);
    return outA.isText() ? outA << name.c_str()
                         : outA << static_cast<int32>(valueA);
  }
  esm_InStream& read(esm_InStream& inA, Enum& valueA) const {
    if (!inA.isText()) {
      int32 number = 0;
      inA >> number;
      string(static_cast<Enum>(number));  // Raises for others.
      valueA = static_cast<Enum>(number);
      return inA;
    }
    ebs_String name;
    if (inA.lookAhead("\"")) {
      name.read(inA);
    } else {
      name.readToken(inA);
    }
    valueA = value(name);
    return inA;
  }

  const char* names[kCount];
  const char* stringSignature;
  const char* valueSignature;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_ENUMNAMES_H_
