#include "albari/vision/halvek_legacy/Kernel/common/src/API/SharedItem.h"

void epi_SharedItem::collectivate() {
  if (sharedRef.object() != nullptr) sharedRef.object()->collectivate();
}

const epi_SharedItem* epi_SharedItemManager::find(
    const ebs_String& nameA) const {
  for (const ebs_ObjectRef& ref : items) {
    const auto* const item =
        ref.ptr ? ebs_cast<epi_SharedItem>(*ref.ptr) : nullptr;
    if (item != nullptr && item->name == nameA) return item;
  }
  return nullptr;
}
