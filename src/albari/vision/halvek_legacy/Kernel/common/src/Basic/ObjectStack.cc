#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectStack.h"

#include <algorithm>
#include <utility>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kVersion = 100;

bool holds(const ebs_ObjectRef& refA, const ebs_ClassId& cidA) {
  return refA.ptr && refA.ptr->isKindOf(cidA);
}

}  // namespace

ebs_ObjectStack::~ebs_ObjectStack() {
  if (sizeE == 0) return;
  ert_warn(
      "ebs_ObjectStack::~ebs_ObjectStack():\nStack is not empty at "
      "destruction.\nThis can be an indiaction for a stack leak.\nPlease check "
      "the code where this instance was used.\n");
}

ebs_Object& ebs_ObjectStack::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<ebs_ObjectStack>(objectA);
}

bool ebs_ObjectStack::operator==(const ebs_Object& objectA) const {
  return ebs_cast<ebs_ObjectStack>(objectA) != nullptr;
}

esm_OutStream& ebs_ObjectStack::write(esm_OutStream& outA) const {
  ebs_Object::write(outA);
  ebs_writeVersion(outA, classId(), kVersion, true);
  if (!outA.isText()) return outA << arrE << sizeE << lookAheadStepsE;
  outA << "{\n";
  outA.indent();
  outA << "arr =  " << arrE << "\n"
       << "size = " << sizeE << "\n"
       << "look ahead steps = " << lookAheadStepsE << "\n";
  outA.unindent();
  return outA << "}\n";
}

esm_InStream& ebs_ObjectStack::read(esm_InStream& inA) {
  ebs_Object::read(inA);
  ebs_version(inA, classId(), kVersion, true);
  free();
  int32 size = 0;
  if (!inA.isText()) {
    inA >> arrE >> size >> lookAheadStepsE;
  } else {
    inA.expect("{");
    while (!inA.accept("}")) {
      if (inA.accept("arr")) {
        inA.expect("=");
        inA >> arrE;
      } else if (inA.accept("size")) {
        inA.expect("=");
        inA >> size;
      } else if (inA.accept("look ahead steps")) {
        inA.expect("=");
        inA >> lookAheadStepsE;
      } else {
        inA.raiseParseError("'}' expected");
      }
    }
  }
  if (size < 0 || size > arrE.size()) {
    inA.raiseParseError("size %i does not fit %i elements", size, arrE.size());
  }
  sizeE = size;
  return inA;
}

void ebs_ObjectStack::free() {
  arrE.free();
  sizeE = 0;
}

ebs_ObjectRef& ebs_ObjectStack::push() {
  if (sizeE == arrE.size()) arrE.append();
  return arrE[sizeE++];
}

ebs_Object& ebs_ObjectStack::push(const ebs_ClassId& cidA) {
  ebs_ObjectRef& top = push();
  if (holds(top, cidA)) return *top.ptr;
  const int64 end =
      std::min<int64>(arrE.size(), int64{sizeE} + lookAheadStepsE);
  for (int32 i = sizeE; i < end; ++i) {
    if (!holds(arrE[i], cidA)) continue;
    std::swap(top.ptr, arrE[i].ptr);
    return *top.ptr;
  }
  return top.create(cidA);
}

ebs_ObjectRef& ebs_ObjectStack::pop() {
  if (sizeE == 0) {
    throw ert_Error("ebs_ObjectRef& ebs_ObjectStack::pop():\nStack is empty.");
  }
  return arrE[--sizeE];
}

void ebs_ObjectStack::pop(int32 sizeA) {
  if (sizeA < 0 || sizeE < sizeA) {
    throw ert_Error(
        "void ebs_ObjectStack::pop( int32 sizeA ):\nStack size (%i) is smaller "
        "than sizeA (%i).",
        sizeE, sizeA);
  }
  sizeE -= sizeA;
}

FACE_NAMESPACE_END
