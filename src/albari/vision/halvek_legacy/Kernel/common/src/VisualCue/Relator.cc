/*
 * Compares cues, or the raw words of templates, and checks whether templates are intact. The base
 * relator hands each comparison to the first cue, so that cue's class decides how it is done.
 * Derived relators replace single steps: they use the best displacement, another similarity map,
 * or an external function or relator. The collection relators fill an array with one similarity
 * for each cue, in the order of the collection.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Relator.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Template.h"

FACE_NAMESPACE_BEGIN

namespace {

// Both limits are allowed sizes: 512 and 131075 pass, 511 and 131076 do not.
constexpr uint32 kLeastBytes = 512;
constexpr uint32 kMostBytes = 131075;

// Callers may pass null when they want only the verdict. Text is appended, so earlier entries of
// the report stay.
void report(ebs_String* reportA, const char* textA) {
  if (reportA != nullptr) *reportA += textA;
}

}  // namespace

ebs_Object& evc_Relator::operator=(const ebs_Object& objectA) {
  // The conversion is called for its type check alone; the class has no fields to copy.
  ebs_convert<evc_Relator>(objectA);
  return *this;
}

bool evc_Relator::isCue1Class(const ebs_ClassId& classIdA) const {
  return classIdA.isDerivedFrom(evc_Cue::staticClassId());
}

bool evc_Relator::isCue2Class(const ebs_ClassId& classIdA) const {
  return classIdA.isDerivedFrom(evc_Cue::staticClassId());
}

float evc_Relator::sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const {
  return cue1A.sim(cue2A);
}

float evc_Relator::disp(const evc_Cue& cue1A, const evc_Cue& cue2A,
                        ets_Float2DVec& vecA) const {
  return cue1A.disp(cue2A, vecA);
}

void evc_Relator::vec(const evc_Cue& cue1A, const evc_Cue& cue2A,
                      ets_FloatVec& vecA) const {
  cue1A.vec(cue2A, vecA);
}

// Sizes count words of 32 bits, not bytes, as the calls with evc_wordCount() below show.
float evc_Relator::sim(const uint32* arr1A, int32 arr1SizeA,
                       const uint32* arr2A, int32 arr2SizeA) const {
  return evc_sim(arr1A, arr1SizeA, arr2A, arr2SizeA);
}

uint32 evc_Relator::imageStamp(const evc_Cue&) const { return 0; }

uint32 evc_Relator::imageStamp(const uint32*, int32) const { return 0; }

// Changes nothing in the template: this version only tells 0 from 10.
int32 evc_Relator::repair(uint32* templateA, int32 sizeInBytesA) const {
  // The order matters. The first word may be read only once there is a pointer and at least 4
  // bytes, and the checksum runs only if the size in that word fits the buffer. A header of 600 in
  // a buffer of 512 bytes gives 10. Negative sizes fail the test for 4 bytes, so the cast cannot
  // wrap.
  const bool fits = templateA != nullptr && sizeInBytesA >= 4 &&
                    templateA[0] <= static_cast<uint32>(sizeInBytesA);
  return fits && evc_addsUp(templateA) ? 0 : 10;
}

int32 evc_Relator::repair(uint32* templateA) const {
  // Null or a size of evc_TOO_MANY_BYTES and more is passed on as 0 bytes, which the other
  // overload answers with 10. That overload is virtual, so a derived class changes both by
  // overriding it.
  const bool hasSize =
      templateA != nullptr && templateA[0] < evc_TOO_MANY_BYTES;
  return repair(templateA, hasSize ? static_cast<int32>(templateA[0]) : 0);
}

bool evc_Relator::isConsistent(const uint32* templateA,
                               ebs_String* reportA) const {
  if (templateA == nullptr) {
    report(reportA, "Template pointer is NULL\n");
    return false;
  }
  // Checked before the checksum, so that no sum is taken over a template whose header gives a size
  // out of range.
  if (templateA[0] < kLeastBytes || templateA[0] > kMostBytes) {
    report(reportA,
           "Suspect corruption: Template header contains incorrect size "
           "value.\n");
    return false;
  }
  if (evc_addsUp(templateA)) return true;
  report(reportA, "Suspect corruption: Checksum test failed\n");
  return false;
}

ebs_Object& evc_DispSimRelator::operator=(const ebs_Object& objectA) {
  ebs_convert<evc_DispSimRelator>(objectA);
  return *this;
}

// Returns the similarity at the best displacement and drops the displacement itself. A derived
// class that overrides disp() changes this result too.
float evc_DispSimRelator::sim(const evc_Cue& cue1A,
                              const evc_Cue& cue2A) const {
  ets_Float2DVec vec;
  return disp(cue1A, cue2A, vec);
}

float evc_CompactCueRelator::sim(const evc_Cue& cue1A,
                                 const evc_Cue& cue2A) const {
  // Only the first cue is converted here; the second goes on as it is. The signature is passed for
  // the error message.
  return ebs_convert<evc_CompactCue>(
             cue1A,
             "float evc_CompactCueRelator::sim( const evc_Cue& cue1A, const "
             "evc_Cue& cue2A ) const")
      .sim(cue2A, simMap);
}

float evc_CompactCueRelator::sim(const uint32* arr1A, int32 arr1SizeA,
                                 const uint32* arr2A, int32 arr2SizeA) const {
  return evc_CompactCue::sim(arr1A, arr1SizeA, arr2A, arr2SizeA, simMap);
}

ebs_Object& evc_CueCollectionRelator::operator=(const ebs_Object& objectA) {
  ebs_convert<evc_CueCollectionRelator>(objectA);
  return *this;
}

ebs_FloatArr& evc_CueCollectionRelator::simArr(const evc_Cue& cueA,
                                               const evc_CueCollection& collA,
                                               ebs_FloatArr& simArrA) const {
  // Gets one element for each cue, all written below, so nothing of the earlier contents remains.
  // An empty collection gives an empty array.
  simArrA.size(collA.size(), false);
  for (int32 i = 0; i < collA.size(); ++i) simArrA[i] = cueA.sim(collA.cue(i));
  return simArrA;
}

ebs_FloatArr& evc_CueCollectionRelator::simArr(const evc_Cue& cueA,
                                               const evc_CueCollection& collA,
                                               int32,
                                               ebs_FloatArr& simArrA) const {
  // Ignores the id. The call is virtual, so a class that overrides the plain simArr() is used here
  // as well.
  return simArr(cueA, collA, simArrA);
}

ebs_FloatArr& evc_CueCollectionRelator::simArrIgnoreId(const evc_Cue&,
                                                       const evc_CueCollection&,
                                                       int32,
                                                       ebs_FloatArr&) const {
  throw ert_NotImplementedError(
      "ebs_FloatArr& evc_CueCollectionRelator::simArrIgnoreId(): not available "
      "in %s",
      classId().name);
}

void evc_ArrRelator::sim(const evc_Cue& cueA,
                         const ebs_ObjectCollection& cueArrA,
                         ebs_FloatArr& simArrA) const {
  simArrA.size(cueArrA.size(), false);
  for (int32 i = 0; i < cueArrA.size(); ++i) {
    simArrA[i] = cueA.sim(cueArrA.elementAs<evc_Cue>(i));
  }
}

int32 evc_ExtRelator::relatorFlag() const {
  // A function alone does not count: without a relator the flag is 0.
  return relator != nullptr ? relator->relatorFlag() : 0;
}

float evc_ExtRelator::sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const {
  constexpr const char* kSignature =
      "float evc_ExtRelator::sim( const evc_Cue& cue1A, const evc_Cue& cue2A ) "
      "const";
  // With neither a function nor a relator, any cues may be compared by their own rule. Otherwise
  // both must be evc_ExtCue and have data.
  if (simFunction == nullptr && relator == nullptr) return cue1A.sim(cue2A);
  const uint32* const arr1 =
      ebs_convert<evc_ExtCue>(cue1A, kSignature).requireData(kSignature);
  const uint32* const arr2 =
      ebs_convert<evc_ExtCue>(cue2A, kSignature).requireData(kSignature);
  // The function goes before the relator if both are set. It gets no sizes and has to take them
  // from the templates, while the relator is given word counts.
  if (simFunction != nullptr) return simFunction(context, arr1, arr2);
  return relator->sim(arr1, evc_wordCount(arr1), arr2, evc_wordCount(arr2));
}

uint32 evc_ExtRelator::imageStamp(const evc_Cue& cueA) const {
  constexpr const char* kSignature =
      "uint32 evc_ExtRelator::imageStamp( const evc_Cue& cueA ) const";
  // Comes before the class check, so without a relator a cue of any class gives 0, even if a
  // function is set.
  if (relator == nullptr) return 0;
  const auto* const cue = ebs_cast<evc_ExtCue>(cueA);
  if (cue == nullptr) {
    throw ert_Error("%s:\n cueA is '%s' but must be evc_ExtCue", kSignature,
                    cueA.classId().name);
  }
  const uint32* const arr = cue->requireData(kSignature);
  return relator->imageStamp(arr, evc_wordCount(arr));
}

uint32 evc_ExtRelator::imageStamp(const uint32* arrA, int32 arrSizeA) const {
  return relator != nullptr ? relator->imageStamp(arrA, arrSizeA) : 0;
}

bool evc_ExtRelator::isConsistent(const uint32* templateA,
                                  ebs_String* reportA) const {
  // The function cannot check templates, so it does not help here: without a relator this raises.
  if (relator != nullptr) return relator->isConsistent(templateA, reportA);
  throw ert_Error("%s\n:deep consistency check not supported",
                  "bool evc_ExtRelator::isConsistent( const void* "
                  "templatePtrA, ebs_String* reportPtrA ) const;\t");
}

FACE_NAMESPACE_END
