#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_TEST_PARTS_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_TEST_PARTS_H_

#include <algorithm>
#include <string>
#include <vector>

#include "albari/vision/halvek_legacy/VisualSensing/Tracking/Flow.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/Revisor.h"

FACE_NAMESPACE_BEGIN

// Two eyes, as far apart as the face is large, and the mouth.
inline egp_SpatialGraph faceAt(float xA, float yA, float sizeA = 20) {
  egp_SpatialGraph face;
  face.addNode(0, {xA - sizeA / 2, yA, 0});
  face.addNode(1, {xA + sizeA / 2, yA, 0});
  face.addNode(2, {xA, yA + sizeA, 0});
  return face;
}

// What the parts of a tracker say in a test, and what they are told.
struct Script {
  // What the parts did since the last call: "detect", "revise", "start" for a
  // flow that begins anew, and "flow" for one that follows.
  std::string takeEvents() {
    std::string taken;
    std::swap(taken, events);
    return taken;
  }
  void add(const char* eventA) {
    events += (events.empty() ? "" : " ") + std::string(eventA);
  }

  // Moves a graph to the closest face that is there. False if there is none.
  bool findFace(egp_SpatialGraph& graphA) const {
    double reach = 8;
    const ets_Float2DVec center(graphA.center());
    bool isFound = false;
    for (const vde_DetInfo& face : faces) {
      const egp_SpatialGraph found =
          faceAt(face.uls.x, face.uls.y, 20 * face.uls.z);
      const double distance = (ets_Float2DVec(found.center()) - center).norm();
      if (distance > reach) continue;
      reach = distance;
      graphA = found;
      isFound = true;
    }
    return isFound;
  }

  vde_DetInfoArr faces;  // What the detector finds, each at its corner.
  // How sure it is of them, by their gdx. Else their activities tell.
  std::vector<float> confidences;
  bool detectorRaises = false;
  bool placesLandmarks = true;  // Whether the detector does.
  float depth = 0;              // Of one eye behind the other.
  int32 firstId = 0;            // Of the nodes that the detector places.
  // Whether flows and revisors see the faces, too, and nothing else. When the
  // face has gone, flows say 0, and revisors what they always do.
  bool hasVision = false;
  bool flowRaises = false;      // When it begins.
  float flowConfidence = 0.5f;  // While there is a face.
  float revisorConfidence = 0.8f;
  ets_Float3DVec flowStep;      // How far a flow moves the face,
  ets_Float3DVec revisionStep;  // and a revisor.

  std::string events;
  const eim_Image* image = nullptr;     // In which the detector looked last,
  ets_IntRect region;                   // and where.
  std::vector<ets_IntRect> exclusions;  // Where it need not look.
  float minScale = 0;                   // What it was told last.
  float maxScale = 0;
  std::vector<float> minScales;  // Each time that it looked.
  float sensitivity = 0;
  bool ensembleMode = false;
  int32 proposals = 0;   // In how many places it was told to look.
  bool hasChin = false;  // Whether every other graph has one more node.
};

// Parts that follow a script. All copies follow the same.
template <typename Part, typename Base>
class ScriptedPart : public Base {
 public:
  explicit ScriptedPart(Script& scriptA) : script(scriptA) {}

  ebs_ObjectPtr clone() const override {
    ebs_ObjectPtr copy;
    copy.adopt(new Part(static_cast<const Part&>(*this)));
    return copy;
  }

 protected:
  void move(egp_SpatialGraph& graphA, const ets_Float3DVec& stepA) const {
    graphA.translate(stepA);
  }

  Script& script;
};

class ScriptedDetector : public ScriptedPart<ScriptedDetector, vde_Detector> {
 public:
  using ScriptedPart::ScriptedPart;

  int32 width() const override { return 10; }
  int32 height() const override { return 10; }
  int32 process(const eim_Image& imageA, const ets_IntRect& regionA,
                vde_DetInfoArr& infoArrA) const override {
    script.add("detect");
    script.image = &imageA;
    script.region = regionA;
    script.exclusions = regions;
    script.proposals = proposals;
    script.minScales.push_back(script.minScale);
    if (script.detectorRaises) throw ert_Error("no detection");
    infoArrA = vde_DetInfoArr();
    for (const vde_DetInfo& face : script.faces) {
      const ets_Int2DVec place(ets_Float2DVec(face.uls.x, face.uls.y));
      const bool isHidden =
          std::any_of(regions.begin(), regions.end(),
                      [&](const ets_IntRect& r) { return r.contains(place); });
      if (!isHidden) infoArrA.append(face);
    }
    return infoArrA.size();
  }
  using vde_Detector::process;
  bool createGraph(const vde_DetInfo& infoA,
                   egp_SpatialGraph& graphA) const override {
    graphA = faceAt(infoA.uls.x, infoA.uls.y, 20 * infoA.uls.z);
    graphA.position(1).z = script.depth;
    for (int32 i = 0; i < 3; ++i) graphA.node(i).id = script.firstId + i;
    if (script.hasChin && ++graphs % 2 == 0) {
      graphA.addNode(3, {infoA.uls.x, infoA.uls.y + 30 * infoA.uls.z, 0});
    }
    return script.placesLandmarks;
  }
  bool createGraph(const vde_DetInfo& infoA, const eim_Image& imageA,
                   egp_SpatialGraph& graphA,
                   float* confidenceA) const override {
    vde_Detector::createGraph(infoA, imageA, graphA, confidenceA);
    if (!script.confidences.empty()) {
      *confidenceA = script.confidences[infoA.gdx];
    }
    return script.placesLandmarks;
  }

  bool setScaleRange(float minDistA, float maxDistA) override {
    script.minScale = minDistA;
    script.maxScale = maxDistA;
    return true;
  }
  bool setSensitivity(float sensitivityA) override {
    script.sensitivity = sensitivityA;
    return true;
  }
  bool setEnsembleMode(bool onA) override {
    script.ensembleMode = onA;
    return true;
  }
  bool setProposals(const ert_TmplArr<ets_IntRect>& rectsA, const ebs_IntArr&,
                    int32, int32) override {
    proposals = rectsA.size();
    return true;
  }
  bool addRegion(const ets_IntRect& regionA) override {
    regions.push_back(regionA);
    return true;
  }
  bool clearRegions() override {
    regions.clear();
    return true;
  }

 private:
  std::vector<ets_IntRect> regions;
  int32 proposals = 0;
  mutable int32 graphs = 0;
};

class ScriptedFlow : public ScriptedPart<ScriptedFlow, vtr_Flow> {
 public:
  using ScriptedPart::ScriptedPart;

  void init(const eim_Image&, const egp_SpatialGraph& graphA) override {
    script.add("start");
    if (script.flowRaises) throw ert_Error("no flow");
    graph = graphA;
  }
  float process(const eim_Image&, egp_SpatialGraph& graphA) override {
    script.add("flow");
    if (graph.nodeCount() == 0) throw ert_Error("the flow has not begun");
    move(graph, script.flowStep);
    const bool isThere = !script.hasVision || script.findFace(graph);
    graphA = graph;
    return isThere ? script.flowConfidence : 0;
  }

 private:
  egp_SpatialGraph graph;
};

class ScriptedRevisor : public ScriptedPart<ScriptedRevisor, vtr_Revisor> {
 public:
  using ScriptedPart::ScriptedPart;

  float process(const eim_Image&, const egp_SpatialGraph& inGraphA,
                egp_SpatialGraph& outGraphA) const override {
    script.add("revise");
    if (script.hasVision) {
      outGraphA = inGraphA;
      return script.findFace(outGraphA) ? 0.8f : script.revisorConfidence;
    }
    if (script.revisorConfidence > 0) {
      outGraphA = inGraphA;
      move(outGraphA, script.revisionStep);
    }
    return script.revisorConfidence;
  }
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_TEST_PARTS_H_
