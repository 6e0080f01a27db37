/*
 * Runs several creators on one face, joins their vectors in order, and applies the map to the
 * whole. read() fills and checks a separate object before it replaces this one, so creators and
 * map stay as they were if the text is bad.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Converter/FeatureVectorCreator.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/OptionalField.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/MapVector.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VectorMap.h"

FACE_NAMESPACE_BEGIN

esm_InStream& vcv_FvcCatArr::read(esm_InStream& inA) {
  vcv_FeatureVectorCreator::read(inA);
  const ebs_FieldReader reader{inA, ebs_version(inA, staticClassId(), kRecord)};
  vcv_FvcCatArr stored;
  reader("arr =", stored.creators);
  if (ebs_hasField(inA, "vec map =")) reader("vec map =", stored.vectorMap);
  stored.checkConsistency();
  *this = stored;
  return inA;
}

float vcv_FvcCatArr::process(const eim_Image& imageA,
                             const egp_SpatialGraph& graphA,
                             ets_FloatVec& vecA) const {
  ets_FloatVec joined;
  ets_FloatVec part;
  float weights = 0;
  for (int32 i = 0; i < creators.size(); ++i) {
    weights += creators.elementAs<vcv_FeatureVectorCreator>(i).process(
        imageA, graphA, part);
    // Each creator replaces part, so it is appended before the next one runs.
    joined.append(part);
  }
  ets_mapVector(vectorMap, joined);
  vecA = joined;
  // Weights of 1 and 0.5 give 0.75. Without creators the result is 0, which avoids a division by
  // zero.
  return creators.size() > 0 ? weights / static_cast<float>(creators.size())
                             : 0;
}

void vcv_FvcCatArr::checkConsistency() const {
  constexpr const char* kSignature =
      "void vcv_FvcCatArr::checkConsistency() const";
  for (int32 i = 0; i < creators.size(); ++i) {
    const ebs_Object* const creator = creators[i].object();
    // An empty element is an error, since process() calls each one; an empty map below is allowed.
    if (creator != nullptr &&
        ebs_cast<vcv_FeatureVectorCreator>(*creator) != nullptr) {
      continue;
    }
    throw ert_Error("%s:\ninvalid fvc object '%s' in arrE[ %i ]\n", kSignature,
                    creator != nullptr ? creator->classId().name : "NULL", i);
  }
  const ebs_Object* const map = vectorMap.object();
  if (map != nullptr && ebs_cast<ets_VectorMap>(*map) == nullptr) {
    throw ert_Error("%s:\ninvalid vecMapE '%s'", kSignature,
                    map->classId().name);
  }
}

FACE_NAMESPACE_END
