#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_CUEINFOBASE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_CUEINFOBASE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Int64Arr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectKeySet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/CueInfo.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Relator.h"

FACE_NAMESPACE_BEGIN

// A cue on its way into a cluster. Here, clusters and groups count from 0, and
// -1 is none.
class vcr_CueInfo : public ebs_TmplRecord<vcr_CueInfo> {
 public:
  FACE_CLASS_ID(vcr_CueInfo)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("id =                  ", selfA.id);
    visitA("density =             ", selfA.density);
    visitA("pool to cluster sim = ", selfA.poolToClusterSim);
    visitA("best sim =            ", selfA.bestSim);
    visitA("best idx =            ", selfA.bestIdx);
    visitA("repel id =            ", selfA.repelId);
    visitA("attract id =          ", selfA.attractId);
    visitA("source index =        ", selfA.sourceIndex);
    visitA("confidence =          ", selfA.confidence);
  }

  // Of one attract group, cues are more similar than any others. Otherwise
  // those of one repel group have nothing in common.
  float sim(const evc_Relator& relatorA, const vcr_CueInfo& otherA) const;
  bool repels(const vcr_CueInfo& otherA) const;

  // Whether its cluster is final.
  bool isPlaced() const { return poolToClusterSim < -0.5f; }
  void place() { poolToClusterSim = -1; }
  // Forgets what clustering has found out about its neighbours.
  void resetState();

  // A copy of the cue that needs nothing else. Empty if there is no cue.
  ebs_ObjectRef cueRef() const;

  uint32 infoHash() const;
  uint32 tmplHash() const;  // Of the cue.
  uint32 hash() const;

  const evc_Cue* cue = nullptr;  // Not owned, and not in files.
  int32 id = -1;                 // The cluster.
  float density = 0;             // How much is similar to it.
  float poolToClusterSim = 0;
  float bestSim = 0;  // To the most similar other one, at this index.
  int32 bestIdx = -1;
  int32 repelId = -1;
  int32 attractId = -1;
  int32 sourceIndex = -1;  // In the array that the base was made of.
  float confidence = 0;    // That it belongs to its cluster.
};

enum vcr_IdInclusionMode : int32 {
  vcr_ALL_CUES = 0,
  vcr_UNCLUSTERED_CUES = 1,
  vcr_CLUSTERED_CUES = 2,
};

// What a clusterer works on: the cues that take part, those of one repel group
// beside each other.
class vcr_CueInfoBase : public ebs_TmplArrObj<vcr_CueInfoBase, vcr_CueInfo> {
 public:
  FACE_CLASS_ID(vcr_CueInfoBase)
  using ebs_TmplArrObj::operator=;

  vcr_CueInfoBase() = default;
  explicit vcr_CueInfoBase(const evc_Relator& relatorA) : relator(&relatorA) {}

  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;

  void create(const evc_CueInfoArr& cueInfoArrA, vcr_IdInclusionMode modeA);
  void checkConsistency() const;

  // Of two records, by index.
  float sim(int32 index1A, int32 index2A) const;

  int32 maxId() const;     // -1 if there is no cluster.
  int32 clusters() const;  // How many there are.
  // Where clusters from 0 to maxIdA can begin without meeting the ids that the
  // cues had before.
  int64 freeIdOffset(int64 maxIdA) const;
  // Those ids. Clusters are indices of them, until new ones are made.
  void idMap(ebs_Int64Arr& mapA) const;
  void testIdMap(const ebs_Int64Arr& idMapA) const;

  bool hasRepelIds() const;
  // Where the repel group of a record lies. False if it has none.
  bool repelRange(int32 indexA, int32& firstA, int32& countA) const;
  // Whether a cluster holds a cue that the record has to keep away from.
  bool isRepelled(int32 clusterIdA, int32 indexA) const;

  // A copy of the relator that needs nothing else. Empty if there is none.
  ebs_ObjectRef relatorRef() const;
  uint32 hash() const;

  // The ids of all clusters that cues had before, and how many had them.
  ebs_ObjectISet srcIdFrq;
  const evc_Relator* relator = nullptr;  // Not owned, and not in files.
};

inline uint32 vcr_hashStep(uint32 hashA, uint32 valueA) {
  return valueA + hashA * 1664525 + 1013904223;
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_CUEINFOBASE_H_
