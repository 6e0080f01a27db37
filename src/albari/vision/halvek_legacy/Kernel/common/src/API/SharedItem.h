#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_SHAREDITEM_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_SHAREDITEM_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectList.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"

FACE_NAMESPACE_BEGIN

// An object that the modules of a list find by its name. All items are equal.
class epi_SharedItem : public ebs_TmplRecord<epi_SharedItem> {
 public:
  FACE_CLASS_ID(epi_SharedItem)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_NAME};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("name = ", selfA.name);
    visitA("maintenance name = ", selfA.maintenanceName);
    visitA("shared ref = ", selfA.sharedRef);
  }

  void collectivate() override;
  void free() override { *this = epi_SharedItem(); }

  ebs_String name;
  ebs_String maintenanceName;  // For people only.
  ebs_ObjectRef sharedRef;
};

class epi_SharedItemManager : public ebs_TmplRecord<epi_SharedItemManager> {
 public:
  FACE_CLASS_ID(epi_SharedItemManager)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_NAME};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("shared item list = ", selfA.items);
  }

  void collectivate() override { items.collectivate(); }
  void free() override { items.free(); }

  // The first item of that name. Null if there is none.
  const epi_SharedItem* find(const ebs_String& nameA) const;

  ebs_ObjectList items;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_SHAREDITEM_H_
