#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_INTASSOC_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_INTASSOC_H_

#include <map>
#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Object.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"

FACE_NAMESPACE_BEGIN

// Names and their numbers, each of which occurs once: the landmarks of a face
// and the ids of their nodes.
//
//   for (const auto& [name, id] : assoc) ...   // In the order of the names.
//
// As an ebs_Object it equals every other association.
class ebs_IntAssoc : public ebs_Object {
 public:
  FACE_CLASS_ID(ebs_IntAssoc)

  ebs_Object& operator=(const ebs_Object& objectA) override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
  void free() override;

  int32 size() const { return static_cast<int32>(keysE.size()); }
  auto begin() const { return keysE.begin(); }
  auto end() const { return keysE.end(); }

  // Raises if the string is empty, or if it or the key are there already.
  void add(const ebs_String& stringA, int32 keyA);
  // Leave the second argument as it is if the first is not there.
  bool find(const ebs_String& stringA, int32& keyA) const;
  bool find(int32 keyA, ebs_String& stringA) const;

 private:
  std::map<std::string, int32> keysE;
  std::map<int32, std::string> stringsE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_INTASSOC_H_
