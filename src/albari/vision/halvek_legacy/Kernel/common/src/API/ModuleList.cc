#include "albari/vision/halvek_legacy/Kernel/common/src/API/ModuleList.h"

#include <limits>
#include <string>
#include <utility>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ArrStream.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Field.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectFList.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kVersion = 201;
constexpr size_t kTitleWidth = 80;

// General modules write no more than what they hold, which may be nothing.
bool writesNothing(const epi_Module& moduleA) {
  const auto* const general = ebs_cast<epi_GeneralModule>(moduleA);
  return general != nullptr &&
         (!general->module() || writesNothing(*general->module()));
}

// With the temporary entries, too: hosts read landmarks and boxes from there.
epi_CommonDCR copyOf(const epi_CommonDCR& carrierA) {
  epi_CommonDCR copy = carrierA;
  copy.unshareEntries();
  copy.copy(carrierA);
  return copy;
}

// A frame of comments, for people.
void writeTitle(esm_OutStream& outA, int32 indexA, const char* classNameA) {
  const std::string line(kTitleWidth, '#');
  const std::string blank = "#" + std::string(kTitleWidth - 2, ' ') + "#";
  std::string title =
      ebs_format("#         ( %i )   Module %s", indexA, classNameA);
  if (title.size() < kTitleWidth - 1) title.resize(kTitleWidth - 1, ' ');
  outA << "\n";
  for (const std::string& text : {line, blank, title + "#", blank, line}) {
    outA << text.c_str() << "\n";
  }
}

}  // namespace

epi_ModuleList& epi_ModuleList::operator=(const epi_ModuleList& listA) {
  if (this == &listA) return *this;
  Modules copies(listA.modulesE.size());
  for (size_t i = 0; i < copies.size(); ++i) {
    copies[i] = listA.modulesE[i]->clone();
  }
  const epi_SharedItemManager items = listA.sharedItems;
  mode = listA.mode;
  epi_Module::operator=(listA);
  // Last, because the other list may be one of the old modules.
  setModules(std::move(copies));
  sharedItems = items;
  return *this;
}

ebs_Object& epi_ModuleList::operator=(const ebs_Object& objectA) {
  const ebs_ObjectCollection* objects = ebs_cast<ebs_ObjectFList>(objectA);
  if (objects == nullptr) objects = ebs_cast<ebs_ObjectList>(objectA);
  if (objects == nullptr) return *this = ebs_convert<epi_ModuleList>(objectA);
  assignFrom(*objects);
  return *this;
}

void epi_ModuleList::assignFrom(const ebs_ObjectCollection& collectionA) {
  Modules modules;
  for (int32 i = 0; i < collectionA.size(); ++i) {
    const ebs_ObjectPtr& ptr = collectionA.element(i);
    if (!ptr || ebs_cast<epi_Module>(*ptr) == nullptr) continue;
    modules.emplace_back() = ptr->clone();
  }
  setModules(std::move(modules));
  mode = epi_SEQUENTIAL_PROCESSING;
  processApprovedOnly = false;
}

esm_OutStream& epi_ModuleList::write(esm_OutStream& outA) const {
  epi_Module::write(outA);
  ebs_writeVersion(outA, epi_ModuleList::staticClassId(), kVersion, false);
  std::vector<const epi_Module*> stored;
  for (const epi_ModulePtr& module : modulesE) {
    if (!writesNothing(*module)) stored.push_back(module.objectPtr);
  }
  const int32 count = static_cast<int32>(stored.size());
  if (!outA.isText()) {
    outA << mode << count;
    for (const epi_Module* const module : stored) outA << *module;
    return outA << sharedItems;
  }
  outA << "module list mode = " << mode << "\n";
  for (int32 i = 0; i < count; ++i) {
    writeTitle(outA, i, stored[i]->classId().name);
    outA << *stored[i] << "\n";
  }
  return outA << "\nend_of_list\nshared item manager = " << sharedItems
              << "\n#### END OF epi_ModuleList ####\n";
}

esm_InStream& epi_ModuleList::read(esm_InStream& inA) {
  ebs_ClassId stored;
  stored.peek(inA);
  if (stored.isDerivedFrom(epi_ModuleList::staticClassId())) {
    if (inA.isText() && inA.accept("epi_ModuleList via")) {
      ebs_ObjectRef ref;
      inA >> ref;
      if (!ref.ptr) inA.raiseParseError("a list of modules expected");
      *this = *ref.ptr;
    } else {
      readOwn(inA);
    }
    return inA;
  }
  if (stored.isDerivedFrom(ebs_ObjectFList::staticClassId()) ||
      stored.isDerivedFrom(ebs_ObjectList::staticClassId())) {
    ebs_ObjectFList objects;
    inA >> objects;
    assignFrom(objects);
    return inA;
  }
  throw ert_Error(
      "esm_InStream& epi_ModuleList::read( esm_InStream& inA ): cannot convert "
      "file of '%s' to '%s'",
      stored.name, classId().name);
}

void epi_ModuleList::readOwn(esm_InStream& inA) {
  epi_Module::read(inA);
  const int32 version =
      ebs_version(inA, epi_ModuleList::staticClassId(), kVersion, false);
  ebs_readField(inA, "module list mode =", mode);
  Modules modules;
  if (inA.isText()) {
    while (!inA.accept("end_of_list")) {
      if (inA.eof()) {
        throw ert_Error(
            "epi_ModuleList::read( esm_InStream& inA ): unexpected end of "
            "file; 'end_of_list' expected");
      }
      modules.emplace_back().readModule(inA);
    }
  } else {
    const int32 count = inA.readCount(ebs_minElementSize<epi_ModulePtr>);
    for (int32 i = 0; i < count; ++i) modules.emplace_back().readModule(inA);
  }
  setModules(std::move(modules));
  sharedItems.free();
  if (version > 200) ebs_readField(inA, "shared item manager =", sharedItems);
}

void epi_ModuleList::collectivate() {
  for (const epi_ModulePtr& module : modulesE) module->collectivate();
  sharedItems.collectivate();
}

void epi_ModuleList::free() { setModules({}); }

void epi_ModuleList::releaseTemporaries() {
  for (const epi_ModulePtr& module : modulesE) module->releaseTemporaries();
}

void epi_ModuleList::setModules(Modules modulesA) {
  // Others may still hold the old ones.
  for (const epi_ModulePtr& module : modulesE) module->parent = nullptr;
  modulesE = std::move(modulesA);
  for (const epi_ModulePtr& module : modulesE) module->parent = this;
}

int32 epi_ModuleList::checked(int32 indexA, const char* signatureA) const {
  if (indexA >= 0 && indexA < size()) return indexA;
  throw ert_RangeError("%s: indexA = %i is out of range [ 0, %i ] ", signatureA,
                       indexA, size() - 1);
}

epi_Module& epi_ModuleList::module(int32 indexA) {
  return *modulesE[checked(
      indexA, "epi_Module& epi_ModuleList::module( int32 indexA )")];
}

const epi_Module& epi_ModuleList::module(int32 indexA) const {
  return *modulesE[checked(
      indexA,
      "const epi_Module& epi_ModuleList::module( int32 indexA ) const")];
}

epi_Module& epi_ModuleList::insert(int32 indexA, const ebs_ClassId& classIdA) {
  if (!classIdA.isDerivedFrom(epi_Module::staticClassId())) {
    throw ert_Error(
        "epi_Module& epi_ModuleList::insert( int32 indexA, const ebs_ClassId& "
        "classIdA ): cannot put class '%s' in module list since it is not "
        "derived from epi_Module",
        classIdA.name);
  }
  epi_ModulePtr module;
  return insert(indexA, module.create(classIdA));
}

epi_Module& epi_ModuleList::insert(int32 indexA, const epi_Module& moduleA) {
  epi_ModulePtr copy;
  copy = moduleA.clone();
  return insert(indexA, copy);
}

epi_Module& epi_ModuleList::insert(int32 indexA,
                                   const epi_ModulePtr& modulePtrA) {
  if (indexA < 0 || indexA > size()) {
    throw ert_RangeError(
        "epi_Module& epi_ModuleList::insert( int32 indexA, const epi_Module& "
        "moduleA ): indexA = %i is out of range [ 0, %i ]",
        indexA, size());
  }
  modulesE.insert(modulesE.begin() + indexA, modulePtrA);
  modulePtrA->parent = this;
  return *modulePtrA;
}

bool epi_ModuleList::approved() const {
  return modulesE.empty() ? epi_Module::approved()
                          : modulesE.back()->approved();
}

epi_DataFlowType epi_ModuleList::dataFlowType() const {
  if (modulesE.empty()) return epi_DATA_PROCESS;
  const epi_DataFlowType first = modulesE.front()->dataFlowType();
  if (first == epi_DATA_SOURCE) return first;
  // Asked twice, lists in lists would take twice the time with each level.
  const epi_DataFlowType last =
      size() == 1 ? first : modulesE.back()->dataFlowType();
  return last == epi_DATA_SINK ? epi_DATA_SINK : epi_DATA_PROCESS;
}

void epi_ModuleList::graphics(const egr_GraphicsPtr& graphicsPtrA) {
  epi_Module::graphics(graphicsPtrA);
  for (const epi_ModulePtr& module : modulesE) module->graphics(graphicsPtrA);
}

void epi_ModuleList::reset() {
  for (const epi_ModulePtr& module : modulesE) module->reset();
}

epi_Module* epi_ModuleList::moduleFor(const ebs_String& commandA,
                                      const char* signatureA) const {
  epi_Module* found = nullptr;
  for (const epi_ModulePtr& module : modulesE) {
    if (!module->executes(commandA)) continue;
    if (found != nullptr) {
      throw ert_Error(
          "%s:\nAmbiguous command '%s' in ModuleList\nMore than one submodule "
          "executes command",
          signatureA, commandA.c_str());
    }
    found = module.objectPtr;
  }
  return found;
}

bool epi_ModuleList::executes(const ebs_String& commandA) const {
  for (const epi_ModulePtr& module : modulesE) {
    if (module->executes(commandA)) return true;
  }
  return false;
}

ebs_ObjectPtr epi_ModuleList::execute(const ebs_String& commandA,
                                      const ebs_ObjectList& argumentsA) {
  epi_Module* const module = moduleFor(
      commandA,
      "ebs_ObjectPtr epi_ModuleList::execute( const ebs_String& commandA, "
      "const ebs_ObjectList& objectListA )");
  return module != nullptr ? module->execute(commandA, argumentsA)
                           : epi_Module::execute(commandA, argumentsA);
}

const void* epi_ModuleList::execute(const ebs_String& commandA,
                                    const void* argumentA) {
  epi_Module* const module = moduleFor(
      commandA,
      "const void* epi_ModuleList::execute( const ebs_String& commandA, const "
      "void* argPtrA )");
  return module != nullptr ? module->execute(commandA, argumentA)
                           : epi_Module::execute(commandA, argumentA);
}

ebs_ObjectPtr epi_ModuleList::sharedObject(const ebs_String& nameA) const {
  const epi_SharedItem* const item = sharedItems.find(nameA);
  return item != nullptr ? item->sharedRef.ptr
                         : epi_Module::sharedObject(nameA);
}

void epi_ModuleList::inProcess() {
  if (modulesE.empty()) return;
  epi_CommonDCR& carrier = commonDCR();
  const epi_DataFlowType flow = dataFlowType();
  if (flow == epi_DATA_SINK) {
    for (int32 i = 0; i < size() - 1; ++i) carrier = module(i).process(carrier);
    modulesE.back()->in(carrier);
    return;
  }
  if (flow != epi_DATA_PROCESS) {
    throw ert_Error(
        "void epi_ModuleList::inProcess() const: Data flow type is %s. Module "
        "cannot receive data.",
        epi_name(flow));
  }
  switch (mode) {
    case epi_SEQUENTIAL_PROCESSING:
      for (const epi_ModulePtr& module : modulesE) {
        carrier = module->process(carrier);
      }
      return;
    case epi_SELECT_HIGHEST_CONFIDENCE:
      carrier = bestResult(carrier, /*stopAtApprovedA=*/false);
      return;
    case epi_SELECT_FIRST_APPROVAL:
      carrier = bestResult(carrier, /*stopAtApprovedA=*/true);
      return;
    case epi_SELECT_HIGHEST_CONFIDENCE_MEMORY_EFFICIENT:
      carrier = resultOfBest(carrier);
      return;
  }
  epi_name(mode);  // Raises: a binary file may hold any number.
}

void epi_ModuleList::outProcess() {
  if (modulesE.empty()) return;
  const epi_DataFlowType flow = dataFlowType();
  if (flow == epi_DATA_PROCESS) return;
  if (flow != epi_DATA_SOURCE) {
    throw ert_Error(
        "void epi_ModuleList::outProcess() const: Data flow type is %s. Module "
        "cannot submit data.",
        epi_name(flow));
  }
  epi_CommonDCR& carrier = commonDCR();
  carrier = modulesE.front()->out();
  for (int32 i = 1; i < size(); ++i) carrier = module(i).process(carrier);
}

// Of several that are as good, the last one.
epi_CommonDCR epi_ModuleList::bestResult(const epi_CommonDCR& carrierA,
                                         bool stopAtApprovedA) {
  epi_CommonDCR best;
  float bestConfidence = std::numeric_limits<float>::lowest();
  for (const epi_ModulePtr& module : modulesE) {
    const epi_CommonDCR result = module->process(copyOf(carrierA));
    if (stopAtApprovedA && result.topFlag()) return result;
    if (result.confidence() >= bestConfidence) {
      best = result;
      bestConfidence = result.confidence();
    }
  }
  return best;
}

// Keeps one result at a time and lets the best module, of several the first
// one, do its work again. Copies do the work, so that none keeps its memory.
epi_CommonDCR epi_ModuleList::resultOfBest(const epi_CommonDCR& carrierA) {
  const auto processByCopy = [this](const epi_Module& moduleA,
                                    const epi_CommonDCR& carrierA) {
    epi_GeneralModule copy;
    copy = static_cast<const ebs_Object&>(moduleA);
    copy.parent = this;
    return copy.process(carrierA);
  };
  const epi_Module* best = modulesE.front().objectPtr;
  float bestConfidence = std::numeric_limits<float>::lowest();
  for (const epi_ModulePtr& module : modulesE) {
    const float confidence =
        processByCopy(*module, copyOf(carrierA)).confidence();
    if (confidence > bestConfidence) {
      best = module.objectPtr;
      bestConfidence = confidence;
    }
  }
  return processByCopy(*best, carrierA);
}

FACE_NAMESPACE_END
