/*
 * Declares the detector that runs one feature for each node over the windows near it, without
 * halving the image; the node lists, the scanner and the frame of the search come from
 * vbf_NodeDetector.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_LOCALSCANDETECTOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_LOCALSCANDETECTOR_H_

#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/NodeDetector.h"

FACE_NAMESPACE_BEGIN

// Has an ebs_ObjectArr of one vbf_Feature for each node, and a vbf_BitParam.
class vbf_LocalScanDetector
    : public ebs_TmplRecord<vbf_LocalScanDetector, vbf_NodeDetector> {
 public:
  FACE_CLASS_ID(vbf_LocalScanDetector)

  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;

  float process(const eim_ByteImage& imageA, const egp_SpatialGraph& inGraphA,
                egp_SpatialGraph& outGraphA) const override;

 private:
  // Self is const when writing and not when reading, so one list of fields serves both.
  template <typename Self, typename Visitor>
  static void forFirstFields(Self& selfA, const Visitor& visitA);
  template <typename Self, typename Visitor>
  static void forLastFields(Self& selfA, const Visitor& visitA);
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_LOCALSCANDETECTOR_H_
