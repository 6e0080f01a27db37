#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_MODULELIST_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_MODULELIST_H_

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Module.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/SharedItem.h"

FACE_NAMESPACE_BEGIN

// Modules as one: each works on what the one before it hands out, or they
// compete and the best result counts.
//
//   epi_ModuleList list;
//   list.append(detector);
//   list.append(landmarker);
//   const epi_CommonDCR result = list.process(carrier);
//
// Modules are copied into the list.
class epi_ModuleList : public epi_Module {
 public:
  FACE_CLASS_ID(epi_ModuleList)

  epi_ModuleList() = default;
  epi_ModuleList(const epi_ModuleList& listA) : epi_ModuleList() {
    *this = listA;
  }
  ~epi_ModuleList() override { free(); }

  epi_ModuleList& operator=(const epi_ModuleList& listA);
  // Takes the modules of a list of objects, too.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  // Reads lists of objects, too, and "epi_ModuleList via" a reference.
  esm_InStream& read(esm_InStream& inA) override;
  void collectivate() override;
  // Keeps the mode and the shared items.
  void free() override;
  void releaseTemporaries() override;

  int32 size() const { return static_cast<int32>(modulesE.size()); }
  // These raise if there is no such module.
  epi_Module& module(int32 indexA);
  const epi_Module& module(int32 indexA) const;
  // In front of the module at that position, or at the end.
  epi_Module& insert(int32 indexA, const ebs_ClassId& classIdA);
  epi_Module& insert(int32 indexA, const epi_Module& moduleA);
  epi_Module& append(const epi_Module& moduleA) {
    return insert(size(), moduleA);
  }

  // Of the last module.
  bool approved() const override;
  // A list that begins with a source takes nothing, and one that ends with a
  // sink hands nothing out.
  epi_DataFlowType dataFlowType() const override;
  void graphics(const egr_GraphicsPtr& graphicsPtrA) override;
  using epi_Module::graphics;
  void reset() override;

  // Commands go to the one module that knows them. If more do, they raise.
  bool executes(const ebs_String& commandA) const override;
  ebs_ObjectPtr execute(const ebs_String& commandA,
                        const ebs_ObjectList& argumentsA) override;
  const void* execute(const ebs_String& commandA,
                      const void* argumentA) override;

  ebs_ObjectPtr sharedObject(const ebs_String& nameA) const override;

  epi_ModuleListMode mode = epi_SEQUENTIAL_PROCESSING;
  epi_SharedItemManager sharedItems;

 protected:
  void inProcess() override;
  void outProcess() override;

 private:
  using Modules = std::vector<epi_ModulePtr>;

  void setModules(Modules modulesA);
  epi_Module& insert(int32 indexA, const epi_ModulePtr& modulePtrA);
  // The modules of any list.
  void assignFrom(const ebs_ObjectCollection& collectionA);
  void readOwn(esm_InStream& inA);
  // Null if no module knows the command.
  epi_Module* moduleFor(const ebs_String& commandA,
                        const char* signatureA) const;
  epi_CommonDCR bestResult(const epi_CommonDCR& carrierA, bool stopAtApprovedA);
  epi_CommonDCR resultOfBest(const epi_CommonDCR& carrierA);
  int32 checked(int32 indexA, const char* signatureA) const;

  Modules modulesE;  // Their parent is this list.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_MODULELIST_H_
