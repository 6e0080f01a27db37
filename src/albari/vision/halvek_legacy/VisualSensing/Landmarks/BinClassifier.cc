/*
 * Scores a face by the mean response of trained features over shifted windows, which a scalar
 * operator may map to the final score. One classifier takes a single feature, or has a switch
 * choose one from a collection for the face at hand; the other subtracts the mean of a negative
 * feature from that of a positive one. Both read their fields through readFields(), which turns
 * the fields of version 1.00 into today's objects.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/BinClassifier.h"

#include <string_view>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CastPtr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectCollection.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/OptionalField.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/ScalarMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/Switch.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/PatchImageTrafo.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/ShiftedWindows.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/LogitSclOp.h"

FACE_NAMESPACE_BEGIN

namespace {

// Stands at the head of the errors, to tell which classifier raised them.
constexpr char kBinProcess[] =
    "float vlf_BinClassifier::process( eim_Image& imageA, const "
    "egp_SpatialGraph& graphA ) const";
constexpr char kSymProcess[] =
    "float vlf_BinSymClassifier::process( eim_Image& imageA, const "
    "egp_SpatialGraph& graphA ) const";

float score(const ebs_ObjectRef& operatorA, float meanA) {
  // Without an operator the mean itself is the score.
  if (!operatorA.ptr) return meanA;
  return operatorA.object<ets_ScalarOperator>().map(meanA);
}

bool begins(std::string_view labelA, std::string_view startA) {
  // substr() stops at the end of a shorter label, which then just compares unequal.
  return labelA.substr(0, startA.size()) == startA;
}

// Version 1.00 had the reference graph and its size in place of the transform,
// and the factor and offset of the operator, with an offset of its own for each
// class.
template <typename Classifier>
void readFields(esm_InStream& inA, int32 versionA, float offsetA,
                Classifier& classifierA) {
  const ebs_FieldReader reader{inA, versionA};
  Classifier::forFields(
      classifierA, [&](const char* labelA, auto& fieldA, int32 sinceA = 0) {
        // Text may lack the switch whatever its version, so it is looked for by its label. Other
        // streams have no labels to look for and go by the version in the last branch.
        if (inA.isText() && begins(labelA, "feature switch")) {
          if (ebs_hasField(inA, labelA)) reader(labelA, fieldA);
        } else if (versionA == 100 && begins(labelA, "patch trafo")) {
          vlf_PatchImageTrafo trafo;
          // The old fields stand where the transform is now, so they have to be read at this point
          // and in this order.
          reader("ref graph =", trafo.refGraph);
          reader("ref distance =", trafo.refDistance.value);
          classifierA.patchTrafo.set(trafo);
        } else if (versionA == 100 && begins(labelA, "conf operator")) {
          vop_LogitSclOp logit;
          reader("conf factor =", logit.factor);
          reader("conf offset =", logit.offset);
          // With -1 from vlf_BinClassifier a stored offset of 0.5 becomes -0.5;
          // vlf_BinSymClassifier passes 0 and keeps it.
          logit.offset += offsetA;
          classifierA.confOperator.set(logit);
        } else {
          reader(labelA, fieldA, sinceA);
        }
      });
}

}  // namespace

esm_InStream& vlf_BinClassifier::read(esm_InStream& inA) {
  // The part of the base class comes first in the stream, before the version and fields of this
  // one.
  vcl_BinClassifier::read(inA);
  readFields(inA, ebs_version(inA, staticClassId(), kRecord), -1, *this);
  return inA;
}

float vlf_BinClassifier::process(const eim_Image& imageA,
                                 const egp_SpatialGraph& graphA) const {
  const vlf_ShiftedWindows windows(imageA, graphA, patchTrafo, patchSize,
                                   border, kBinProcess);
  return score(confOperator, windows.mean(choose(imageA, graphA), stageBase));
}

const vlf_Feature& vlf_BinClassifier::choose(
    const eim_Image& imageA, const egp_SpatialGraph& graphA) const {
  constexpr char kInvalid[] = "invalid feature";
  if (!feature.ptr) throw ert_Error("%s:\nfeature missing", kBinProcess);
  // Without a switch the feature is used directly and has to be a vlf_Feature, not a collection.
  if (!featureSwitch.ptr) {
    return ebs_require<vlf_Feature>(feature.ptr, kBinProcess, kInvalid);
  }
  const auto* const chooser = ebs_cast<vcl_Switch>(featureSwitch.ptr);
  if (chooser == nullptr) {
    throw ert_Error("%s:\ninvalid switch %s", kBinProcess,
                    featureSwitch.ptr->classId().name);
  }
  const auto& features = ebs_require<ebs_ObjectCollection>(
      feature.ptr, kBinProcess,
      "invalid feature (ebs_ObjectCollection required when switchE is "
      "defined)");
  const int32 index = chooser->process(imageA, graphA);
  // The switch knows nothing of the collection's size. With three features 0 to 2 pass, while -1
  // and 3 raise.
  if (index < 0 || index >= features.size()) {
    throw ert_RangeError("%s:\nindex %i out of range", kBinProcess, index);
  }
  // The collection may hold objects of other classes, so the chosen one is checked too.
  return ebs_require<vlf_Feature>(features.element(index), kBinProcess,
                                  kInvalid);
}

esm_InStream& vlf_BinSymClassifier::read(esm_InStream& inA) {
  vcl_BinClassifier::read(inA);
  readFields(inA, ebs_version(inA, staticClassId(), kRecord), 0, *this);
  return inA;
}

float vlf_BinSymClassifier::process(const eim_Image& imageA,
                                    const egp_SpatialGraph& graphA) const {
  const vlf_ShiftedWindows windows(imageA, graphA, patchTrafo, patchSize,
                                   border, kSymProcess);
  // The message is picked beforehand, so that an empty reference is told apart from an object of
  // the wrong class.
  const auto& positive = ebs_require<vlf_Feature>(
      posFeature.ptr, kSymProcess,
      posFeature.ptr ? "invalid positive feature" : "positive feature missing");
  const auto& negative = ebs_require<vlf_Feature>(
      negFeature.ptr, kSymProcess,
      negFeature.ptr ? "invalid negative feature" : "negative feature missing");
  // The two means are subtracted below, so they have to come from equally many stages.
  if (positive.activeStages() != negative.activeStages()) {
    throw ert_Error("%s:\nactive stages mismatch", kSymProcess);
  }
  // The operator maps the difference, not the single means: 0.8 for and 0.3 against give it 0.5.
  return score(confOperator, windows.mean(positive, stageBase) -
                                 windows.mean(negative, stageBase));
}

FACE_NAMESPACE_END
