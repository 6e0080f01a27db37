/*
 * Fills an image pointer by type, by class, from a general object pointer or from a stream. The
 * request is checked before the pointer changes, so it keeps its earlier image when one is
 * refused. Creation by class and loading both end in the assignment from a general pointer.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImagePtr.h"

FACE_NAMESPACE_BEGIN

eim_ImagePtr& eim_ImagePtr::create(eim_ImageType typeA) {
  eim_Image* const imagePtr = eim_newImage(typeA);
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
  // The new object is held by a temporary until the assignment below has taken it over.
  return *this = ebs_ObjectPtr().create(classIdA);
}

eim_ImagePtr& eim_ImagePtr::operator=(const ebs_ObjectPtr& objectPtrA) {
  // A null pointer is accepted and makes this one null. Only an object that is no image is an
  // error.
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
  // Only looks ahead: read below starts with the class name again.
  classId.peek(inA);
  if (!classId.isDerivedFrom(eim_Image::staticClassId())) {
    throw ert_Error(
        "esm_InStream& eim_ImagePtr::load( esm_InStream& inA ): unsupported "
        "file format");
  }
  // Reading goes into a local pointer, so an error halfway leaves the earlier image in place.
  ebs_ObjectPtr loaded;
  loaded.create(classId);
  loaded->read(inA);
  *this = loaded;
  return inA;
}

FACE_NAMESPACE_END
