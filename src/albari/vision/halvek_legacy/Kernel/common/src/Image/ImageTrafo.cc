/*
 * Gives image transforms their defaults: no pair of classes is supported, and process() with one
 * argument has the other one fill a new image of the input's class.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImageTrafo.h"

FACE_NAMESPACE_BEGIN

ebs_Object& eim_ImageTrafo::operator=(const ebs_Object& objectA) {
  ebs_convert<eim_ImageTrafo>(objectA);
  return *this;
}

bool eim_ImageTrafo::supports(const ebs_ClassId&, const ebs_ClassId&) const {
  return false;
}

ebs_ObjectRef eim_ImageTrafo::process(const eim_Image& inImageA) const {
  ebs_ObjectRef image(inImageA.classId());
  process(inImageA, image.object<eim_Image>());
  return image;
}

FACE_NAMESPACE_END
