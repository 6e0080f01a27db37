#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_MODELMANAGER_WGTMODELMANAGER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_MODELMANAGER_WGTMODELMANAGER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectKeySet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVec.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/ModelManager.h"
#include "albari/vision/halvek_legacy/VisualSensing/ModelManager/ModelSimMap.h"

FACE_NAMESPACE_BEGIN

class ets_ScalarMap;
class vmm_WgtModel;

// Manages models whose cues have weights. A cue is as similar to a model as to
// the cues there in the power mean, which follows the most similar ones. The
// more a cue tells about the person, the more it weighs; full models give up
// the lightest.
//
// Every model has to be a vmm_WgtModel.
class vmm_WgtModelManager
    : public ebs_TmplRecord<vmm_WgtModelManager, vcv_ModelManager> {
 public:
  FACE_CLASS_ID(vmm_WgtModelManager)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("relator =             ", selfA.relator);
    visitA("norm exp =            ", selfA.normExp);
    visitA("max size =            ", selfA.maxSize);
    visitA("reject target sim =   ", selfA.rejectTargetSim);
    visitA("score pow arr =       ", selfA.scorePowArr);
    visitA("sim pow moments =     ", selfA.simPowMoments);
    visitA("wgt base =            ", selfA.wgtBase);
    visitA("info target map set = ", selfA.infoTargetMapSet);
    visitA("model sim map =       ", selfA.modelSimMap);
    visitA("default score =       ", selfA.defaultScore);
    visitA("score accept filter = ", selfA.scoreAcceptFilter);
  }

  esm_InStream& read(esm_InStream& inA) override;
  // Keeps the map for the size of models.
  void free() override;

  const ebs_ClassId& modelClassId() const override;
  void setRelator(const evc_Relator& relatorA) override {
    relator.set(relatorA);
  }
  void setMaxModelSize(int32 sizeA) override { maxSize = sizeA; }
  int32 getMaxModelSize() const override { return maxSize; }

  float compare(const evc_Cue& cueA, const vcv_Model& modelA) const override;
  float compare(const vcv_Model& model1A,
                const vcv_Model& model2A) const override;
  bool accept(const ebs_String& keyA, const evc_Cue& cueA,
              vcv_Model& modelA) const override;
  using vcv_ModelManager::accept;
  // Changes the weights, so that the cue looks no more like the model than it
  // should.
  bool reject(const evc_Cue& cueA, vcv_Model& modelA) const override;
  using vcv_ModelManager::reject;
  // Without the lightest cues.
  bool shrink(int32 sizeA, vcv_Model& modelA) const override;

  // The weighted mean of the similarities to the power of normExp.
  virtual float rawSim(const evc_Cue& cueA, const vcv_Model& modelA) const;
  // What says how useful a cue is for a model: powers of its score, and means
  // of its similarities.
  ets_FloatVec infoVec(const evc_Cue& cueA, const vcv_Model& modelA) const;
  // With which the cue would join.
  double weight(const evc_Cue& cueA, const vcv_Model& modelA) const;

  ebs_ObjectRef relator;  // An evc_Relator.
  float normExp = 32;     // Above 0.
  int32 maxSize = 100;
  // An ebs_FloatObj, or an ets_ScalarOperator of the similarity so far.
  ebs_ObjectRef rejectTargetSim;
  ebs_FloatArr scorePowArr;    // Exponents.
  ebs_FloatArr simPowMoments;  // The same. 0 is the geometric mean.
  float wgtBase = 2;
  // Each an ets_ScalarMap from infoVec to the exponent of the weight, under the
  // size of models from which on it counts.
  ebs_ObjectISet infoTargetMapSet;
  ebs_ObjectRef modelSimMap{vmm_ModelSimMap()};
  float defaultScore = 0.85f;       // Of cues that have none.
  ebs_ObjectRef scoreAcceptFilter;  // An ets_FlagOperator, or none.

 private:
  void requireRelator(const char* signatureA) const;
  float relatorSim(const evc_Cue& cue1A, const evc_Cue& cue2A) const;
  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const;
  float power(const evc_Cue& cue1A, const evc_Cue& cue2A) const;
  // What a mean of powers, from models with so many pairs of cues, says.
  float similarity(double meanPowerA, double sizeA) const;
  float score(const evc_Cue& cueA) const;
  bool scoreSuffices(const evc_Cue& cueA) const;
  double rejectTarget(float simA) const;
  const ets_ScalarMap& infoTargetMap(int32 sizeA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_MODELMANAGER_WGTMODELMANAGER_H_
