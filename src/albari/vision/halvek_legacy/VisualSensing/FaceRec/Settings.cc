#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/Settings.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/EnumNames.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr ebs_EnumNames<vfr_SimNorm> kSimNorms = {
    {{vfr_SIM_NORM_MAX, "vfr_SIM_NORM_MAX"},
     {vfr_SIM_NORM_AVG, "vfr_SIM_NORM_AVG"},
     {vfr_SIM_NORM_RMS, "vfr_SIM_NORM_RMS"}},
    "const char* vfr_name( vfr_SimNorm simNormA ): unhandled type value '%u'",
    "vfr_SimNorm vfr_simNorm( const char* nameA ): could not parse '%s'"};

constexpr ebs_EnumNames<vfr_CmplVecDataType> kCmplVecDataTypes = {
    {{vfr_ABS_ONLY, "vfr_ABS_ONLY"},
     {vfr_PHS_ONLY, "vfr_PHS_ONLY"},
     {vfr_ABS_PHS_CONCAT, "vfr_ABS_PHS_CONCAT"},
     {vfr_ABS_PHS_INTERL, "vfr_ABS_PHS_INTERL"}},
    "const char* vfr_name( vfr_CmplVecDataType cmplVecDataTypeA ): unhandled "
    "type value '%u'",
    "vfr_CmplVecDataType vfr_cmplVecDataType( const char* nameA ): could not "
    "parse '%s'"};

constexpr ebs_EnumNames<vfr_GroupSimType> kGroupSimTypes = {
    {{vfr_GS_AVG, "vfr_GS_AVG"},
     {vfr_GS_RMS, "vfr_GS_RMS"},
     {vfr_GS_RMC, "vfr_GS_RMC"},
     {vfr_GS_MAX, "vfr_GS_MAX"},
     {vfr_GS_MED, "vfr_GS_MED"}},
    "const char* vfr_name( vfr_GroupSimType typeA ): unhandled type value '%u'",
    "vfr_GroupSimType vfr_groupSimType( const char* nameA ): could not parse "
    "'%s'"};

}  // namespace

const char* vfr_name(vfr_SimNorm simNormA) { return kSimNorms.name(simNormA); }

const char* vfr_name(vfr_CmplVecDataType cmplVecDataTypeA) {
  return kCmplVecDataTypes.name(cmplVecDataTypeA);
}

const char* vfr_name(vfr_GroupSimType typeA) {
  return kGroupSimTypes.name(typeA);
}

vfr_SimNorm vfr_simNorm(const char* nameA) { return kSimNorms.value(nameA); }

vfr_CmplVecDataType vfr_cmplVecDataType(const char* nameA) {
  return kCmplVecDataTypes.value(nameA);
}

vfr_GroupSimType vfr_groupSimType(const char* nameA) {
  return kGroupSimTypes.value(nameA);
}

esm_OutStream& operator<<(esm_OutStream& outA, vfr_SimNorm simNormA) {
  return kSimNorms.write(outA, simNormA);
}

esm_OutStream& operator<<(esm_OutStream& outA, vfr_CmplVecDataType typeA) {
  return kCmplVecDataTypes.write(outA, typeA);
}

esm_OutStream& operator<<(esm_OutStream& outA, vfr_GroupSimType typeA) {
  return kGroupSimTypes.write(outA, typeA);
}

esm_InStream& operator>>(esm_InStream& inA, vfr_SimNorm& simNormA) {
  return kSimNorms.read(inA, simNormA);
}

esm_InStream& operator>>(esm_InStream& inA, vfr_CmplVecDataType& typeA) {
  return kCmplVecDataTypes.read(inA, typeA);
}

esm_InStream& operator>>(esm_InStream& inA, vfr_GroupSimType& typeA) {
  return kGroupSimTypes.read(inA, typeA);
}

FACE_NAMESPACE_END
