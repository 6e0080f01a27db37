/*
 * Implements a small module whose one command sets a gain, which processing then writes to the
 * carrier as its confidence. Both forms of execute() pass commands other than "set gain" on to
 * epi_Module.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/API/test_module.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"

FACE_NAMESPACE_BEGIN

namespace {

// A library that the catalogue leaves empty.
constexpr ebs_LibType kLibrary = 23;

// The low twelve bits of a number must equal the place in the table, and the bits above them the
// library: 0x17001 is library 23, place 1. Place 0 stands for no class.
ebs_ClassId classIds[] = {{0x17000, "esa_NoClass", "esa_NoClass"},
                          {0x17001, "esa_TestModule", "epi_Module"}};

ebs_Object* create(uint32 classIdA) {
  return ebs_createOneOf<esa_TestModule>("esa_create", classIdA);
}

}  // namespace

const ebs_ClassId& esa_TestModule::staticClassId() { return classIds[1]; }

ebs_Object& esa_TestModule::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<esa_TestModule>(objectA);
}

bool esa_TestModule::executes(const ebs_String& commandA) const {
  return commandA == "set gain";
}

ebs_ObjectPtr esa_TestModule::execute(const ebs_String& commandA,
                                      const ebs_ObjectList& argumentsA) {
  if (!executes(commandA)) return epi_Module::execute(commandA, argumentsA);
  gain = argumentsA.elementAs<ebs_FloatObj>(0).value;
  return ebs_makeObj<ebs_FloatObj>(gain).clone();
}

const void* esa_TestModule::execute(const ebs_String& commandA,
                                    const void* argumentA) {
  if (!executes(commandA)) return epi_Module::execute(commandA, argumentA);
  gain = *static_cast<const float*>(argumentA);
  return nullptr;
}

void esa_TestModule::inProcess() {
  commonDCR().confidence(gain);
  commonDCR().setTopFlag(gain >= 0.5f);
}

void esa_initLib() {
  static ebs_Once once;
  // A second registration would raise, hence the guard. epi_initLib() comes first because the base
  // class epi_Module must be found while this library is registered.
  once.run([] {
    epi_initLib();
    ebs_registerLib(kLibrary, classIds, 2, &create);
  });
}

FACE_NAMESPACE_END
