#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/GraphImageRelator.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Integrator.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kMaxSteps = 256;
constexpr int64 kMaxCachedSims = 1 << 24;

float meanOfSome(const ebs_FloatArr& simArrA) {
  if (simArrA.size() > 0) return simArrA.mean();
  throw ert_Error("float ebs_FloatArr::mean() const: array is empty");
}

[[noreturn]] void raiseNotAssigned(const char* whatA) {
  throw ert_Error("evc_GraphImageRelator: no %s was assigned", whatA);
}

}  // namespace

bool evc_GraphImageRelator::isCue1Class(const ebs_ClassId& classIdA) const {
  return classIdA.isDerivedFrom(evc_CueGraph::staticClassId());
}

bool evc_GraphImageRelator::isCue2Class(const ebs_ClassId& classIdA) const {
  return classIdA.isDerivedFrom(evc_CueImage::staticClassId());
}

void evc_GraphImageRelator::assign(const evc_CueGraphPtr& graphPtrA) {
  assignedE.graph = graphPtrA;
}

void evc_GraphImageRelator::assign(const evc_CueImagePtr& imagePtrA) {
  assignedE.image = imagePtrA;
}

const evc_CueGraph& evc_GraphImageRelator::graph() const {
  if (!assignedE.graph) raiseNotAssigned("graph");
  return *assignedE.graph;
}

const evc_CueImage& evc_GraphImageRelator::image() const {
  if (!assignedE.image) raiseNotAssigned("image");
  return *assignedE.image;
}

float evc_GraphImageRelator::sim(const evc_Cue& cueGraphA,
                                 const evc_Cue& cueImageA) const {
  constexpr const char* kSignature =
      "float evc_GraphImageRelator::sim( const evc_Cue& cue1A, const evc_Cue& "
      "cue2A ) const";
  const auto& graph = ebs_convert<evc_CueGraph>(cueGraphA, kSignature);
  return sim(graph, graph.positions(),
             ebs_convert<evc_CueImage>(cueImageA, kSignature));
}

float evc_GraphImageRelator::sim(const evc_CueGraph& graphA,
                                 const ege_Cluster2D& clusterA,
                                 const evc_CueImage& imageA) const {
  ebs_FloatArr simArr;
  imageA.simArr(graphA.cues(), clusterA, simArr);
  if (!graphA.integratorRef.ptr) return meanOfSome(simArr);
  return graphA.integratorRef.object<evc_Integrator>().integrate(simArr);
}

float evc_GraphImageRelator::sim(int32 nodeA,
                                 const ets_Float2DVec& positionA) const {
  graph().cues().requireSize(nodeA + 1);
  return graph().cues().cue(nodeA).sim(image().cue(positionA));
}

float evc_GraphImageRelator::disp(const evc_CueGraph& graphA,
                                  const ege_Cluster2D& clusterA,
                                  const evc_CueImage& imageA,
                                  ets_Float2DVecArr& vecArrA,
                                  ebs_FloatArr& simArrA) const {
  const bool isAssigned = &graphA == assignedE.graph.objectPtr &&
                          &imageA == assignedE.image.objectPtr;
  graphA.cues().requireSize(clusterA.size());
  vecArrA.size(clusterA.size(), false);
  simArrA.size(clusterA.size(), false);
  for (int32 i = 0; i < clusterA.size(); ++i) {
    simArrA[i] = isAssigned ? matchAssigned(i, clusterA[i], vecArrA[i])
                            : match(graphA, i, imageA, clusterA[i], vecArrA[i]);
  }
  return simArrA.size() > 0 ? simArrA.mean() : 0;
}

float evc_GraphImageRelator::match(const evc_CueGraph& graphA, int32 nodeA,
                                   const evc_CueImage& imageA,
                                   const ets_Float2DVec& positionA,
                                   ets_Float2DVec& vecA) const {
  graphA.cues().requireSize(nodeA + 1);
  return graphA.cues().cue(nodeA).disp(imageA.cue(positionA), vecA);
}

void evc_ScanDispGraphImageRelator::assign(const evc_CueGraphPtr& graphPtrA) {
  evc_GraphImageRelator::assign(graphPtrA);
  clearCache();
}

void evc_ScanDispGraphImageRelator::assign(const evc_CueImagePtr& imagePtrA) {
  evc_GraphImageRelator::assign(imagePtrA);
  clearCache();
}

void evc_ScanDispGraphImageRelator::clearCache() {
  cacheE.nodes.clear();
  cacheE.scanWidth = scanWidth;
  if (!useCache || !hasBoth() || scanStep != 1 || image().cueImageFlag() != 0) {
    return;
  }
  const int64 nodes = graph().cues().size();
  if (nodes * steps() * steps() <= kMaxCachedSims) {
    cacheE.nodes.resize(static_cast<size_t>(nodes));
  }
}

int32 evc_ScanDispGraphImageRelator::steps() const {
  if (!(scanWidth > 0)) return 0;
  const float steps = std::ceil(scanWidth / scanStep);
  if (scanStep > 0 && steps <= kMaxSteps) return static_cast<int32>(steps);
  throw ert_Error(
      "evc_ScanDispGraphImageRelator: cannot scan a width of %g in steps of %g",
      scanWidth, scanStep);
}

template <typename Sim>
float evc_ScanDispGraphImageRelator::scan(const ets_Float2DVec& positionA,
                                          float simThereA, ets_Float2DVec& vecA,
                                          const Sim& simA) const {
  const int32 side = steps();
  const ets_Float2DVec corner =
      positionA - ets_Float2DVec(scanWidth / 2, scanWidth / 2);
  float best = simThereA;
  vecA = {};
  for (int32 row = 0; row < side; ++row) {
    for (int32 column = 0; column < side; ++column) {
      const ets_Float2DVec position =
          corner + ets_Float2DVec(scanStep * static_cast<float>(column),
                                  scanStep * static_cast<float>(row));
      const float sim = simA(column, row, position);
      if (!(sim > best)) continue;
      best = sim;
      vecA = position - positionA;
    }
  }
  return best;
}

float evc_ScanDispGraphImageRelator::match(const evc_CueGraph& graphA,
                                           int32 nodeA,
                                           const evc_CueImage& imageA,
                                           const ets_Float2DVec& positionA,
                                           ets_Float2DVec& vecA) const {
  graphA.cues().requireSize(nodeA + 1);
  const evc_Cue& cue = graphA.cues().cue(nodeA);
  return scan(positionA, cue.sim(imageA.cue(positionA)), vecA,
              [&](int32, int32, const ets_Float2DVec& triedA) {
                return cue.sim(imageA.cue(triedA));
              });
}

float evc_ScanDispGraphImageRelator::disp(const evc_CueGraph& graphA,
                                          const ege_Cluster2D& clusterA,
                                          const evc_CueImage& imageA,
                                          ets_Float2DVecArr& vecArrA,
                                          ebs_FloatArr& simArrA) const {
  evc_GraphImageRelator::disp(graphA, clusterA, imageA, vecArrA, simArrA);
  return meanOfSome(simArrA);
}

float evc_ScanDispGraphImageRelator::disp(const ege_Cluster2D& clusterA,
                                          ets_Float2DVecArr& vecArrA,
                                          ebs_FloatArr& simArrA) const {
  graph().cues().requireSize(clusterA.size());
  vecArrA.size(clusterA.size(), false);
  simArrA.size(clusterA.size(), false);
  for (int32 i = 0; i < clusterA.size(); ++i) {
    simArrA[i] = matchCached(i, clusterA[i], vecArrA[i]);
  }
  return meanOfSome(simArrA);
}

float evc_ScanDispGraphImageRelator::matchCached(
    int32 nodeA, const ets_Float2DVec& positionA, ets_Float2DVec& vecA) const {
  if (static_cast<size_t>(nodeA) >= cacheE.nodes.size() ||
      cacheE.scanWidth != scanWidth || scanStep != 1) {
    return match(graph(), nodeA, image(), positionA, vecA);
  }
  Scan& last = cacheE.nodes[static_cast<size_t>(nodeA)];
  const ets_Float2DVec way = positionA - last.position;
  ets_Int2DVec moved;
  moved.import(way, ebs_ROUND);
  // Odd widths lead nodes by half a pixel, to the middle between known places.
  const ets_Float2DVec rest = way - ets_Float2DVec(moved);
  const bool hasOld = last.sims.size() > 0 && std::abs(rest.x) < 0.5f &&
                      std::abs(rest.y) < 0.5f;
  if (!hasOld || moved != ets_Int2DVec()) {
    const int32 side = steps();
    const evc_Cue& cue = graph().cues().cue(nodeA);
    Scan next;
    next.position = hasOld ? last.position + ets_Float2DVec(moved) : positionA;
    next.sims.size(side * side, false);
    next.best =
        scan(positionA, cue.sim(image().cue(positionA)), next.vec,
             [&](int32 columnA, int32 rowA, const ets_Float2DVec& triedA) {
               const int64 x = int64{columnA} + moved.x;
               const int64 y = int64{rowA} + moved.y;
               const bool isKnown =
                   hasOld && x >= 0 && x < side && y >= 0 && y < side;
               return next.sims[rowA * side + columnA] =
                          isKnown ? last.sims[static_cast<int32>(y * side + x)]
                                  : cue.sim(image().cue(triedA));
             });
    last = next;
  }
  vecA = last.vec;
  return last.best;
}

FACE_NAMESPACE_END
