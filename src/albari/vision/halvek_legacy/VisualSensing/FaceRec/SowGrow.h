#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_SOWGROW_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_SOWGROW_H_

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Relator.h"

FACE_NAMESPACE_BEGIN

// Groups cues by person. Seeds are sown where most cues are similar to each
// other, and grow over the strongest link next to them:
//
//   vfr_SowGrowThresholds thresholds;
//   ebs_IntArr ids = vfr_sowGrowCreate(thresholds, {cues, relator}, -1);
//
// Clusters count from 0 without gaps, -1 is none. All similarities are
// measured once, so the time grows with the square of the number of cues.

struct vfr_SowGrowThresholds {
  float sim = 0.7f;      // Similar cues are above it.
  float maxSim = 0.98f;  // Above it are cues of one picture, taken twice.
  float fuse = 1;  // Of the links that join clusters, per cue of the smaller.
};

struct vfr_SowGrowCues {
  std::vector<const evc_Cue*> cues;
  const evc_Relator& relator;
  // Whether only copies of a picture may share a cluster with another cue of
  // the same image. The relator knows the images.
  bool keepImageApart = false;
};

// No cluster gets more cues than the maximum. Below 1, there is none.
ebs_IntArr vfr_sowGrowCreate(const vfr_SowGrowThresholds& thresholdsA,
                             const vfr_SowGrowCues& cuesA,
                             int32 maxClusterSizeA);
// Only adds cues to clusters that there are.
void vfr_sowGrowAssign(const vfr_SowGrowThresholds& thresholdsA,
                       const vfr_SowGrowCues& cuesA, ebs_IntArr& idArrA);

// Its steps.

struct vfr_SowGrowLink {
  int32 index;
  float sim;
};

struct vfr_SowGrowNode {
  std::vector<vfr_SowGrowLink> links;  // To similar cues, by index.
  std::vector<int32> rivals;           // May not share a cluster with it.
};
using vfr_SowGrowGraph = std::vector<vfr_SowGrowNode>;

// What a link counts: more for similar cues, but little for copies, unless
// these are all that there is above the threshold.
float vfr_sowGrowWeight(float simA, float thrA, float maxSimThrA);

// Cues that have clusters already are not linked with each other.
vfr_SowGrowGraph vfr_sowGrowNeighbours(const vfr_SowGrowThresholds& thresholdsA,
                                       const vfr_SowGrowCues& cuesA,
                                       const ebs_IntArr& idArrA);
// Only seeds get clusters.
void vfr_sowGrowSow(const vfr_SowGrowThresholds& thresholdsA,
                    const vfr_SowGrowGraph& graphA, ebs_IntArr& idArrA);
void vfr_sowGrowGrow(const vfr_SowGrowGraph& graphA, ebs_IntArr& idArrA);
// Leaves gaps between the clusters, and takes no notice of rivals.
void vfr_sowGrowFuse(const vfr_SowGrowGraph& graphA, float fuseThrA,
                     ebs_IntArr& idArrA);
// Closes gaps, and moves lone cues to where they fit best.
void vfr_sowGrowDissolve(const vfr_SowGrowGraph& graphA, ebs_IntArr& idArrA);
void vfr_sowGrowSplit(int32 maxClusterSizeA, ebs_IntArr& idArrA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_SOWGROW_H_
