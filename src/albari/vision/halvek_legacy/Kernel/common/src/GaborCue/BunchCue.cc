/*
 * Compares a jet with a bunch of stored jets and returns the best match, and keeps a face as one
 * bunch for each node. The disparity methods work in two steps: highestOf() picks the jets worth
 * trying by their magnitudes, and bestOf() computes disparities for these and keeps the best. The
 * array reads a stream in the order in which it writes it, and checks the sizes before it fills
 * its bunches.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/BunchCue.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Field.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Sort.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/CreateTrafo.h"

FACE_NAMESPACE_BEGIN

namespace {

// Of all nodes, each of which has its own. Faces have some thousands.
constexpr int64 kMaxWavelets = 1 << 20;

// The best of dispA( i, vec ) for some jets, the first one of several.
template <typename Disp>
float bestOf(const ebs_IntArr& indicesA, ets_Float2DVec& vecA,
             const Disp& dispA) {
  // Starting from 0 means that jets with a similarity of 0 or less leave the offset at 0 as well.
  float best = 0;
  vecA = {};
  for (const int32 i : indicesA) {
    ets_Float2DVec vec;
    const float sim = dispA(i, vec);
    // Written this way round so that NaN is skipped too; with equal values the earlier jet stays.
    if (!(sim > best)) continue;
    best = sim;
    vecA = vec;
  }
  return best;
}

// The fraction of the jets for which simA( i ) is highest. Nothing is compared
// if all are wanted.
template <typename Sim>
ebs_IntArr highestOf(const evc_CueCollection& bunchA, float fractionA,
                     const Sim& simA) {
  ebs_IntArr indices;
  indices.size(bunchA.size(), false);
  for (int32 i = 0; i < indices.size(); ++i) indices[i] = i;
  // Without jets this return is needed as well: std::clamp() below must not get 1 as its lower and
  // 0 as its upper bound.
  if (fractionA == 1 || indices.size() == 0) return indices;
  ebs_FloatArr sims;
  sims.size(indices.size(), false);
  for (const int32 i : indices) sims[i] = simA(i);
  // Moves the indices along with the similarities, so that the best jets come first and cutting
  // off the end keeps them.
  ebs_heapSortDescend(sims, indices, 0, indices.size() - 1);
  const int32 count =
      ebs_roundToInt32(static_cast<float>(indices.size()) * fractionA);
  // Of 10 jets, 0.3 keeps 3; 0.01 rounds to 0 and still keeps 1.
  indices.size(std::clamp(count, 1, indices.size()), true);
  return indices;
}

}  // namespace

ebs_Object& egc_APhBunchCue::operator=(const ebs_Object& objectA) {
  // Null if the object is no egc_APhHomCueArr; then the base class deals with it.
  const auto* const jets = ebs_cast<egc_APhHomCueArr>(objectA);
  if (jets == nullptr) return ebs_TmplRecord::operator=(objectA);
  egc_APhHomCueArr::operator=(*jets);
  return *this;
}

float egc_APhBunchCue::sim(const evc_Cue& cueA) const {
  const uint32 number = cueA.classId().number;
  if (number != egc_APhCue::staticClassId().number &&
      number != egc_AbsCue::staticClassId().number) {
    throw ert_Error(
        "float egc_APhBunchCue::sim( const evc_Cue& cueA ) const: cannot "
        "compute similarity to cueA '%s'",
        cueA.classId().name);
  }
  float best = 0;
  for (int32 i = 0; i < size(); ++i) best = std::max(best, cue(i).sim(cueA));
  return best;
}

float egc_APhBunchCue::disp(const evc_Cue& cueA, ets_Float2DVec& vecA) const {
  const auto* const jet = ebs_cast<egc_APhCue>(cueA);
  if (jet == nullptr) {
    throw ert_Error(
        "float egc_APhBunchCue::disp( const evc_Cue& cueA, ets_Float2DVec& "
        "vecA ) const: cannot compute disparity to cueA '%s'",
        cueA.classId().name);
  }
  // With a fraction of 1 no jet is ranked or left out, so each one is tried by its disparity.
  return fastDisp(*jet, 1, vecA);
}

float egc_APhBunchCue::rangeDisp(const egc_APhCue& cueA, int32 startA,
                                 int32 sizeA, ets_Float2DVec& vecA) const {
  return rangeFastDisp(cueA, 1, startA, sizeA, vecA);
}

float egc_APhBunchCue::fastDisp(const egc_APhCue& cueA, float fractionA,
                                ets_Float2DVec& vecA) const {
  // A jet that is left out here is not tried, even if its disparity would fit better, so the
  // result can be lower than that of disp(), but not higher.
  const ebs_IntArr tried =
      highestOf(*this, fractionA, [&](int32 i) { return cue(i).sim(cueA); });
  return bestOf(tried, vecA, [&](int32 i, ets_Float2DVec& outA) {
    return cue(i).disp(cueA, outA);
  });
}

float egc_APhBunchCue::rangeFastDisp(const egc_APhCue& cueA, float fractionA,
                                     int32 startA, int32 sizeA,
                                     ets_Float2DVec& vecA) const {
  const ebs_IntArr tried = highestOf(*this, fractionA, [&](int32 i) {
    return cue(i).rangeSim(cueA, startA, sizeA);
  });
  return bestOf(tried, vecA, [&](int32 i, ets_Float2DVec& outA) {
    return cue(i).rangeDisp(cueA, startA, sizeA, outA);
  });
}

esm_OutStream& egc_APhBunchCueArr::write(esm_OutStream& outA) const {
  ebs_IntArr sizes;
  for (const egc_APhBunchCue& bunch : bunchesE) sizes.append(bunch.size());
  evc_CueCollection::write(outA);
  ebs_writeVersion(outA, staticClassId(), 100, false);
  const ebs_FieldWriter field{outA};
  field("gabor param =    ", gaborParamE);
  field("bunch size arr = ", sizes);
  field("number of cues = ", size());
  for (const egc_APhBunchCue& bunch : bunchesE) outA << bunch.components();
  return outA;
}

esm_InStream& egc_APhBunchCueArr::read(esm_InStream& inA) {
  egc_GaborParam param;
  ebs_IntArr sizes;
  int32 count = 0;
  evc_CueCollection::read(inA);
  ebs_version(inA, staticClassId(), 100, false);
  ebs_readField(inA, "gabor param =", param);
  ebs_readField(inA, "bunch size arr =", sizes);
  ebs_readField(inA, "number of cues =", count);
  egc_checkSize(inA, sizes.size(), count);
  // In 64 bits, as the product may not fit an int32. With 40 wavelets, 26214 nodes still pass and
  // 26215 do not. Has to come before init() makes a bunch for each node.
  if (int64{count} * param.size() > kMaxWavelets) {
    inA.raiseParseError("%i nodes with %i wavelets are too many", count,
                        param.size());
  }
  // Filled apart and assigned at the end, so an error on the way leaves the bunches of this object
  // as they were.
  egc_APhBunchCueArr arr;
  arr.init(count, param);
  for (int32 i = 0; i < count; ++i) {
    ebs_AbsPhaseArr components;
    inA >> components;
    // Has to come before std::copy(), which does not look at the room in the bunch: 3 jets of 40
    // wavelets take 120 values.
    egc_checkJets(inA, components.size(), sizes[i], param);
    egc_APhBunchCue& bunch = arr.bunchesE[static_cast<size_t>(i)];
    bunch.init(sizes[i], param);
    std::copy(components.begin(), components.end(), bunch.jet(0));
  }
  *this = arr;
  return inA;
}

ebs_ObjectPtr egc_APhBunchCueArr::createTrafo(int32 precisionA) const {
  return egc_createTrafo(egc_APhCue::staticClassId(), gaborParamE, precisionA);
}

void egc_APhBunchCueArr::init(int32 nodesA, const egc_GaborParam& gaborParamA) {
  // An empty bunch that has its parameters already, copied to each node in place of the older
  // bunches.
  egc_APhBunchCue bunch;
  bunch.init(0, gaborParamA);
  bunchesE.assign(static_cast<size_t>(nodesA), bunch);
  gaborParamE = gaborParamA;
}

void egc_APhBunchCueArr::setBunch(int32 indexA, const egc_APhHomCueArr& jetsA) {
  // Raises before the bunch changes. The index is not checked, so it must be from 0 to size() - 1.
  egc_requireSize(gaborParamE.size(), jetsA.cueSize(),
                  "egc_APhBunchCueArr::setBunch()");
  bunchesE[static_cast<size_t>(indexA)].copy(jetsA);
}

FACE_NAMESPACE_END
