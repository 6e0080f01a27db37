#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/AltType.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/EnumNames.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr ebs_EnumNames<ets_AltType> kNames = {
    {{ets_IDENTITY, "ets_IDENTITY"},
     {ets_TRANS, "ets_TRANS"},
     {ets_TRANS_SCALE, "ets_TRANS_SCALE"},
     {ets_RIGID, "ets_RIGID"},
     {ets_LINEAR, "ets_LINEAR"},
     {ets_TRANS_SCALE_XYZ, "ets_TRANS_SCALE_XYZ"},
     {ets_RIGID_MIRROR, "ets_RIGID_MIRROR"},
     {ets_RIGID_L2, "ets_RIGID_L2"},
     {ets_RIGID_MIRROR_L2, "ets_RIGID_MIRROR_L2"}},
    "ebs_String ets_string( ets_AltType altTypeA ): invalid type number '%i'",
    "ets_AltType ets_altType( ebs_String stringA ): invalid string '%s'"};

}  // namespace

ebs_String ets_string(ets_AltType altTypeA) { return kNames.name(altTypeA); }

ets_AltType ets_altType(const ebs_String& stringA) {
  return kNames.value(stringA);
}

esm_OutStream& operator<<(esm_OutStream& outA, ets_AltType altTypeA) {
  return kNames.write(outA, altTypeA);
}

esm_InStream& operator>>(esm_InStream& inA, ets_AltType& altTypeA) {
  return kNames.readKnown(inA, altTypeA);
}

FACE_NAMESPACE_END
