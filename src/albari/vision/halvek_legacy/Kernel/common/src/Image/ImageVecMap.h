/*
 * Base of the classes that turn an image into a vector of features: they supply the map() that
 * fills a vector, and the other ways to call it lead there.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_IMAGEVECMAP_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_IMAGEVECMAP_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Image.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVec.h"

FACE_NAMESPACE_BEGIN

// Computes the features of an image. Any two of them are equal unless their
// classes compare more.
class eim_ImageVecMap : public ebs_Object {
 public:
  FACE_CLASS_ID(eim_ImageVecMap)

  ebs_Object& operator=(const ebs_Object& objectA) override;
  // Virtual, so that the assignment from ebs_Object reaches classes that have settings to copy.
  virtual eim_ImageVecMap& operator=(const eim_ImageVecMap&) { return *this; }
  bool operator==(const ebs_Object& objectA) const override;

  virtual void map(const eim_Image& imageA, ets_FloatVec& vecA) const = 0;
  virtual ets_FloatVec map(const eim_Image& imageA) const;
  ets_FloatVec operator()(const eim_Image& imageA) const { return map(imageA); }

 protected:
  // Construction and copying are left to derived classes, as a copy through the base would lose
  // what they add.
  eim_ImageVecMap() = default;
  eim_ImageVecMap(const eim_ImageVecMap&) = default;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_IMAGEVECMAP_H_
