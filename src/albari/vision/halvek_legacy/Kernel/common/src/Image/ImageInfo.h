#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_IMAGEINFO_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_IMAGEINFO_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Time.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Camera.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Polygon.h"

FACE_NAMESPACE_BEGIN

// What is known about an image: where it comes from, where the face is, and
// what was done to it. Modules hand it on together with the image.
class eim_ImageInfo : public ebs_Object {
 public:
  FACE_CLASS_ID(eim_ImageInfo)

  eim_ImageInfo() { principalMatrix.setIdentity(); }
  eim_ImageInfo(const eim_ImageInfo&) = default;

  // Tells the records of modules apart.
  virtual int32 kind() const { return 106; }

  eim_ImageInfo& operator=(const eim_ImageInfo&) = default;
  ebs_Object& operator=(const ebs_Object& objectA) override;
  bool operator==(const ebs_Object& objectA) const override;

  // In text, line breaks in the tag become blanks.
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
  // Empties the tag and the polygon only.
  void free() override;

  int32 id = 0;
  int32 sequenceNumber = -1;
  int32 sequenceCounter = 0;
  int32 imageNumber = 0;
  // Of the face. The polygon counts if it has vertices.
  ets_FloatRect boundingBox;
  ets_FloatPolygon boundingPolygon;
  eim_Camera cameraParam;
  ebs_String imageTag;
  ets_Float3DMat principalMatrix;
  ebs_Time acquisitionTime;
  double confidence = 0;
  bool backgroundSuppression = false;
  bool histogramEqualization = false;
};

using eim_ImageInfoPtr = ert_TmplPtr<eim_ImageInfo>;

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_IMAGEINFO_H_
