#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_PLUGINRELATOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_PLUGINRELATOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Relator.h"

FACE_NAMESPACE_BEGIN

// Has the engine outside of this library compare its templates, which a
// vcv_ConverterPluginModule made. This relator only looks whether both are of
// the same kind. Copies have the same engine; files do not hold it.
class vcv_RelatorPluginRelator
    : public ebs_TmplRecord<vcv_RelatorPluginRelator, evc_Relator> {
 public:
  FACE_CLASS_ID(vcv_RelatorPluginRelator)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("clusterer ref =       ", selfA.clustererRef);
    visitA("cluster relator ref = ", selfA.clusterRelatorRef);
    visitA("sim map ref =         ", selfA.simMap);
    visitA("compact header =      ", selfA.compactHeader);
    visitA("id mask =             ", selfA.idMask);
  }

  bool isCue1Class(const ebs_ClassId& classIdA) const override;
  bool isCue2Class(const ebs_ClassId& classIdA) const override;
  int32 relatorFlag() const override;
  const evc_Clusterer* clusterer() const override;
  const evc_ClusterRelator* clusterRelator() const override;
  bool isDisconnected() const override { return parent == nullptr; }
  // Takes the engine of another relator of this class.
  void setParent(const ebs_Object* objectPtrA) override;

  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const override;
  float sim(const uint32* arr1A, int32 arr1SizeA, const uint32* arr2A,
            int32 arr2SizeA) const override;

  ebs_ObjectRef clustererRef;
  ebs_ObjectRef clusterRelatorRef;
  ebs_ObjectRef simMap;  // An ets_ScalarOperator, or none.
  bool compactHeader = false;
  uint32 idMask = 0xFFFFFFFF;  // The bits that ids must have in common.

  // The engine, and what it does. Sizes count bytes.
  void* parent = nullptr;
  float (*compare)(void* parentA, uint32 templateIdA, const void* body1A,
                   int32 size1A, const void* body2A, int32 size2A) = nullptr;
  // What relatorFlag() tells. May be null.
  int32 (*flag)(void* parentA) = nullptr;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_PLUGINRELATOR_H_
