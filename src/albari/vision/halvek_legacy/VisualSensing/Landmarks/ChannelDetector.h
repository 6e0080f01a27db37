#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_CHANNELDETECTOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_CHANNELDETECTOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectList.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/StringList.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/WindowDetector.h"

FACE_NAMESPACE_BEGIN

// Looks for faces with features that a table lists by name. Instructions tell
// which variants of them to use, where "reference;" is the feature itself and
// all else are commands for vlf_configure(), each of which goes on with what
// the one before made. Text may have both as people write them:
//
//   feature table:
//     "frontal" = ( vlf_Feature to ...  change: "roll 90;" , vlf_Feature to ...
//     )
//   end_of_table
//   channel table:
//     "frontal" : ( "reference;", "mirror hor;" )
//   end_of_table
//
// The last feature of a name sees faces. The others look first, each variant
// for its own.
class vlf_ChannelDetector
    : public ebs_TmplRecord<vlf_ChannelDetector, vlf_WindowDetector> {
 public:
  FACE_CLASS_ID(vlf_ChannelDetector)
  static constexpr ebs_RecordTraits kRecord{103};

  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;

  // By the reference distance, in pixels.
  void setRange(float minDistA, float maxDistA) override;
  bool setRollRange(float startA, float extentA) override;
  // As for the vlf_AdvancedDetector.
  bool setSensitivity(float sensitivityA) override;

  // These hold until callers set their own.
  float minDefaultScale = 1;
  float maxDefaultScale = -1;  // Negative for as large as the image allows.
  int32 defaultHitLimit = 1;
  int32 defaultClippedStages = 0;
  // Of an ebs_ObjectList each: an ebs_StringObj, the name, and features.
  ebs_ObjectList featureList;
  // Of an ebs_StringListObj each: a name, and what to do with its features.
  ebs_ObjectList channelInstructions;

 private:
  template <typename Self, typename Visitor>
  static void visitFields(Self& selfA, bool isTextA, const Visitor& visitA);

  vlf_ScanPlan plan() const override;
  const ebs_ObjectCollection& featuresOf(const ebs_String& nameA) const;
  void addVariants(const ebs_ObjectCollection& featuresA,
                   const ebs_StringList& wordsA, vlf_ScanPlan& planA) const;

  float minScaleE = -1;  // Negative for the default, as below.
  float maxScaleE = -1;
  int32 hitLimitE = -1;
  int32 clippedStagesE = -1;
  float rollStartE = 0;
  float rollExtentE = 0;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_CHANNELDETECTOR_H_
