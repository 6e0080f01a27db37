#include "albari/vision/halvek_legacy/VisualSensing/Converter/test_creators.h"

#include "albari/vision/halvek_legacy/VisualSensing/Converter/Library.h"

FACE_NAMESPACE_BEGIN

namespace {

// A library that the catalogue leaves empty.
constexpr ebs_LibType kLibrary = 1044;

ebs_ClassId classIds[] = {
    {0x414000, "vfx_NoClass", "vfx_NoClass"},
    {0x414001, "vfx_TestFvc", "vcv_FeatureVectorCreator"}};

ebs_Object* create(uint32 classIdA) {
  return ebs_createOneOf<vfx_TestFvc>("vfx_create", classIdA);
}

}  // namespace

const ebs_ClassId& vfx_TestFvc::staticClassId() { return classIds[1]; }

ebs_Object& vfx_TestFvc::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<vfx_TestFvc>(objectA);
}

float vfx_TestFvc::process(const eim_Image&, const egp_SpatialGraph&,
                           ets_FloatVec& vecA) const {
  vecA = features;
  return weight;
}

void vfx_initLib() {
  static ebs_Once once;
  once.run([] {
    vcv_initLib();
    vbs_registerLib(kLibrary, classIds, 2, &create);
  });
}

FACE_NAMESPACE_END
