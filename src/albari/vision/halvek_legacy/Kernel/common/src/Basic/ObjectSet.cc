#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectSet.h"

#include <algorithm>
#include <utility>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Sort.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/TextList.h"

FACE_NAMESPACE_BEGIN

namespace {

// Two older binary forms do not repeat the count.
bool hasCount(esm_IOType ioTypeA) {
  return ioTypeA != esm_IO_BINARY4 && ioTypeA != esm_IO_BINARY5;
}

[[noreturn]] void raiseNotContained(int32 idA, bool isConstA) {
  throw ert_Error(
      "%sebs_ObjectRef& ebs_ObjectSet::objectRef( int32 idA )%s: id '%i' is "
      "not contained",
      isConstA ? "const " : "", isConstA ? " const" : "", idA);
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
  ert_TmplList<Entry> entries;
  for (const auto& [id, ref] : setA) {
    Entry& entry = entries.append();
    entry.id = id;
    entry.ref.ptr = ebs_take(ref.ptr, modeA);
  }
  entriesE = std::move(entries);
}

bool ebs_ObjectSet::operator==(const ebs_Object& objectA) const {
  const auto* const other = ebs_cast<ebs_ObjectSet>(objectA);
  return other != nullptr &&
         std::equal(begin(), end(), other->begin(), other->end(),
                    [](const Entry& aA, const Entry& bA) {
                      return aA.id == bA.id && aA.ref == bA.ref;
                    });
}

esm_OutStream& ebs_ObjectSet::write(esm_OutStream& outA) const {
  ebs_Object::write(outA);
  if (outA.isText()) {
    for (const auto& [id, ref] : entriesE) {
      outA << "id = " << id << "\n" << ref << "\n";
    }
    return outA << "end_of_list\n";
  }
  ebs_IntArr ids;
  for (const Entry& entry : entriesE) ids.append(entry.id);
  outA << ids;
  if (hasCount(outA.ioType())) outA << size();
  for (const Entry& entry : entriesE) outA << entry.ref;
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
  for (Entry& entry : entriesE) {
    if (entry.ref.ptr) entry.ref.ptr->collectivate();
  }
}

int32 ebs_ObjectSet::placeOf(int32 idA) const {
  return ebs_searchSortedBy(idA, size(),
                            [this](int32 i) { return entriesE[i].id; });
}

const ebs_ObjectRef& ebs_ObjectSet::objectRef(int32 idA) const {
  const int32 position = placeOf(idA);
  if (!holdsAt(position, idA)) raiseNotContained(idA, /*isConstA=*/true);
  return entriesE[position].ref;
}

ebs_ObjectRef& ebs_ObjectSet::objectRef(int32 idA) {
  const int32 position = placeOf(idA);
  if (!holdsAt(position, idA)) raiseNotContained(idA, /*isConstA=*/false);
  return entriesE[position].ref;
}

ebs_ObjectRef& ebs_ObjectSet::set(int32 idA) {
  const int32 position = placeOf(idA);
  if (holdsAt(position, idA)) return entriesE[position].ref;
  Entry& entry = entriesE.insert(position);
  entry.id = idA;
  return entry.ref;
}

ebs_Object& ebs_ObjectSet::set(int32 idA, const ebs_ClassId& cidA) {
  ebs_ObjectRef& ref = set(idA);
  return ref.ptr && ref.ptr->isKindOf(cidA) ? *ref.ptr : ref.create(cidA);
}

ebs_Object& ebs_ObjectSet::set(int32 idA, const ebs_Object& objectA) {
  return store(set(idA), objectA);
}

ebs_ObjectRef& ebs_ObjectSet::addId(int32 idA) {
  if (contains(idA)) {
    throw ert_Error(
        "int32 ebs_ObjectSet::addId( int32 idA ): id = %i is already in use",
        idA);
  }
  return set(idA);
}

void ebs_ObjectSet::remove(int32 idA) {
  const int32 position = placeOf(idA);
  if (holdsAt(position, idA)) entriesE.remove(position);
}

FACE_NAMESPACE_END
