#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_PYRAMIDSATDETECTOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_PYRAMIDSATDETECTOR_H_

#include <vector>

#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/PoseFeature.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/SatDetector.h"

FACE_NAMESPACE_BEGIN

// Looks for heads in one pose at a time. Each vpf_PoseFeature of its detector
// is a channel; those that ask for it are followed, behind all others, by one
// for the other side.
class vpf_PyramidSatDetector : public ebs_TmplRecord<vpf_PyramidSatDetector> {
 public:
  FACE_CLASS_ID(vpf_PyramidSatDetector)
  static constexpr ebs_RecordTraits kRecord = vpf_SatDetector::kRecord;
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    vpf_SatDetector::forFields(selfA.detectorE, visitA);
  }

  vpf_PyramidSatDetector() = default;
  explicit vpf_PyramidSatDetector(const vpf_SatDetector& detectorA);

  // Takes a vpf_SatDetector, too.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  esm_InStream& read(esm_InStream& inA) override;

  // Its settings, and how to look with all features at once.
  const vpf_SatDetector& detector() const { return detectorE; }
  void setRange(float minDistA, float maxDistA) {
    detectorE.setRange(minDistA, maxDistA, staticClassId());
  }
  bool setRollRange(float startA, float extentA) {
    return detectorE.setRollRange(startA, extentA);
  }

  int32 channels() const { return static_cast<int32>(channelsE.size()); }
  // Of this channel only. These three raise if there is none.
  int32 process(int32 channelA, const eim_ByteImage& imageA,
                const ets_IntRect& regionA, vde_DetInfoArr& infoArrA) const;
  // Sizes of faces in pixels, by the landmarks of the channel. A largest one of
  // 0 is the detector's own.
  void setRange(int32 channelA, float minDistA, float maxDistA);
  // Adds the graphs of all poses to a list, by which detections name them.
  void listGraphs(int32 channelA, ebs_ObjectList& graphsA);

 private:
  void makeChannels();
  const vpf_PoseFeature& channel(int32 channelA) const;

  vpf_SatDetector detectorE;
  std::vector<vpf_PoseFeature> channelsE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_PYRAMIDSATDETECTOR_H_
