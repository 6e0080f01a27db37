/*
 * Lets a pointer to a drawing target take over a general object pointer, raising before it changes
 * if the class does not fit.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Graphics.h"

FACE_NAMESPACE_BEGIN

egr_GraphicsPtr& egr_GraphicsPtr::operator=(const ebs_ObjectPtr& objectPtrA) {
  egr_Graphics* const graphicsPtr =
      objectPtrA ? ebs_cast<egr_Graphics>(*objectPtrA) : nullptr;
  // An empty pointer is no error and clears this one.
  if (objectPtrA && graphicsPtr == nullptr) {
    throw ert_Error(
        "egr_GraphicsPtr& egr_GraphicsPtr::operator=( const ebs_ObjectPtr& "
        "objectPtrA ): cannot convert class '%s*' to '%s*'",
        objectPtrA->classId().name, egr_Graphics::staticClassId().name);
  }
  *this = graphicsPtr;
  return *this;
}

FACE_NAMESPACE_END
