#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectSet.h"

#include <algorithm>
#include <iterator>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/TextList.h"

FACE_NAMESPACE_BEGIN

namespace {

// Two older binary forms do not repeat the count.
bool hasCount(esm_IOType ioTypeA) {
  return ioTypeA != esm_IO_BINARY4 && ioTypeA != esm_IO_BINARY5;
}

}  // namespace

ebs_Object& ebs_ObjectSet::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<ebs_ObjectSet>(objectA);
}

ebs_Object& ebs_ObjectSet::copy(const ebs_Object& objectA) {
  take(ebs_convert<ebs_ObjectSet>(
           objectA,
           "ebs_Object& ebs_ObjectSet::copy( const ebs_Object& objectA )"),
       ebs_COPY);
  return *this;
}

void ebs_ObjectSet::take(const ebs_ObjectSet& setA, ebs_TakeMode modeA) {
  std::map<int32, ebs_ObjectRef> refs;
  for (const auto& [id, ref] : setA) refs[id].ptr = ebs_take(ref.ptr, modeA);
  refsE.swap(refs);
}

bool ebs_ObjectSet::operator==(const ebs_Object& objectA) const {
  const auto* const other = ebs_cast<ebs_ObjectSet>(objectA);
  return other != nullptr && refsE == other->refsE;
}

esm_OutStream& ebs_ObjectSet::write(esm_OutStream& outA) const {
  ebs_Object::write(outA);
  if (outA.isText()) {
    for (const auto& [id, ref] : refsE) {
      outA << "id = " << id << "\n" << ref << "\n";
    }
    return outA << "end_of_list\n";
  }
  ebs_IntArr ids;
  for (const auto& element : refsE) ids.append(element.first);
  outA << ids;
  if (hasCount(outA.ioType())) outA << size();
  for (const auto& element : refsE) outA << element.second;
  return outA;
}

esm_InStream& ebs_ObjectSet::read(esm_InStream& inA) {
  ebs_Object::read(inA);
  free();
  if (inA.isText()) {
    ebs_readTextList(inA, [&] {
      int32 id;
      inA.expect("id =");
      inA >> id;
      inA >> addId(id);
    });
    return inA;
  }
  ebs_IntArr ids;
  inA >> ids;
  int32 count;
  if (hasCount(inA.ioType())) inA >> count;
  for (const int32 id : ids) inA >> addId(id);
  return inA;
}

void ebs_ObjectSet::collectivate() {
  for (auto& element : refsE) {
    if (element.second.ptr) element.second.ptr->collectivate();
  }
}

const ebs_ObjectPtr& ebs_ObjectSet::element(int32 positionA) const {
  checkPosition(positionA);
  return std::next(refsE.begin(), positionA)->second.ptr;
}

const ebs_ObjectRef& ebs_ObjectSet::objectRef(int32 idA) const {
  const auto found = refsE.find(idA);
  if (found == refsE.end()) {
    throw ert_Error(
        "const ebs_ObjectRef& ebs_ObjectSet::objectRef( int32 idA ) const: id "
        "'%i' is not contained",
        idA);
  }
  return found->second;
}

ebs_ObjectRef& ebs_ObjectSet::objectRef(int32 idA) {
  const ebs_ObjectSet& self = *this;
  return const_cast<ebs_ObjectRef&>(self.objectRef(idA));
}

ebs_Object& ebs_ObjectSet::set(int32 idA, const ebs_ClassId& cidA) {
  ebs_ObjectRef& ref = set(idA);
  return ref.ptr && ref.ptr->isKindOf(cidA) ? *ref.ptr : ref.create(cidA);
}

ebs_Object& ebs_ObjectSet::set(int32 idA, const ebs_Object& objectA) {
  return store(set(idA), objectA);
}

ebs_ObjectRef& ebs_ObjectSet::addId(int32 idA) {
  const auto [added, isNew] = refsE.try_emplace(idA);
  if (!isNew) {
    throw ert_Error(
        "int32 ebs_ObjectSet::addId( int32 idA ): id = %i is already in use",
        idA);
  }
  return added->second;
}

FACE_NAMESPACE_END
