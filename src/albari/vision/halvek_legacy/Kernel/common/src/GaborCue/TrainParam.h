/*
 * Holds the settings for training as records of plain public fields. Each record shows its fields
 * to a visitor, with labels and in a fixed order, so that code can go over a record without
 * knowing its members. The settings for a net contain those for the samples, and these in turn
 * contain the wavelets.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_TRAINPARAM_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_TRAINPARAM_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/GaborParam.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/RBFType.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/MlpNet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/TrainParam.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/AltType.h"

FACE_NAMESPACE_BEGIN

// What the training of a graph is told. Nothing in this library reads it.
class evc_GraphTrainParam : public ebs_TmplInterface<evc_GraphTrainParam> {
 public:
  // Adds nothing but a class id of its own. Other settings derive from this class, so that they
  // can be passed where the kind of graph is left open.
  FACE_CLASS_ID(evc_GraphTrainParam)
};

// How pictures and graphs become samples.
class egc_TrainDataParam : public ebs_TmplRecord<egc_TrainDataParam> {
 public:
  FACE_CLASS_ID(egc_TrainDataParam)
  static constexpr ebs_RecordTraits kRecord{100,
                                            ebs_REC_NAME | ebs_REC_COMPARE};
  // Self may be const or not, so one list serves visitors that read the fields and those that
  // change them. A new field has to be added here too, or visitors will miss it.
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("image width =  ", selfA.imageWidth);
    visitA("image height = ", selfA.imageHeight);
    visitA("gt alt type =  ", selfA.gtAltType);
    visitA("pg alt type =  ", selfA.pgAltType);
    visitA("pg rbf type =  ", selfA.pgRbfType);
    visitA("scale factor = ", selfA.scaleFactor);
    visitA("gabor param =  ", selfA.gaborParam);
  }

  // A fresh record describes square images of 128 pixels a side, with a scale factor of 1.
  int32 imageWidth = 128;
  int32 imageHeight = 128;
  ets_AltType gtAltType = ets_RIGID_MIRROR;
  ets_AltType pgAltType = ets_RIGID_MIRROR;
  ege_RBFType pgRbfType = ege_RBF_LINEAR;
  float scaleFactor = 1;
  egc_GaborParam gaborParam;
};

// For an egc_AbsNetGraph.
class egc_NetGraphTrainParam
    : public ebs_TmplRecord<egc_NetGraphTrainParam, evc_GraphTrainParam> {
 public:
  // The second argument of ebs_TmplRecord makes evc_GraphTrainParam the base of this record.
  FACE_CLASS_ID(egc_NetGraphTrainParam)
  static constexpr ebs_RecordTraits kRecord{100,
                                            ebs_REC_NAME | ebs_REC_COMPARE};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    // Is a record itself, so its fields lie one level deeper than the others here.
    visitA("train data param = ", selfA.trainDataParam);
    visitA("activity scheme =  ", selfA.activityScheme);
    visitA("train param =      ", selfA.trainParam);
    visitA("learn param =      ", selfA.learnParam);
    visitA("raw node net =     ", selfA.rawNodeNet);
  }

  egc_TrainDataParam trainDataParam;
  enn_ActivityScheme activityScheme;
  enn_TrainParam trainParam;
  enn_MlpLearnParam learnParam;
  enn_MlpNet rawNodeNet;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_TRAINPARAM_H_
