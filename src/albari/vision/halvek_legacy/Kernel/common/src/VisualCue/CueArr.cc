/*
 * Lets many cues act as one. Similarity and disparity run through mean(), which pairs cues by
 * index or sets each against a single partner. evc_CueArr adds storage: its template is a header
 * followed by the templates of its cues, whose class numbers tell importArr() what to create.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/CueArr.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Template.h"

FACE_NAMESPACE_BEGIN

// functionA( own cue, other cue ) gives the similarity.
template <typename Function>
float evc_CueCollection::mean(const evc_Cue& cueA,
                              const Function& functionA) const {
  const auto* const coll = ebs_cast<evc_CueCollection>(cueA);
  // With 3 cues here and 2 there, only the first 2 pairs count; the third neither adds to the sum
  // nor to the divisor.
  const int32 count = coll != nullptr ? std::min(size(), coll->size()) : size();
  float sum = 0;
  for (int32 i = 0; i < count; ++i) {
    sum += functionA(cue(i), coll != nullptr ? coll->cue(i) : cueA);
  }
  // Without a pair the similarity is 0, which also avoids a division by zero.
  return count > 0 ? sum / static_cast<float>(count) : 0;
}

float evc_CueCollection::sim(const evc_Cue& cueA) const {
  return mean(cueA, [](const evc_Cue& ownA, const evc_Cue& otherA) {
    return ownA.sim(otherA);
  });
}

float evc_CueCollection::disp(const evc_Cue& cueA, ets_Float2DVec& vecA) const {
  vecA = {};
  // Counts the pairs that mean() visits, as it returns only the averaged similarity. Disparities (
  // 2, 0 ) and ( 4, 2 ) give ( 3, 1 ).
  int32 count = 0;
  const float sim = mean(cueA, [&](const evc_Cue& ownA, const evc_Cue& otherA) {
    ets_Float2DVec vec;
    const float sim = ownA.disp(otherA, vec);
    vecA += vec;
    ++count;
    return sim;
  });
  if (count > 0) vecA *= static_cast<float>(1.0 / count);
  return sim;
}

ets_Float2DVecArr& evc_CueCollection::dispArr(const evc_CueCollection& collA,
                                              ets_Float2DVecArr& vecArrA,
                                              ebs_FloatArr& simArrA) const {
  // Comes before the arrays are resized, so a raise leaves them as they were. Surplus cues of the
  // other collection are ignored.
  collA.requireSize(size());
  vecArrA.size(size(), false);
  simArrA.size(size(), false);
  for (int32 i = 0; i < size(); ++i) {
    simArrA[i] = cue(i).disp(collA.cue(i), vecArrA[i]);
  }
  return vecArrA;
}

ebs_ObjectPtr evc_CueCollection::createTrafo(int32 precisionA) const {
  return size() > 0 ? cue(0).createTrafo(precisionA) : ebs_ObjectPtr();
}

void evc_CueCollection::requireSize(int32 sizeA) const {
  if (size() >= sizeA) return;
  throw ert_Error(
      "void evc_CueCollection::requireSize( int32 sizeA ) const: %i cues for "
      "%i places",
      size(), sizeA);
}

esm_OutStream& evc_CueArr::write(esm_OutStream& outA) const {
  // read() must take the parts in this same order.
  return evc_CueCollection::write(outA) << cues;
}

esm_InStream& evc_CueArr::read(esm_InStream& inA) {
  return evc_CueCollection::read(inA) >> cues;
}

int32 evc_CueArr::exportSize() const {
  int32 words = evc_ARR_HEADER_WORDS;
  for (int32 i = 0; i < size(); ++i) words += cue(i).exportSize();
  return words;
}

int32 evc_CueArr::exportArr(uint32* arrA, int32 arrSizeA) const {
  const int32 words = exportSize();
  evc_requireRoom(words, arrSizeA, staticClassId());
  arrA[0] = static_cast<uint32>(words) * 4;
  arrA[1] = staticClassId().number;
  arrA[2] = static_cast<uint32>(size());
  // Words 0, 1 and 3 add up to 0xffffffff in 32 bits.
  arrA[3] = 0xffffffff - arrA[0] - arrA[1];
  int32 position = evc_ARR_HEADER_WORDS;
  for (int32 i = 0; i < size(); ++i) {
    // Each cue gets the room that is left and returns what it wrote, which is where the next one
    // starts.
    position += cue(i).exportArr(arrA + position, arrSizeA - position);
  }
  return words;
}

int32 evc_CueArr::importArr(const uint32* arrA, int32 arrSizeA) {
  constexpr const char* kSignature =
      "int32 evc_CueArr::importArr( const uint32* arrA, int32 arrSizeA )";
  // Two words are needed to read the length and the class number.
  if (arrSizeA < 2 || evc_wordCount(arrA) > arrSizeA) {
    throw ert_Error("%s:\nBuffer too small\n", kSignature);
  }
  if (arrA[1] != staticClassId().number) {
    throw ert_Error(
        "%s:\nObject id mismatch (detected id is of object %s)\n", kSignature,
        ebs_isClassId(arrA[1]) ? ebs_classId(arrA[1]).name : "ebs_NoClass");
  }
  // Collects the cues apart, so that a raise halfway leaves the present ones in place.
  ebs_ObjectArr imported;
  evc_forTemplates(
      arrA, arrSizeA, kSignature, [&](const uint32* cueA, int32 sizeA) {
        // The number must be known before its class can be looked up, and only cues may be
        // created. A nested evc_CueArr is one as well.
        if (!ebs_isClassId(cueA[1]) ||
            !ebs_classId(cueA[1]).isDerivedFrom(evc_Cue::staticClassId())) {
          throw ert_Error("%s:\nData Corrupt\n", kSignature);
        }
        ebs_ObjectRef& ref = imported.append();
        ref.create(ebs_classId(cueA[1]));
        return ref.object<evc_Cue>().importArr(cueA, sizeA);
      });
  cues = imported;
  return evc_wordCount(arrA);
}

FACE_NAMESPACE_END
