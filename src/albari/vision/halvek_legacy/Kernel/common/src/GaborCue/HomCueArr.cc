/*
 * Stores jets of equal size in one block of components and hands them out one at a time. init() or
 * read() sets the wavelets, the count and the block together; after that, the place of a jet
 * follows from its index and the number of wavelets. cue() copies a jet into a single shared cue,
 * which also holds the wavelets for the whole array.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/HomCueArr.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Field.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"

FACE_NAMESPACE_BEGIN

template <typename Self, typename Jet>
esm_OutStream& egc_TmplHomCueArr<Self, Jet>::write(esm_OutStream& outA) const {
  evc_CueCollection::write(outA);
  ebs_writeVersion(outA, Self::staticClassId(), 100, false);
  if (!outA.isText()) return outA << gaborParam() << countE << dataE;
  return outA << "gabor param = " << gaborParam()
              << "\nnumber of cues = " << countE << "\ncue data:\n"
              << dataE;
}

template <typename Self, typename Jet>
esm_InStream& egc_TmplHomCueArr<Self, Jet>::read(esm_InStream& inA) {
  // Reads into locals, so that the count, wavelets and components change only after
  // egc_checkJets() has found that they fit each other.
  egc_GaborParam param;
  int32 count = 0;
  decltype(dataE) data;
  evc_CueCollection::read(inA);
  ebs_version(inA, Self::staticClassId(), 100, false);
  ebs_readField(inA, "gabor param =", param);
  ebs_readField(inA, "number of cues =", count);
  ebs_readField(inA, "cue data:", data);
  egc_checkJets(inA, data.size(), count, param);
  cueE.init(param);
  countE = count;
  dataE = data;
  return inA;
}

template <typename Self, typename Jet>
void egc_TmplHomCueArr<Self, Jet>::free() {
  // The wavelets stay in cueE, so gaborParam() still answers.
  countE = 0;
  dataE.free();
}

template <typename Self, typename Jet>
const Jet& egc_TmplHomCueArr<Self, Jet>::cue(int32 indexA) const {
  std::copy_n(jet(indexA), cueSize(), cueE.components.begin());
  return cueE;
}

template <typename Self, typename Jet>
void egc_TmplHomCueArr<Self, Jet>::init(int32 countA,
                                        const egc_GaborParam& gaborParamA) {
  // In 64 bits, because 100000 jets of 40000 components make 4000000000, which int32 cannot hold.
  // The check comes before any member changes.
  const int64 components = int64{countA} * gaborParamA.size();
  if (countA < 0 || components > 0x7fffffff) {
    throw ert_RangeError("%s::init(): no room for %i jets of %i components",
                         Self::staticClassId().name, countA,
                         gaborParamA.size());
  }
  cueE.init(gaborParamA);
  countE = countA;
  dataE.size(static_cast<int32>(components), false);
}

template class egc_TmplHomCueArr<egc_APhHomCueArr, egc_APhCue>;
template class egc_TmplHomCueArr<egc_AbsHomCueArr, egc_AbsCue>;

ebs_Object& egc_APhHomCueArr::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<egc_APhHomCueArr>(objectA);
}

ebs_Object& egc_AbsHomCueArr::operator=(const ebs_Object& objectA) {
  if (const auto* const arr = ebs_cast<egc_APhHomCueArr>(objectA)) {
    init(arr->size(), arr->gaborParam());
    // setCue() takes egc_abs() of each component, which drops the phases.
    for (int32 i = 0; i < size(); ++i) setCue(i, arr->cue(i));
    return *this;
  }
  return *this = ebs_convert<egc_AbsHomCueArr>(objectA);
}

FACE_NAMESPACE_END
