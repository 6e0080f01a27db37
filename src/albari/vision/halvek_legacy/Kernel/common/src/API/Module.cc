/*
 * Runs modules on data carriers, and stores and copies them. A module's in() keeps the carrier and
 * calls inProcess, and out() calls outProcess and hands the carrier back. epi_ModulePtr refers to
 * a module of whatever class and can be stored even when empty. epi_GeneralModule is a module that
 * wraps another: it passes graphics, carrier and commands on to it and takes its result as its
 * own.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/API/Module.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Field.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"

FACE_NAMESPACE_BEGIN

namespace {

// Files of this version name the approved flag directly. Those up to 200 have two masks in its
// place.
constexpr int32 kVersion = 201;

// Up to version 2.00, masks told which carriers a module takes. Of them only
// the bit for approved ones means anything.
void readOldMasks(esm_InStream& inA, epi_Module& moduleA) {
  // Streams may have no file name, and the errors below print it with %s.
  const char* const fileName = inA.fileName() ? inA.fileName() : "";
  ebs_BitField inMask;
  ebs_readField(inA, "input process mask =", inMask);
  // Bits 1 to 30 must be clear. Bit 31 becomes the flag and bit 0 is ignored: 0x80000001 gives
  // true, 1 gives false, and 2 raises.
  if ((inMask.bits & 0x7FFFFFFE) != 0) {
    throw ert_Error(
        "esm_InStream& epi_Module::read( esm_InStream& inA ): module %s "
        "reading file %s\nincompatible bits in inprocess mask '%lx'",
        moduleA.classId().name, fileName,
        static_cast<unsigned long>(inMask.bits));
  }
  moduleA.processApprovedOnly = (inMask.bits & 0x80000000) != 0;
  ebs_BitField outMask;
  ebs_readField(inA, "output process mask =", outMask);
  if (outMask.bits != 0) {
    throw ert_Error(
        "esm_InStream& epi_Module::read( esm_InStream& inA ): module %s "
        "reading file %s\nincompatible bits in outprocess mask '%lx'",
        moduleA.classId().name, fileName,
        static_cast<unsigned long>(outMask.bits));
  }
}

}  // namespace

// The parent and the carrier are not copied: the module assigned to stays where it is held and
// keeps its own data.
epi_Module& epi_Module::operator=(const epi_Module& moduleA) {
  moduleId = moduleA.moduleId;
  processApprovedOnly = moduleA.processApprovedOnly;
  attachedObject = moduleA.attachedObject;
  graphicsE = moduleA.graphicsE;
  return *this;
}

ebs_Object& epi_Module::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<epi_Module>(objectA);
}

esm_OutStream& epi_Module::write(esm_OutStream& outA) const {
  ebs_Object::write(outA);
  const ebs_Version version(kVersion);
  if (!outA.isText()) return outA << version << moduleId << processApprovedOnly;
  return outA << "\nepi_Module version =    " << version
              << "\nmodule id =             " << moduleId
              << "\nprocess approved only = " << processApprovedOnly << "\n";
}

esm_InStream& epi_Module::read(esm_InStream& inA) {
  ebs_Object::read(inA);
  // Text may lack this block. The fields are then reset, since the object may hold values from
  // earlier use. Binary input has no such way out.
  if (inA.isText() && !inA.lookAhead("epi_Module version =")) {
    moduleId = 0;
    processApprovedOnly = false;
    return inA;
  }
  const int32 version =
      ebs_readVersionLine(inA, epi_Module::staticClassId(), kVersion);
  ebs_readField(inA, "module id =", moduleId);
  if (version > 200) {
    ebs_readField(inA, "process approved only =", processApprovedOnly);
  } else {
    readOldMasks(inA, *this);
  }
  return inA;
}

epi_Module& epi_Module::in(const epi_CommonDCR& carrierA) {
  // Kept before the test for approval, so that out() has this carrier to work with even if the
  // module skips it.
  carrierE = carrierA;
  dropResults();
  // Not an error: a carrier without the top flag is passed over without processing.
  if (processApprovedOnly && !carrierA.topFlag()) return *this;
  try {
    inProcess();
  } catch (const ert_Error& error) {
    commonDCR().setTopFlag(false);  // What came in is no result.
    // Modules that run others add a line at each level, so the text leads from the outer module
    // down to the one that failed.
    throw ert_Error(
        "const epi_Module& epi_Module::in( const epi_CommonDCR& commonDCRA ) "
        "const: In module '%s':\n-> %s",
        classId().name, error.text());
  }
  return *this;
}

epi_CommonDCR epi_Module::out() {
  outProcess();
  // Copied before the flag is cleared, so the caller gets the flag as outProcess left it, while
  // the module's own carrier no longer counts as approved.
  const epi_CommonDCR result = commonDCR();
  commonDCR().setTopFlag(false);
  return result;
}

ebs_ObjectPtr epi_Module::getParameter(const ebs_String& idA) const {
  throw ert_Error(
      "ebs_ObjectPtr epi_Module::getParameter( const ebs_String& idStringA ) "
      "const: '%s' is not handled",
      idA.c_str());
}

void epi_Module::setParameter(const ebs_String& idA, const ebs_Object&) {
  throw ert_Error(
      "void epi_Module::setParameter( const ebs_String& idStringA, const "
      "ebs_Object& ): '%s' is not handled",
      idA.c_str());
}

// Goes with the execute methods below, which raise for every command. A class that overrides one
// should override the other.
bool epi_Module::executes(const ebs_String&) const { return false; }

ebs_ObjectPtr epi_Module::execute(const ebs_String& commandA,
                                  const ebs_ObjectList&) {
  throw ert_Error(
      "ebs_ObjectPtr epi_Module::execute( const ebs_String& commandA, const "
      "ebs_ObjectList& ): no function matches comand '%s'",
      commandA.c_str());
}

const void* epi_Module::execute(const ebs_String& commandA, const void*) {
  throw ert_Error(
      "virtual void* epi_Module::execute( const ebs_String& commandA, void* ): "
      "no function matches command '%s'",
      commandA.c_str());
}

ebs_ObjectPtr epi_Module::sharedObject(const ebs_String& nameA) const {
  // Climbs from parent to parent until a class that overrides this answers. With no parent left,
  // the result is null.
  return parent != nullptr ? parent->sharedObject(nameA) : ebs_ObjectPtr();
}

epi_ModulePtr& epi_ModulePtr::create(const ebs_ClassId& classIdA) {
  // Tested before anything is created, so a wrong class leaves the pointer as it was.
  if (!classIdA.isDerivedFrom(epi_Module::staticClassId())) {
    throw ert_Error(
        "epi_ModulePtr& epi_ModulePtr::create( const ebs_ClassId& classIdA ): "
        "'%s' is not derived from epi_Module",
        classIdA.name);
  }
  ebs_ObjectPtr objectPtr;
  return *this = objectPtr.create(classIdA);
}

epi_ModulePtr& epi_ModulePtr::operator=(const ebs_ObjectPtr& objectPtrA) {
  epi_Module* const module =
      objectPtrA ? ebs_cast<epi_Module>(*objectPtrA) : nullptr;
  // A null pointer is accepted and empties this one. An object that is no module raises, and the
  // old module stays.
  if (objectPtrA && module == nullptr) {
    throw ert_Error(
        "epi_ModulePtr& epi_ModulePtr::operator=( const ebs_ObjectPtr& "
        "objectPtrA ): referenced class '%s' is not an 'epi_Module'",
        objectPtrA->classId().name);
  }
  *this = module;
  return *this;
}

esm_OutStream& epi_ModulePtr::write(esm_OutStream& outA) const {
  const bool holdsModule = objectPtr != nullptr;
  // Binary data needs the flag to tell an empty pointer. Text gets nothing for one, as the reader
  // can look for a class name.
  if (!outA.isText()) outA << holdsModule;
  return holdsModule ? outA << *objectPtr : outA;
}

esm_InStream& epi_ModulePtr::read(esm_InStream& inA) {
  bool holdsModule;
  if (inA.isText()) {
    ebs_ClassId classId;
    classId.peek(inA);
    // If what comes next in the text is not a module, the pointer counts as empty and the text is
    // left to whoever reads on.
    holdsModule = classId.isDerivedFrom(epi_Module::staticClassId());
  } else {
    inA >> holdsModule;
  }
  // Done in either case, so that an empty entry also clears a module held before.
  release();
  return holdsModule ? readModule(inA) : inA;
}

esm_InStream& epi_ModulePtr::readModule(esm_InStream& inA) {
  ebs_ObjectRef ref;
  inA >> ref;
  // Unlike read(), this insists on a module, because epi_GeneralModule has no use for an empty
  // reference here.
  if (!ref.ptr) inA.raiseParseError("a module expected");
  *this = ref.ptr;
  return inA;
}

epi_GeneralModule& epi_GeneralModule::operator=(
    const epi_GeneralModule& moduleA) {
  if (!moduleA.moduleE) {
    free();
    return *this;
  }
  *this = static_cast<const ebs_Object&>(*moduleA.moduleE);
  return *this;
}

ebs_Object& epi_GeneralModule::operator=(const ebs_Object& objectA) {
  const auto* const other = ebs_cast<epi_GeneralModule>(objectA);
  // Takes over what the other one holds, not the wrapper, so wrappers do not pile up.
  if (other != nullptr) return *this = *other;
  if (ebs_cast<epi_Module>(objectA) == nullptr) {
    ebs_raiseNotConverted(objectA, staticClassId(), nullptr);
  }
  epi_ModulePtr copy;
  // A clone, because a module has a single parent and so cannot belong to two wrappers.
  copy = objectA.clone();
  hold(copy);
  return *this;
}

esm_OutStream& epi_GeneralModule::write(esm_OutStream& outA) const {
  return moduleE ? moduleE->write(outA) : outA;
}

esm_InStream& epi_GeneralModule::read(esm_InStream& inA) {
  // Read into a pointer of its own first. If that raises, the module held so far stays in place.
  epi_ModulePtr module;
  module.readModule(inA);
  hold(module);
  return inA;
}

void epi_GeneralModule::collectivate() {
  if (moduleE) moduleE->collectivate();
}

void epi_GeneralModule::releaseTemporaries() {
  if (moduleE) moduleE->releaseTemporaries();
}

void epi_GeneralModule::hold(const epi_ModulePtr& modulePtrA) {
  // The old module may live on through other pointers and must not keep pointing here. Doing this
  // before setting the new parent also gives the right outcome when both are the same module.
  if (moduleE) moduleE->parent = nullptr;
  moduleE = modulePtrA;
  if (moduleE) moduleE->parent = this;
}

bool epi_GeneralModule::executes(const ebs_String& commandA) const {
  return moduleE && moduleE->executes(commandA);
}

ebs_ObjectPtr epi_GeneralModule::execute(const ebs_String& commandA,
                                         const ebs_ObjectList& argumentsA) {
  // With nothing held, the base class raises the error for unknown commands.
  return moduleE ? moduleE->execute(commandA, argumentsA)
                 : epi_Module::execute(commandA, argumentsA);
}

const void* epi_GeneralModule::execute(const ebs_String& commandA,
                                       const void* argumentA) {
  return moduleE ? moduleE->execute(commandA, argumentA)
                 : epi_Module::execute(commandA, argumentA);
}

void epi_GeneralModule::inProcess() {
  // Without a module the carrier stays as it came in, and out() returns it unchanged.
  if (!moduleE) return;
  // Handed over on each call, in and out, so the inner module works with the graphics set at that
  // time.
  moduleE->graphics(graphics());
  moduleE->in(commonDCR());
}

void epi_GeneralModule::outProcess() {
  if (!moduleE) return;
  moduleE->graphics(graphics());
  // Takes the inner result together with its top flag, which then decides the flag of what this
  // wrapper returns.
  commonDCR() = moduleE->out();
}

FACE_NAMESPACE_END
