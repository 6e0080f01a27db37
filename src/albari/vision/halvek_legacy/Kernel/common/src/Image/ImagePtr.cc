#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImagePtr.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/AbsPhaseImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ComplexImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/IntImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PyramidalImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/SegmLCByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ShortImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/StereoImage.h"

FACE_NAMESPACE_BEGIN

namespace {

eim_Image* newImage(int32 typeA) {
  switch (typeA) {
    case eim_BYTE_IMAGE:
      return new eim_ByteImage;
    case eim_FLOAT_IMAGE:
      return new eim_FloatImage;
    case eim_COMPLEX_IMAGE:
      return new eim_ComplexImage;
    case eim_ABS_PHASE_IMAGE:
      return new eim_AbsPhaseImage;
    case eim_RGB_BYTE_IMAGE:
      return new eim_RGBByteImage;
    case eim_SEGM_LC_BYTE_IMAGE:
      return new eim_SegmLCByteImage;
    case eim_INT_IMAGE:
      return new eim_IntImage;
    case eim_SHORT_IMAGE:
      return new eim_ShortImage;
    case eim_PYRAMIDAL_IMAGE:
    case eim_PYRAMIDAL_IMAGE + eim_BYTE_IMAGE:
      return new eim_PyramidalImage;
    case eim_STEREO_IMAGE:
    case eim_STEREO_IMAGE + eim_BYTE_IMAGE:
    case eim_STEREO_IMAGE + eim_RGB_BYTE_IMAGE:
    case eim_STEREO_IMAGE + eim_UV_BYTE_IMAGE:
    case eim_STEREO_IMAGE + eim_SEGM_LC_BYTE_IMAGE:
    case eim_STEREO_IMAGE + eim_PYRAMIDAL_IMAGE + eim_BYTE_IMAGE:
      return new eim_StereoImage(static_cast<eim_ImageType>(typeA));
    default:
      return nullptr;
  }
}

}  // namespace

eim_ImagePtr& eim_ImagePtr::create(eim_ImageType typeA) {
  eim_Image* const imagePtr = newImage(typeA);
  if (imagePtr == nullptr) {
    throw ert_Error(
        "eim_ImagePtr& eim_ImagePtr::create( eim_ImageType typeA ): unhandled "
        "type '%s'",
        eim_string(typeA).c_str());
  }
  adopt(imagePtr);
  return *this;
}

eim_ImagePtr& eim_ImagePtr::create(const ebs_ClassId& classIdA) {
  if (!classIdA.isDerivedFrom(eim_Image::staticClassId())) {
    throw ert_Error(
        "eim_ImagePtr::create( const ebs_ClassId& classIdA ): request to "
        "create a class '%s' that is not derived from eim_Image",
        classIdA.name);
  }
  return *this = ebs_ObjectPtr().create(classIdA);
}

eim_ImagePtr& eim_ImagePtr::operator=(const ebs_ObjectPtr& objectPtrA) {
  eim_Image* const imagePtr =
      objectPtrA ? ebs_cast<eim_Image>(*objectPtrA) : nullptr;
  if (objectPtrA && imagePtr == nullptr) {
    throw ert_Error(
        "eim_ImagePtr& eim_ImagePtr::operator=( const ebs_ObjectPtr& "
        "objectPtrA ): pointer references wrong object '%s'",
        objectPtrA->classId().name);
  }
  *this = imagePtr;
  return *this;
}

esm_InStream& eim_ImagePtr::load(esm_InStream& inA) {
  ebs_ClassId classId;
  classId.peek(inA);
  if (!classId.isDerivedFrom(eim_Image::staticClassId())) {
    throw ert_Error(
        "esm_InStream& eim_ImagePtr::load( esm_InStream& inA ): unsupported "
        "file format");
  }
  ebs_ObjectPtr loaded;
  loaded.create(classId);
  loaded->read(inA);
  *this = loaded;
  return inA;
}

FACE_NAMESPACE_END
