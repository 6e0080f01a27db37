/*
 * Finds shared items by name, and passes collectivate() on to the object that an item holds, if
 * there is one.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/API/SharedItem.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CastPtr.h"

FACE_NAMESPACE_BEGIN

void epi_SharedItem::collectivate() {
  if (sharedRef.ptr) sharedRef.ptr->collectivate();
}

const epi_SharedItem* epi_SharedItemManager::find(
    const ebs_String& nameA) const {
  for (const ebs_ObjectRef& ref : items) {
    // Objects of other classes in the list are passed over, not refused.
    const auto* const item = ebs_cast<epi_SharedItem>(ref.ptr);
    if (item != nullptr && item->name == nameA) return item;
  }
  return nullptr;
}

FACE_NAMESPACE_END
