#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/Settings.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"

FACE_NAMESPACE_BEGIN

namespace {

// In the order of the values, which begin with 0.
constexpr const char* kSimNorms[] = {"vfr_SIM_NORM_MAX", "vfr_SIM_NORM_AVG",
                                     "vfr_SIM_NORM_RMS"};
constexpr const char* kCmplVecDataTypes[] = {
    "vfr_ABS_ONLY", "vfr_PHS_ONLY", "vfr_ABS_PHS_CONCAT", "vfr_ABS_PHS_INTERL"};
constexpr const char* kGroupSimTypes[] = {
    "vfr_GS_AVG", "vfr_GS_RMS", "vfr_GS_RMC", "vfr_GS_MAX", "vfr_GS_MED"};

template <uint32 Count>
const char* nameOf(const char* functionA, const char* const (&namesA)[Count],
                   int32 valueA) {
  const auto value = static_cast<uint32>(valueA);
  if (value < Count) return namesA[value];
  throw ert_Error("%s: unhandled type value '%lu'", functionA,
                  static_cast<unsigned long>(value));
}

template <typename Enum, uint32 Count>
Enum valueOf(const char* functionA, const char* const (&namesA)[Count],
             const char* nameA) {
  const ebs_String name(nameA);
  for (uint32 i = 0; i < Count; ++i) {
    if (name == namesA[i]) return static_cast<Enum>(i);
  }
  throw ert_Error("%s: could not parse '%s'", functionA, nameA);
}

template <typename Enum>
esm_OutStream& write(esm_OutStream& outA, Enum valueA) {
  return outA.isText() ? outA << vfr_name(valueA)
                       : outA << static_cast<int32>(valueA);
}

template <typename Enum>
esm_InStream& read(esm_InStream& inA, Enum (*valueOfA)(const char*),
                   Enum& valueA) {
  if (inA.isText()) {
    ebs_String name;
    name.readToken(inA);
    valueA = valueOfA(name.c_str());
  } else {
    int32 number = 0;
    inA >> number;
    valueA = static_cast<Enum>(number);
  }
  return inA;
}

}  // namespace

const char* vfr_name(vfr_SimNorm simNormA) {
  return nameOf("const char* vfr_name( vfr_SimNorm simNormA )", kSimNorms,
                simNormA);
}

const char* vfr_name(vfr_CmplVecDataType cmplVecDataTypeA) {
  return nameOf("const char* vfr_name( vfr_CmplVecDataType cmplVecDataTypeA )",
                kCmplVecDataTypes, cmplVecDataTypeA);
}

const char* vfr_name(vfr_GroupSimType typeA) {
  return nameOf("const char* vfr_name( vfr_GroupSimType typeA )",
                kGroupSimTypes, typeA);
}

vfr_SimNorm vfr_simNorm(const char* nameA) {
  return valueOf<vfr_SimNorm>("vfr_SimNorm vfr_simNorm( const char* nameA )",
                              kSimNorms, nameA);
}

vfr_CmplVecDataType vfr_cmplVecDataType(const char* nameA) {
  return valueOf<vfr_CmplVecDataType>(
      "vfr_CmplVecDataType vfr_cmplVecDataType( const char* nameA )",
      kCmplVecDataTypes, nameA);
}

vfr_GroupSimType vfr_groupSimType(const char* nameA) {
  return valueOf<vfr_GroupSimType>(
      "vfr_GroupSimType vfr_groupSimType( const char* nameA )", kGroupSimTypes,
      nameA);
}

esm_OutStream& operator<<(esm_OutStream& outA, vfr_SimNorm simNormA) {
  return write(outA, simNormA);
}

esm_OutStream& operator<<(esm_OutStream& outA, vfr_CmplVecDataType typeA) {
  return write(outA, typeA);
}

esm_OutStream& operator<<(esm_OutStream& outA, vfr_GroupSimType typeA) {
  return write(outA, typeA);
}

esm_InStream& operator>>(esm_InStream& inA, vfr_SimNorm& simNormA) {
  return read(inA, &vfr_simNorm, simNormA);
}

esm_InStream& operator>>(esm_InStream& inA, vfr_CmplVecDataType& typeA) {
  return read(inA, &vfr_cmplVecDataType, typeA);
}

esm_InStream& operator>>(esm_InStream& inA, vfr_GroupSimType& typeA) {
  return read(inA, &vfr_groupSimType, typeA);
}

FACE_NAMESPACE_END
