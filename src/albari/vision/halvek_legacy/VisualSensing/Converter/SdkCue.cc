/*
 * Keeps a template as a bare run of words, either in an array of its own or behind a pointer to
 * words that belong to someone else, and has another relator compare such runs. At most one of the
 * two stores is in use: what fills dataE resets borrowedE, and borrowing clears dataE. Readers go
 * through data() and exportSize(), which hide the difference. The length comes from the template
 * itself, not from the size of the array.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Converter/SdkCue.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Template.h"

FACE_NAMESPACE_BEGIN

namespace {

uint32* wordsOf(ebs_IntArr& arrA) {
  return reinterpret_cast<uint32*>(arrA.data);
}

bool isCueClass(uint32 numberA) {
  // The number is read out of a template and may be anything, so it is looked up only once it is
  // known to be a class.
  return ebs_isClassId(numberA) &&
         ebs_classId(numberA).isDerivedFrom(evc_Cue::staticClassId());
}

// Null for other classes, derived ones, too.
const vcv_SdkCue* castToSdkCue(const evc_Cue& cueA) {
  const bool isSdkCue =
      cueA.classId().number == vcv_SdkCue::staticClassId().number;
  return isSdkCue ? ebs_cast<vcv_SdkCue>(cueA) : nullptr;
}

}  // namespace

vcv_SdkCue& vcv_SdkCue::operator=(const vcv_SdkCue& cueA) {
  if (cueA.borrowedE != nullptr) {
    // Copying a borrowed template goes through the check in create(), so it raises if the words do
    // not add up.
    create(cueA.borrowedE, true);
  } else {
    dataE = cueA.dataE;
    borrowedE = nullptr;
  }
  return *this;
}

ebs_Object& vcv_SdkCue::operator=(const ebs_Object& objectA) {
  if (const auto* const sdkCue = ebs_cast<vcv_SdkCue>(objectA)) {
    return *this = *sdkCue;
  }
  if (const auto* const extCue = ebs_cast<evc_ExtCue>(objectA)) {
    create(extCue->data, true);
    return *this;
  }
  const auto* const cue = ebs_cast<evc_Cue>(objectA);
  if (cue == nullptr) {
    ebs_raiseNotConverted(objectA, staticClassId(), nullptr);
  }
  // The export goes to a local array first: a cue that raises because it has no template leaves
  // this one as it was.
  ebs_IntArr words;
  words.size(cue->exportSize(), false);
  cue->exportArr(wordsOf(words), words.size());
  dataE = words;
  borrowedE = nullptr;
  return *this;
}

esm_OutStream& vcv_SdkCue::write(esm_OutStream& outA) const {
  // Only dataE is a field of the record, so borrowed words would be missing from it. The copy owns
  // them and takes the other branch.
  if (borrowedE != nullptr) return vcv_SdkCue(*this).write(outA);
  return ebs_TmplRecord::write(outA);
}

esm_InStream& vcv_SdkCue::read(esm_InStream& inA) {
  free();
  ebs_TmplRecord::read(inA);
  // Data shorter than the template claims would later be read past their end. The words 12 and 1
  // claim 12 bytes, which is three words, but are only two, so this raises. Empty data pass as an
  // empty cue.
  if (exportSize() > dataE.size()) {
    free();
    throw ert_Error(
        "esm_InStream& vcv_SdkCue::read( esm_InStream& inA ):\nthe template is "
        "longer than its data");
  }
  return inA;
}

void vcv_SdkCue::free() {
  dataE.clear();
  borrowedE = nullptr;
}

void vcv_SdkCue::create(const void* dataPtrA, bool copyA) {
  const auto* const words = static_cast<const uint32*>(dataPtrA);
  // Borrowed words are not added up here, and null leaves an empty cue.
  if (!copyA) {
    dataE.clear();
    borrowedE = words;
    return;
  }
  if (!evc_addsUp(words)) {
    throw ert_Error("%s:\nconsistency check failed\n",
                    "void vcv_SdkCue::create( const void* dataPtrA, bool copyA "
                    ")");
  }
  importArr(words, evc_wordCount(words));
}

const uint32* vcv_SdkCue::data() const {
  if (borrowedE != nullptr) return borrowedE;
  return dataE.size() > 0 ? reinterpret_cast<const uint32*>(dataE.data)
                          : nullptr;
}

// Word 1 decides where the id is. The number of this class puts it in word 2, and that of another
// cue class in word 3. Anything else is the id itself: {20, 7, 0, 9, 0} gives 7. Templates too
// short for their kind give -1.
int32 vcv_SdkCue::formatId() const {
  const int32 size = exportSize();
  if (size < 3) return -1;
  const uint32* const words = data();
  const uint32 number = words[1];
  // Has to come before the test for cue classes, since this class is one of them.
  if (number == staticClassId().number) return static_cast<int32>(words[2]);
  // A compact header has the id in place of a class.
  if (!isCueClass(number)) return static_cast<int32>(number);
  return size > 3 ? static_cast<int32>(words[3]) : -1;
}

int32 vcv_SdkCue::exportSize() const {
  return data() != nullptr ? evc_wordCount(data()) : 0;
}

int32 vcv_SdkCue::exportArr(uint32* arrA, int32 arrSizeA) const {
  const int32 size = exportSize();
  if (size > arrSizeA) return -1;
  // For an empty cue this copies no words, so the null from data() is not touched.
  std::copy_n(data(), size, arrA);
  return size;
}

int32 vcv_SdkCue::importArr(const uint32* arrA, int32 arrSizeA) {
  // The size is tested first, as an array without words has no length to read. Words beyond the
  // claimed length are left out.
  if (arrSizeA < 1 || evc_wordCount(arrA) > arrSizeA) return -1;
  ebs_IntArr words;
  words.size(evc_wordCount(arrA), false);
  std::copy_n(arrA, words.size(), wordsOf(words));
  dataE = words;
  borrowedE = nullptr;
  return dataE.size();
}

ebs_Object& vcv_SdkCueRelator::operator=(const ebs_Object& objectA) {
  constexpr const char* kSignature =
      "ebs_Object& vcv_SdkCueRelator::operator=( const ebs_Object& objectA )";
  // One of the same class is copied; wrapping it would put a relator of this kind inside another.
  if (const auto* const other = ebs_cast<vcv_SdkCueRelator>(objectA)) {
    return *this = *other;
  }
  const auto* relator = ebs_cast<evc_Relator>(objectA);
  if (relator == nullptr) {
    throw ert_Error("%s:\n:cannot convert class '%s&' into '%s&'", kSignature,
                    objectA.classId().name, classId().name);
  }
  if (const auto* const extRelator = ebs_cast<evc_ExtRelator>(objectA)) {
    relator = extRelator->relator;
    if (relator == nullptr) {
      throw ert_Error(
          "%s:\n:converting const 'evc_ExtRelator' into "
          "'%s':evc_ExtRelator::relL.simRelatorPtrE == NULL\n",
          kSignature, classId().name);
    }
  }
  relatorRef.set(*relator);
  return *this;
}

bool vcv_SdkCueRelator::isCue1Class(const ebs_ClassId& classIdA) const {
  return classIdA.isDerivedFrom(vcv_SdkCue::staticClassId());
}

bool vcv_SdkCueRelator::isCue2Class(const ebs_ClassId& classIdA) const {
  return classIdA.isDerivedFrom(vcv_SdkCue::staticClassId());
}

float vcv_SdkCueRelator::sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const {
  // Passing this relator still reaches the one it holds: the sim() for words, called in there,
  // hands them on.
  return vcv_simOfSdkCues(
      *this, cue1A, cue2A,
      "float vcv_SdkCueRelator::sim( const evc_Cue& cue1A, const evc_Cue& "
      "cue2A ) const");
}

uint32 vcv_SdkCueRelator::imageStamp(const evc_Cue& cueA) const {
  const vcv_SdkCue* const cue = castToSdkCue(cueA);
  if (cue == nullptr) {
    throw ert_Error("%s:\nincorrect cue (%s)",
                    "uint32 vcv_SdkCueRelator::imageStamp( const evc_Cue& cueA "
                    ") const",
                    cueA.classId().name);
  }
  return imageStamp(cue->data(), cue->exportSize());
}

float vcv_simOfSdkCues(const evc_Relator& relatorA, const evc_Cue& cue1A,
                       const evc_Cue& cue2A, const char* signatureA) {
  const vcv_SdkCue* const cue1 = castToSdkCue(cue1A);
  const vcv_SdkCue* const cue2 = castToSdkCue(cue2A);
  if (cue1 == nullptr || cue2 == nullptr) {
    throw ert_Error("%s:\nincorrect cue (%s, %s)", signatureA,
                    cue1A.classId().name, cue2A.classId().name);
  }
  // An empty cue arrives at the relator as null with size 0.
  return relatorA.sim(cue1->data(), cue1->exportSize(), cue2->data(),
                      cue2->exportSize());
}

FACE_NAMESPACE_END
