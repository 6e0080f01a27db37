/*
 * Two modules that write a pair of probabilities into the carrier, both through setProbabilities.
 * vgc_Classifier takes the weighted mean of what its features say and maps it from -1..1 to 0..1;
 * vgc_VclClassifier passes on the score of an attached classifier. Both throw before writing if
 * the spatial graph is missing.
 */
#include "albari/vision/halvek_legacy/VisualSensing/GenderClassifier/Classifier.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/Attached.h"
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/BinClassifier.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Frame.h"
#include "albari/vision/halvek_legacy/VisualSensing/GenderClassifier/GenderFeature.h"

FACE_NAMESPACE_BEGIN

namespace {

void setProbabilities(epi_CommonDCR& carrierA, float firstA, float secondA) {
  auto& info = carrierA.own<ebs_ObjectSet>(epi_CLASS_INFO);
  info.set(1, ebs_makeObj<ebs_FloatObj>(firstA));
  info.set(2, ebs_makeObj<ebs_FloatObj>(secondA));
}

}  // namespace

esm_InStream& vgc_Classifier::read(esm_InStream& inA) {
  ebs_TmplRecord::read(inA);
  // Has to follow the reading of the fields, since the number of features decides how many weights
  // are needed.
  completeWeights();
  return inA;
}

void vgc_Classifier::completeWeights() {
  const int32 count = genderFeatureArr.size();
  // Weights that match in number are kept. Otherwise all are replaced, even those that were given:
  // four features get 0.25 each.
  if (weightArr.size() == count) return;
  weightArr.size(count, false);
  weightArr.fill(1 / static_cast<float>(count));
}

void vgc_Classifier::inProcess() {
  epi_CommonDCR& carrier = commonDCR();
  if (!carrier.contains(epi_MAIN_SPATIAL_GRAPH)) {
    throw ert_Error(
        "void vgc_Classifier::inProcess() const:\nGraph missing!\nThis module "
        "should be placed behind a landmarker module.\n");
  }
  // Repeated here because the public arrays may have changed since read().
  completeWeights();
  const auto& image = carrier.object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE);
  const auto& graph = carrier.object<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH);
  float vote = 0;
  for (int32 i = 0; i < genderFeatureArr.size(); ++i) {
    const auto* const feature = dynamic_cast<const vgc_GenderFeature*>(
        genderFeatureArr.element(i).objectPtr);
    if (feature != nullptr) vote += weightArr[i] * feature->value(image, graph);
  }
  // Includes the weights of elements that are no vgc_GenderFeature, which pulls the mean towards
  // 0. Without features the sum is 0 and both probabilities become 0.5.
  const float weightSum = weightArr.sum();
  const double mean = weightSum != 0 ? vote / weightSum : 0;
  // A mean of 0.5 gives 0.25 and 0.75.
  setProbabilities(carrier, static_cast<float>((1 - mean) * 0.5),
                   static_cast<float>((mean + 1) * 0.5));
}

void vgc_VclClassifier::inProcess() {
  constexpr char kFunction[] = "void vgc_VclClassifier::inProcess() const";
  const auto& judge = vcl_attached<vcl_BinClassifier>(binClassifier, kFunction);
  epi_CommonDCR& carrier = commonDCR();
  if (!carrier.contains(epi_MAIN_SPATIAL_GRAPH)) {
    throw ert_Error("%s:\nepi_MAIN_SPATIAL_GRAPH missing in dcr", kFunction);
  }
  const float score =
      judge.process(*vde_imageOf(carrier, passColorImage),
                    carrier.object<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH));
  // With classType 2 a score of 0.8 becomes 0.2 and 0.8, with other values 0.8 and 0.2.
  const float first = classType == 2 ? 1 - score : score;
  setProbabilities(carrier, first, 1 - first);
}

FACE_NAMESPACE_END
