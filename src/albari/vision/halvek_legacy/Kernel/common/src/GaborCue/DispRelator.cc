/*
 * Compares Gabor jets at the displacement where they fit best. Two of the relators compare two
 * faces node by node through meanSim() and differ only in the weight of a node. The third lays a
 * bunch graph on an image: its sim() methods call disp() and drop the displacements, match()
 * computes a single node, and matchAssigned() puts a cache in front of match() for the assigned
 * graph and image. That cache is filled by const methods and is emptied when a graph, an image or
 * a setting changes.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/DispRelator.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/APhSpcCueImg.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/BunchCue.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/Graph.h"

FACE_NAMESPACE_BEGIN

namespace {

const egc_APhHomCueArr& toJets(const evc_Cue& cueA, const char* nameA) {
  const auto* const jets = ebs_cast<egc_APhHomCueArr>(cueA);
  if (jets != nullptr) return *jets;
  throw ert_Error(
      "float egc_DispCueArrThrRelator::sim( const evc_Cue& %s, const evc_Cue& "
      "cue2A ) const:\n%s '%s' is incompatible with relator.\nPossibly caused "
      "by invalid combination of modules.",
      nameA, nameA, cueA.classId().name);
}

// weightA( node ) is a factor.
template <typename Weight>
float meanSim(const evc_Cue& cue1A, const evc_Cue& cue2A, float thresholdA,
              const ebs_ClassId& classIdA, const Weight& weightA) {
  const egc_APhHomCueArr& jets1 = toJets(cue1A, "cue1A");
  const egc_APhHomCueArr& jets2 = toJets(cue2A, "cue2A");
  if (jets1.gaborParam() != jets2.gaborParam()) {
    throw ert_Error(
        "float %s::sim( const evc_Cue& cue1A, const evc_Cue& cue2A ) "
        "const:cue1A and cue2A have different gabor parameters",
        classIdA.name);
  }
  // The loop runs up to the size of jets1 and reads jets2 by the same index.
  jets2.requireSize(jets1.size());
  // Without this, the division below would be 0 / 0.
  if (jets1.size() == 0) return 0;
  float sum = 0;
  ets_Float2DVec vec;
  for (int32 i = 0; i < jets1.size(); ++i) {
    // The weight comes in before the threshold: a similarity of 1 with weight 0.1 is dropped at a
    // threshold of 0.2.
    const float sim = weightA(i) * egc_phaseDisp(jets1.jet(i), jets2.jet(i),
                                                 jets1.gaborParam(), vec);
    if (sim >= thresholdA) sum += sim;
  }
  // Dropped nodes still count in the divisor. Similarities of 1 and 0.5 with a threshold of 0.9
  // give (1 + 0) / 2 = 0.5.
  return sum / static_cast<float>(jets1.size());
}

bool isJets(const ebs_ClassId& classIdA) {
  return classIdA.isDerivedFrom(egc_APhHomCueArr::staticClassId());
}

}  // namespace

bool egc_DispCueArrThrRelator::isCue1Class(const ebs_ClassId& classIdA) const {
  return isJets(classIdA);
}

bool egc_DispCueArrThrRelator::isCue2Class(const ebs_ClassId& classIdA) const {
  return isJets(classIdA);
}

float egc_DispCueArrThrRelator::sim(const evc_Cue& cue1A,
                                    const evc_Cue& cue2A) const {
  return meanSim(cue1A, cue2A, threshold, staticClassId(),
                 [](int32) { return 1.0f; });
}

bool egc_DispCueArrThrWgtRelator::isCue1Class(
    const ebs_ClassId& classIdA) const {
  return isJets(classIdA);
}

bool egc_DispCueArrThrWgtRelator::isCue2Class(
    const ebs_ClassId& classIdA) const {
  return isJets(classIdA);
}

float egc_DispCueArrThrWgtRelator::sim(const evc_Cue& cue1A,
                                       const evc_Cue& cue2A) const {
  return meanSim(cue1A, cue2A, threshold, staticClassId(), [&](int32 i) {
    return i < nodeWeightArr.size() ? nodeWeightArr[i] : 1;
  });
}

bool egc_DispGraphImageRelator::isCue1Class(const ebs_ClassId& classIdA) const {
  return classIdA.isDerivedFrom(egc_APhBunchGraph::staticClassId());
}

void egc_DispGraphImageRelator::assign(const evc_CueGraphPtr& graphPtrA) {
  // A null pointer passes and is handed on to the base class.
  if (graphPtrA && ebs_cast<egc_APhBunchGraph>(*graphPtrA) == nullptr) {
    throw ert_Error(
        "void egc_DispGraphImageRelator::assign( const evc_CueGraphPtr& "
        "cueGraphPtrA ) const: cannot assign graph '%s' to '%s' for",
        graphPtrA->classId().name, staticClassId().name);
  }
  evc_GraphImageRelator::assign(graphPtrA);
  // Matches are found by node and position alone, so those of the former graph would be taken for
  // results of the new one.
  cacheE.nodes.clear();
}

void egc_DispGraphImageRelator::assign(const evc_CueImagePtr& imagePtrA) {
  evc_GraphImageRelator::assign(imagePtrA);
  cacheE.nodes.clear();
}

float egc_DispGraphImageRelator::sim(const evc_CueGraph& graphA,
                                     const ege_Cluster2D& clusterA,
                                     const evc_CueImage& imageA) const {
  ets_Float2DVecArr vecArr;
  ebs_FloatArr simArr;
  return disp(graphA, clusterA, imageA, vecArr, simArr);
}

float egc_DispGraphImageRelator::sim(int32 nodeA,
                                     const ets_Float2DVec& positionA) const {
  ets_Float2DVec vec;
  return disp(nodeA, positionA, vec);
}

float egc_DispGraphImageRelator::match(const evc_CueGraph& graphA, int32 nodeA,
                                       const evc_CueImage& imageA,
                                       const ets_Float2DVec& positionA,
                                       ets_Float2DVec& vecA) const {
  const auto& bunches = graphA.cueCollectionRef.object<egc_APhBunchCueArr>();
  // Makes sure that there is a bunch for nodeA before it is used.
  bunches.requireSize(nodeA + 1);
  const egc_APhBunchCue& bunch = bunches.cue(nodeA);
  // Fetched only when called, so that the whole jet is not computed where a range of it is enough.
  const auto jet = [&]() -> const egc_APhCue& {
    return ebs_convert<egc_APhCue>(imageA.cue(positionA),
                                   "egc_DispGraphImageRelator");
  };
  if (ignoreHighLevels <= 0 && ignoreLowLevels <= 0) {
    return bunch.fastDisp(jet(), fastDispFraction, vecA);
  }
  const egc_GaborParam& param = bunches.gaborParam();
  const int32 begin = param.highLevelBeginIndex(ignoreHighLevels);
  // If the ignored levels overlap, the end can lie before the beginning. The count then stays at 0
  // instead of going negative.
  const int32 count =
      std::max(param.lowLevelEndIndex(ignoreLowLevels) - begin, 0);
  // Only this kind of image can compute a part of a jet. Others give the whole one, and the range
  // is still passed on to the comparison.
  const auto* const spcImage = ebs_cast<egc_APhSpcCueImg>(imageA);
  return bunch.rangeFastDisp(
      spcImage != nullptr ? spcImage->cueRange(positionA, begin, count) : jet(),
      fastDispFraction, begin, count, vecA);
}

float egc_DispGraphImageRelator::matchAssigned(int32 nodeA,
                                               const ets_Float2DVec& positionA,
                                               ets_Float2DVec& vecA) const {
  // Has to come before the cast below, which would turn -1 into a huge index.
  if (nodeA < 0)
    throw ert_RangeError("egc_DispGraphImageRelator: node %i", nodeA);
  // Turns the cache off, and also keeps room - 1 below from wrapping round at 0.
  if (cachedPositions <= 0) {
    return match(graph(), nodeA, image(), positionA, vecA);
  }
  const auto settings =
      std::make_tuple(fastDispFraction, ignoreHighLevels, ignoreLowLevels);
  // The settings are public fields that can change without any call, so they are compared each
  // time. The number of cached positions is left out because it does not affect a result.
  if (cacheE.settings != settings) cacheE.nodes.clear();
  cacheE.settings = settings;
  const auto node = static_cast<size_t>(nodeA);
  if (node < cacheE.nodes.size()) {
    for (const Match& known : cacheE.nodes[node]) {
      // Positions have to be exactly equal; a close one is computed anew.
      if (known.position != positionA) continue;
      vecA = known.vec;
      return known.sim;
    }
  }
  // Computed before the cache is touched, so an error leaves no entry behind.
  const float sim = match(graph(), nodeA, image(), positionA, vecA);
  if (node >= cacheE.nodes.size()) cacheE.nodes.resize(node + 1);
  std::vector<Match>& matches = cacheE.nodes[node];
  // Once it is full, the last one changes.
  const auto room = static_cast<size_t>(cachedPositions);
  // With room for 2, A and B are kept; C then cuts the list to A and is added, which leaves A and
  // C. This also shortens a list after cachedPositions was lowered.
  if (matches.size() >= room) matches.resize(room - 1);
  matches.push_back({positionA, vecA, sim});
  return sim;
}

FACE_NAMESPACE_END
