/*
 * Lets feature maps be assigned and compared by class alone, and returns features by value through
 * the map() that fills a vector.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImageVecMap.h"

FACE_NAMESPACE_BEGIN

ebs_Object& eim_ImageVecMap::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<eim_ImageVecMap>(objectA);
}

bool eim_ImageVecMap::operator==(const ebs_Object& objectA) const {
  return ebs_cast<eim_ImageVecMap>(objectA) != nullptr;
}

ets_FloatVec eim_ImageVecMap::map(const eim_Image& imageA) const {
  ets_FloatVec vec;
  map(imageA, vec);
  return vec;
}

FACE_NAMESPACE_END
