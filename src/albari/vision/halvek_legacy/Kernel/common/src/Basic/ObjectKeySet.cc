/*
 * Keeps objects under keys in one vector made of two sorted blocks, the first blockSizeE elements
 * and the rest. find() does a binary search in each, and set() puts a new key into the second.
 * Once that holds fillMergeSizeE elements, mergeBlocks() joins the two, so most insertions shift
 * few elements. No key stands twice, and each block must stay in order, or find() misses keys.
 * Positions and references into the vector hold only until elements are added, removed or merged.
 * The two classes at the end add conversions of the stored values.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectKeySet.h"

#include <algorithm>
#include <cstdlib>
#include <type_traits>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ArrStream.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectList.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectSet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"
#include "base/classic_locale.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kVersion = 100;
// A shorter key, and the header of a reference.
constexpr int64 kMinEntrySize = 1 + ebs_minElementSize<ebs_ObjectRef>;

template <typename Key>
constexpr const char* kKeyParameter =
    std::is_same_v<Key, int64> ? "int64 idA" : "const ebs_String& stringA";

// As errors call the place of a key.
template <typename Key>
constexpr const char* kKeyPlace =
    std::is_same_v<Key, int64> ? "idArrE" : "*stringPtrArrE";

// One gives a temporary, the other a reference, so c_str() of the result must be used within the
// same expression.
std::string toText(int64 keyA) { return std::to_string(keyA); }
const std::string& toText(const ebs_String& keyA) { return keyA; }

template <typename Key>
[[noreturn]] void raiseNotContained(const ebs_ClassId& setClassIdA,
                                    const Key& keyA, bool isConstA) {
  throw ert_Error(
      "%sebs_ObjectRef& %s::objectRef( %s )%s:\n'%s' is not contained",
      isConstA ? "const " : "", setClassIdA.name, kKeyParameter<Key>,
      isConstA ? " const" : "", toText(keyA).c_str());
}

void checkNewKey(int64) {}
// In text, a string key stands between double quotes, so one inside it would end the key early
// when it is read back.
void checkNewKey(const ebs_String& keyA) {
  if (keyA.contains("\"")) {
    throw ert_Error(
        "ebs_ObjectRef& ebs_ObjectSSet::set( const ebs_String& stringA ):\n"
        "stringA contains '\"'");
  }
}

// Up to the single quote behind it. Blanks in names don't count.
template <typename Key>
Key readQuotedKey(esm_InStream& inA) {
  Key key{};
  if constexpr (std::is_same_v<Key, int64>) {
    inA >> key;
    inA.expect("'");
  } else {
    while (!inA.accept("'") && !inA.eof()) key += static_cast<char>(inA.get());
  }
  return key;
}

template <typename Obj>
Obj& createIn(ebs_ObjectRef& refA) {
  refA.create(Obj::staticClassId());
  return refA.object<Obj>();
}

// The value of such an object, or null.
template <typename Obj>
auto castValue(const ebs_ObjectPtr& ptrA) {
  // An empty pointer gives null just like a wrong class, so callers can try one class after
  // another. The result points into the object.
  const Obj* const object = ptrA ? ebs_cast<Obj>(*ptrA) : nullptr;
  return object == nullptr ? nullptr : &object->value;
}

[[noreturn]] void raiseNotConverted(const ebs_ObjectPtr& ptrA,
                                    const char* signatureA,
                                    const char* targetA) {
  throw ert_Error("%s:\ncannot convert '%s' to %s", signatureA,
                  ptrA ? ptrA->classId().name : "NULL", targetA);
}

double convertToDouble(const ebs_ObjectPtr& ptrA, const char* signatureA,
                       const char* targetA) {
  if (const auto* const value = castValue<ebs_DoubleObj>(ptrA)) return *value;
  if (const auto* const value = castValue<ebs_FloatObj>(ptrA)) return *value;
  if (const auto* const value = castValue<ebs_IntObj>(ptrA)) return *value;
  if (const auto* const value = castValue<ebs_Int64Obj>(ptrA)) {
    return static_cast<double>(*value);
  }
  if (const auto* const value = castValue<ebs_StringObj>(ptrA)) {
    // atof() follows the locale, and "1.5" needs the point as its decimal sign. A text that does
    // not start with a number gives 0 and does not raise.
    const base::ClassicLocale classic;
    return std::atof(value->c_str());
  }
  raiseNotConverted(ptrA, signatureA, targetA);
}

int32 convertToInt32(const ebs_ObjectPtr& ptrA, const char* signatureA) {
  if (const auto* const value = castValue<ebs_Int64Obj>(ptrA)) {
    return static_cast<int32>(*value);
  }
  if (const auto* const value = castValue<ebs_StringObj>(ptrA)) {
    // atol() stops at the point, so the string "12.7" gives 12, while a double of 12.7 reaches
    // ebs_toInt32() with its fraction.
    return ebs_toInt32(static_cast<double>(std::atol(value->c_str())));
  }
  return ebs_toInt32(convertToDouble(ptrA, signatureA, "int32"));
}

template <typename Entries, typename Key>
auto findPlace(Entries firstA, Entries lastA, const Key& keyA) {
  // The range must be sorted. If all its keys are smaller, lastA comes back, which find() has to
  // test before it looks at the key.
  return std::lower_bound(
      firstA, lastA, keyA,
      [](const auto& entryA, const Key& key) { return entryA.key < key; });
}

}  // namespace

template <typename Key>
ebs_TmplKeySet<Key>& ebs_TmplKeySet<Key>::operator=(
    const ebs_TmplKeySet& setA) {
  // The elements come as the two blocks they form in setA, so its block size must come along
  // before mergeBlocks() can join them.
  std::vector<Entry> entries = setA.entriesE;
  blockSizeE = setA.blockSizeE;
  fillMergeSizeE = setA.fillMergeSizeE;
  // Last, because the other set may lie in one of the old elements.
  entriesE.swap(entries);
  mergeBlocks();
  return *this;
}

template <typename Key>
bool ebs_TmplKeySet<Key>::operator==(const ebs_Object& objectA) const {
  const auto* const other = dynamic_cast<const ebs_TmplKeySet*>(&objectA);
  if (other == nullptr || other->size() != size()) return false;
  // Equal sets may be split into blocks differently, so keys are looked up and positions ignored.
  // As the sizes are equal and no key stands twice, one direction is enough.
  return std::all_of(other->begin(), other->end(), [&](const Entry& entry) {
    const int32 position = find(entry.key);
    return position >= 0 && entriesE[position].ref == entry.ref;
  });
}

template <typename Key>
void ebs_TmplKeySet<Key>::free() {
  entriesE.clear();
  // Has to go back with the elements, or begin() + blockSizeE would lie behind the end.
  blockSizeE = 0;
}

template <typename Key>
const ebs_ObjectPtr& ebs_TmplKeySet<Key>::element(int32 positionA) const {
  checkPosition(positionA);
  return entriesE[positionA].ref.ptr;
}

template <typename Key>
ebs_Object& ebs_TmplKeySet<Key>::setElement(int32 positionA,
                                            const ebs_Object& objectA) {
  checkPosition(positionA);
  return store(entriesE[positionA].ref, objectA);
}

template <typename Key>
int32 ebs_TmplKeySet<Key>::find(const Key& keyA) const {
  // With the keys 1 5 9 | 3 and blockSizeE = 3, the search for 3 stops at 5 in the first block,
  // then finds position 3 in the second. The search for 4 stops at 5 and then at end(), which
  // gives -1.
  const auto middle = begin() + blockSizeE;
  auto found = findPlace(begin(), middle, keyA);
  if (found == middle || found->key != keyA) {
    found = findPlace(middle, end(), keyA);
    if (found == end() || found->key != keyA) return -1;
  }
  return static_cast<int32>(found - begin());
}

template <typename Key>
bool ebs_TmplKeySet<Key>::contains(const Key& keyA) const {
  const int32 position = find(keyA);
  // A key whose element is empty does not count, although find() gives its position.
  return position >= 0 && entriesE[position].ref.ptr;
}

template <typename Key>
const ebs_ObjectRef& ebs_TmplKeySet<Key>::objectRef(const Key& keyA) const {
  const int32 position = find(keyA);
  if (position < 0) raiseNotContained(classId(), keyA, /*isConstA=*/true);
  return entriesE[position].ref;
}

template <typename Key>
ebs_ObjectRef& ebs_TmplKeySet<Key>::objectRef(const Key& keyA) {
  const int32 position = find(keyA);
  if (position < 0) raiseNotContained(classId(), keyA, /*isConstA=*/false);
  return entriesE[position].ref;
}

template <typename Key>
ebs_ObjectRef& ebs_TmplKeySet<Key>::set(const Key& keyA) {
  const int32 position = find(keyA);
  if (position >= 0) return entriesE[position].ref;
  checkNewKey(keyA);
  const auto added = entriesE.insert(
      findPlace(begin() + blockSizeE, end(), keyA), Entry{keyA, {}});
  // With the default of 1024, the second block grows to 1023 elements, and the next one starts the
  // merge. That moves elements about, so added may no longer point at the new one, and it is
  // looked up again.
  if (size() - blockSizeE < fillMergeSizeE) return added->ref;
  mergeBlocks();
  return objectRef(keyA);
}

template <typename Key>
ebs_Object& ebs_TmplKeySet<Key>::set(const Key& keyA, const ebs_ClassId& cidA) {
  ebs_ObjectRef& ref = set(keyA);
  const bool fits = ref.ptr && ref.ptr->classId().number == cidA.number;
  return fits ? *ref.ptr : ref.create(cidA);
}

template <typename Key>
ebs_Object& ebs_TmplKeySet<Key>::set(const Key& keyA,
                                     const ebs_Object& objectA) {
  return store(set(keyA), objectA);
}

template <typename Key>
void ebs_TmplKeySet<Key>::insert(const ebs_TmplKeySet& setA) {
  mergeBlocks();
  // If setA is this set, each key is found and nothing is inserted, so the iterators of the loop
  // stay valid.
  for (const Entry& entry : setA) set(entry.key) = entry.ref;
}

template <typename Key>
void ebs_TmplKeySet<Key>::remove(const Key& keyA) {
  const int32 position = find(keyA);
  if (position < 0) return;
  entriesE.erase(begin() + position);
  // Without this, the second block would slide into the first. Taking 5 out of 1 5 9 | 3 must
  // leave 1 9 | 3 with blockSizeE = 2; with 3, the first block would be 1 9 3 and no longer in
  // order.
  if (position < blockSizeE) --blockSizeE;
}

template <typename Key>
void ebs_TmplKeySet<Key>::mergeBlocks() {
  // Both blocks must be in order already: 1 5 9 | 3 becomes 1 3 5 9, which is then one block of 4.
  std::inplace_merge(
      entriesE.begin(), entriesE.begin() + blockSizeE, entriesE.end(),
      [](const Entry& aA, const Entry& bA) { return aA.key < bA.key; });
  blockSizeE = size();
}

template <typename Key>
esm_OutStream& ebs_TmplKeySet<Key>::write(esm_OutStream& outA) const {
  ebs_Object::write(outA);
  ebs_writeVersion(outA, classId(), kVersion, true);
  if (!outA.isText()) {
    // The elements go out as they stand, in two blocks, so blockSizeE goes with them to tell
    // readBlocks() where the order starts anew.
    outA << fillMergeSizeE << blockSizeE << size();
    for (const Entry& entry : entriesE) outA << entry.key << entry.ref;
    return outA;
  }
  outA << "fill merge size = " << fillMergeSizeE << "\n"
       << "block size =    " << blockSizeE << "\n"
       << "size =          " << size() << "\n";
  for (const auto& [key, ref] : entriesE) {
    outA << key << " = ";
    (ref.ptr ? outA << *ref.ptr : outA << "NULL") << "\n";
  }
  return outA;
}

template <typename Key>
esm_InStream& ebs_TmplKeySet<Key>::read(esm_InStream& inA) {
  ebs_Object::read(inA);
  ebs_version(inA, classId(), kVersion, true);
  free();
  // The default serves while elements are read. Text without this line leaves the old value, which
  // is put back below.
  int32 fillMergeSize = std::exchange(fillMergeSizeE, kFillMergeSize);
  if (!inA.isText() || inA.accept("fill merge size =")) inA >> fillMergeSize;
  // Binary data always come in blocks. In text, these words tell them from a list written by hand.
  if (!inA.isText() || inA.accept("block size =")) {
    readBlocks(inA);
  } else {
    readList(inA);
  }
  fillMergeSizeE = fillMergeSize;  // Not earlier: a small one takes long.
  mergeBlocks();
  return inA;
}

// As they were written.
template <typename Key>
void ebs_TmplKeySet<Key>::readBlocks(esm_InStream& inA) {
  int32 blockSize;
  inA >> blockSize;
  if (inA.isText()) inA.expect("size =");
  const int32 size = inA.readCount(kMinEntrySize);
  if (blockSize < 0 || blockSize > size) {
    inA.raiseParseError(
        "void %s::mergeBlocks():\ninternal error blockSizeE > size(): %i, %i",
        classId().name, blockSize, size);
  }
  Key previous{};
  for (int32 i = 0; i < size; ++i) {
    Key key;
    inA >> key;
    // Keys must rise within a block, but the second may start anew: with a block size of 3, the
    // keys 1 5 9 3 are right, as the last one has i = 3. A key that is there already raises in
    // either block, because set() would give its old element and the new object would replace the
    // old one.
    const bool startsBlock = i == 0 || i == blockSize;
    const int32 equal = find(key);
    if ((!startsBlock && !(previous < key)) || equal >= 0) {
      inA.raiseParseError(
          "void %s::checkConsistency() const:\norder error: %s[ %i ] = %s, "
          "%s[ %i ] = %s",
          classId().name, kKeyPlace<Key>, i, toText(key).c_str(),
          kKeyPlace<Key>, equal >= 0 ? equal : i - 1,
          toText(equal >= 0 ? key : previous).c_str());
    }
    if (inA.isText()) inA.expect("=");
    inA >> set(key);
    previous = key;
  }
}

// As people write them.
template <typename Key>
void ebs_TmplKeySet<Key>::readList(esm_InStream& inA) {
  const bool interpret = inA.accept("interpret");
  const bool hasBrackets = inA.accept("{");
  if (interpret && !hasBrackets) {
    inA.raiseParseError(
        "Interpretable content must be enclosed in brackets '{ ... }'");
  }
  // Keys may come in whatever order, since set() finds their places. If one comes twice, the later
  // value replaces the earlier.
  while (!inA.accept(hasBrackets ? "}" : "end_of_list")) {
    Key key;
    inA >> key;
    inA.expect("=");
    if (interpret) {
      readValue(inA, key);
    } else {
      inA >> set(key);
    }
  }
}

template <typename Key>
void ebs_TmplKeySet<Key>::readValue(esm_InStream& inA, const Key& keyA) {
  inA.skipBlanksAndComments();
  const char next = static_cast<char>(inA._peek());
  // A std::string made this way leaves out the closing zero, which strchr() would find if next
  // were zero. Numbers become ebs_DoubleObj, whole ones like 7 included.
  if (std::string("0123456789+-.").find(next) != std::string::npos) {
    inA >> createIn<ebs_DoubleObj>(set(keyA)).value;
  } else if (next == '"') {
    inA >> createIn<ebs_StringObj>(set(keyA)).value;
  } else if (inA.accept("true")) {
    createIn<ebs_BoolObj>(set(keyA)).value = true;
  } else if (inA.accept("false")) {
    createIn<ebs_BoolObj>(set(keyA)).value = false;
  } else if (inA.accept("{")) {
    auto& list = createIn<ebs_ObjectList>(set(keyA));
    // Commas between the elements may be left out. The elements are read as references, so plain
    // values are not interpreted in here.
    while (!inA.accept("}") && !inA.eof()) {
      inA >> list.append();
      inA.accept(",");
    }
  } else if (inA.accept("'")) {
    const Key source = readQuotedKey<Key>(inA);
    // The set was emptied before reading, so the other key must stand earlier in the same text and
    // have an object.
    if (!contains(source)) {
      inA.raiseParseError("Identifier '%s' was not defined.",
                          toText(source).c_str());
    }
    set(keyA, object(source));
  } else {
    inA.accept("\\");  // In front of what would be one of the others.
    inA >> set(keyA);
  }
}

// The bodies of the template stand in this file, so these are the keys that other files can use.
// Another type would also need its own toText() and checkNewKey(), and the message texts take
// whatever is not int64 for a string.
template class ebs_TmplKeySet<int64>;
template class ebs_TmplKeySet<ebs_String>;

ebs_Object& ebs_ObjectISet::operator=(const ebs_Object& objectA) {
  if (const auto* const set32 = ebs_cast<ebs_ObjectSet>(objectA)) {
    // Nothing is freed first: elements under other ids stay, and those under the same ids are
    // replaced.
    for (const auto& [id, ref] : *set32) set(id) = ref;
    return *this;
  }
  return *this = ebs_convert<ebs_ObjectISet>(objectA);
}

int32 ebs_ObjectISet::toInt32(int64 idA) const {
  return convertToInt32(objectPtr(idA),
                        "int32 ebs_ObjectISet::toInt32( int64 idA ) const");
}

int32 ebs_ObjectISet::indexedToInt32(int32 positionA) const {
  // Goes by position, not by id, so the result for the same number can change when elements are
  // added or merged.
  return convertToInt32(
      element(positionA),
      "int32 ebs_ObjectISet::indexedToInt32( int32 indexA ) const");
}

double ebs_ObjectISet::indexedToDouble(int32 positionA) const {
  return convertToDouble(
      element(positionA),
      "double ebs_ObjectISet::indexedToDouble( int32 indexA ) const", "double");
}

ebs_Object& ebs_ObjectSSet::operator=(const ebs_Object& objectA) {
  // The converted object has the type of this class, which picks the other operator=, so this one
  // does not call itself.
  return *this = ebs_convert<ebs_ObjectSSet>(objectA);
}

double ebs_ObjectSSet::toDouble(const ebs_String& stringA) const {
  return convertToDouble(
      objectPtr(stringA),
      "double ebs_ObjectSSet::toDouble( const ebs_String& stringA ) const",
      "double");
}

float ebs_ObjectSSet::toFloat(const ebs_String& stringA) const {
  return static_cast<float>(convertToDouble(
      objectPtr(stringA),
      "float ebs_ObjectSSet::toFloat( const ebs_String& stringA ) const",
      "float"));
}

bool ebs_ObjectSSet::toBool(const ebs_String& stringA) const {
  const ebs_ObjectPtr& ptr = objectPtr(stringA);
  // Just these three classes are tried, so a double or the string "true" raises. Of the integers,
  // 0 is false and the rest are true.
  if (const auto* const value = castValue<ebs_BoolObj>(ptr)) return *value;
  if (const auto* const value = castValue<ebs_Int64Obj>(ptr))
    return *value != 0;
  if (const auto* const value = castValue<ebs_IntObj>(ptr)) return *value != 0;
  raiseNotConverted(
      ptr, "bool ebs_ObjectSSet::toBool( const ebs_String& stringA ) const",
      "bool");
}

const ebs_String& ebs_ObjectSSet::toString(const ebs_String& stringA) const {
  const ebs_ObjectPtr& ptr = objectPtr(stringA);
  // The reference points into the stored object and holds only as long as that object does.
  // Numbers are not turned into text but raise.
  if (const auto* const value = castValue<ebs_StringObj>(ptr)) return *value;
  raiseNotConverted(ptr,
                    "const ebs_String& ebs_ObjectSSet::toString( const "
                    "ebs_String& stringA ) const",
                    "const ebs_String&");
}

FACE_NAMESPACE_END
