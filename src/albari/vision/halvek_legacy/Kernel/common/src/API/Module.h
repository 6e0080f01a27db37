#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_MODULE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_MODULE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/CommonDCR.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/Settings.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectList.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Graphics.h"

FACE_NAMESPACE_BEGIN

// A step of processing that module files name: a detector, a tracker, a filter.
// It takes a data carrier, works on it and hands it out again:
//
//   epi_ModulePtr module;
//   in >> module;
//   module->in(carrier);
//   const epi_CommonDCR result = module->out();
//   if (result.topFlag()) use(result);
//
// Derived classes do their work in inProcess() or outProcess(), on commonDCR(),
// whose top flag is their verdict. Some have several results, one for each
// out() up to the first that is not approved.
class epi_Module : public ebs_Object {
 public:
  FACE_CLASS_ID(epi_Module)

  epi_Module() = default;
  epi_Module(const epi_Module& moduleA) : epi_Module() { *this = moduleA; }

  // Take the settings, but not the carrier.
  epi_Module& operator=(const epi_Module& moduleA);
  ebs_Object& operator=(const ebs_Object& objectA) override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;

  // Works on a carrier, unless it waits for approved ones and this is none.
  // Errors name the module and leave nothing approved.
  epi_Module& in(const epi_CommonDCR& carrierA);
  // The result, which shares its entries with the module's carrier.
  epi_CommonDCR out();
  // One after the other.
  epi_CommonDCR process(const epi_CommonDCR& carrierA) {
    return in(carrierA).out();
  }
  virtual bool approved() const { return commonDCR().topFlag(); }
  // Forgets what it knows from earlier images.
  virtual void reset() {}

  // What it hands out, and in most modules also what it took.
  virtual epi_CommonDCR& commonDCR() { return carrierE; }
  const epi_CommonDCR& commonDCR() const {
    return const_cast<epi_Module*>(this)->commonDCR();
  }
  virtual epi_DataFlowType dataFlowType() const { return epi_DATA_PROCESS; }

  // Settings by name. Those that a module does not have raise.
  virtual ebs_ObjectPtr getParameter(const ebs_String& idA) const;
  virtual void setParameter(const ebs_String& idA, const ebs_Object& objectA);

  // Commands such as "set range". What arguments mean, the module tells.
  // Commands that it does not know raise.
  virtual bool executes(const ebs_String& commandA) const;
  virtual ebs_ObjectPtr execute(const ebs_String& commandA,
                                const ebs_ObjectList& argumentsA);
  virtual const void* execute(const ebs_String& commandA,
                              const void* argumentA);

  // An object that the lists around this module share under a name; null if
  // there is none.
  virtual ebs_ObjectPtr sharedObject(const ebs_String& nameA) const;

  // Where modules may paint their results; at first nowhere.
  const egr_GraphicsPtr& graphics() const { return graphicsE; }
  virtual void graphics(const egr_GraphicsPtr& graphicsPtrA) {
    graphicsE = graphicsPtrA;
  }

  uint32 moduleId = 0;
  bool processApprovedOnly = true;
  ebs_ObjectPtr attachedObject;  // Shared with copies of the module.
  // The list that holds it. Whoever sets it takes it away again.
  const epi_Module* parent = nullptr;

 protected:
  // Forgets results of the last carrier that nobody has fetched. in() calls it
  // for each new one, even if the module is not to look at that.
  virtual void dropResults() {}
  virtual void inProcess() {}
  virtual void outProcess() {}

  // What in() took.
  epi_CommonDCR& workingCarrier() { return carrierE; }

 private:
  epi_CommonDCR carrierE;
  egr_GraphicsPtr graphicsE;
};

// Shares a module of any class, and stands for it in files.
class epi_ModulePtr : public ert_TmplPtr<epi_Module> {
 public:
  using ert_TmplPtr::ert_TmplPtr;
  using ert_TmplPtr::operator=;

  // These raise for all that is no module.
  epi_ModulePtr& create(const ebs_ClassId& classIdA);
  epi_ModulePtr& operator=(const ebs_ObjectPtr& objectPtrA);

  esm_OutStream& write(esm_OutStream& outA) const;
  // In text, nothing may follow that looks like a module.
  esm_InStream& read(esm_InStream& inA);
  // Raises if no module follows.
  esm_InStream& readModule(esm_InStream& inA);
};

// A module whose class a file decides:
//
//   epi_GeneralModule module;
//   module.readFile("detector.emd");
class epi_GeneralModule : public epi_Module {
 public:
  FACE_CLASS_ID(epi_GeneralModule)

  epi_GeneralModule() { processApprovedOnly = false; }
  epi_GeneralModule(const epi_GeneralModule& moduleA) : epi_GeneralModule() {
    *this = moduleA;
  }
  ~epi_GeneralModule() override { hold(epi_ModulePtr()); }

  // Hold a copy of another module, or of what another general module holds.
  epi_GeneralModule& operator=(const epi_GeneralModule& moduleA);
  ebs_Object& operator=(const ebs_Object& objectA) override;
  // Only what it holds.
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
  void collectivate() override;
  void free() override { hold(epi_ModulePtr()); }
  void releaseTemporaries() override;

  const epi_ModulePtr& module() const { return moduleE; }

  bool executes(const ebs_String& commandA) const override;
  ebs_ObjectPtr execute(const ebs_String& commandA,
                        const ebs_ObjectList& argumentsA) override;
  const void* execute(const ebs_String& commandA,
                      const void* argumentA) override;

 protected:
  void inProcess() override;
  void outProcess() override;

 private:
  void hold(const epi_ModulePtr& modulePtrA);

  epi_ModulePtr moduleE;  // Its parent is this one.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_MODULE_H_
