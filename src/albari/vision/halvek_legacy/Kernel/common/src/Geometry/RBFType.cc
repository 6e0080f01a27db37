#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/RBFType.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/EnumNames.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr ebs_EnumNames<ege_RBFType> kNames = {
    {{ege_RBF_IDENTITY, "ege_RBF_IDENTITY"},
     {ege_RBF_LINEAR, "ege_RBF_LINEAR"},
     {ege_RBF_THIN_PLATE_SPLINE, "ege_RBF_THIN_PLATE_SPLINE"},
     {ege_RBF_GAUSSIAN, "ege_RBF_GAUSSIAN"},
     {ege_RBF_GAUSSIAN_AUTO, "ege_RBF_GAUSSIAN_AUTO"},
     {ege_RBF_GAUSSIAN_AUTO_LOCAL, "ege_RBF_GAUSSIAN_AUTO_LOCAL"},
     {ege_RBF_TRANS_FUNC, "ege_RBF_TRANS_FUNC"},
     {ege_RBF_ONE_SIDE_CUBIC_SPLINE, "ege_RBF_ONE_SIDE_CUBIC_SPLINE"},
     {ege_RBF_HAIRY, "ege_RBF_HAIRY"},
     {ege_RBF_HAIRY_AUTO, "ege_RBF_HAIRY_AUTO"},
     {ege_RBF_HAIRY_AUTO_LOCAL, "ege_RBF_HAIRY_AUTO_LOCAL"}},
    "ets_string( ege_RBFType ): invalid type number '%i'",
    "ege_RBFType( ebs_String stringA ): invalid string '%s'"};

}  // namespace

ebs_String ets_string(ege_RBFType rbfTypeA) { return kNames.name(rbfTypeA); }

ege_RBFType ege_rbfType(const ebs_String& stringA) {
  return kNames.value(stringA);
}

esm_OutStream& operator<<(esm_OutStream& outA, ege_RBFType rbfTypeA) {
  return kNames.write(outA, rbfTypeA);
}

esm_InStream& operator>>(esm_InStream& inA, ege_RBFType& rbfTypeA) {
  return kNames.readKnown(inA, rbfTypeA);
}

FACE_NAMESPACE_END
