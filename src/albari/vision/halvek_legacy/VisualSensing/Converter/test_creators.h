#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_TEST_CREATORS_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_TEST_CREATORS_H_

#include "albari/vision/halvek_legacy/VisualSensing/Converter/FeatureVectorCreator.h"

FACE_NAMESPACE_BEGIN

// Stand-ins for tests, which files may name.

// Says the same of every face.
class vfx_TestFvc : public vcv_FeatureVectorCreator {
 public:
  static const ebs_ClassId& staticClassId();
  const ebs_ClassId& classId() const override { return staticClassId(); }
  ebs_Object& operator=(const ebs_Object& objectA) override;

  float process(const eim_Image& imageA, const egp_SpatialGraph& graphA,
                ets_FloatVec& vecA) const override;

  ets_FloatVec features;
  float weight = 1;
};

// Makes them known, and all that vcv_initLib() does.
void vfx_initLib();

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_TEST_CREATORS_H_
