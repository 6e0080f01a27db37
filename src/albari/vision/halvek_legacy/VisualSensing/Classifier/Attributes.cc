#include "albari/vision/halvek_legacy/VisualSensing/Classifier/Attributes.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CastPtr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/SegmLCByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/PreCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Frame.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/RefDistance.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/ScriptSclOp.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr char kAttrVec[] =
    "ets_FloatVec vcl_attrVec( const ebs_ObjectSSet& attrSetA, const "
    "ebs_ObjectCollection& selectionA )";

void decode(const evc_PreCue& preCueA, bool inColorA, eim_ImagePtr& imagePtrA) {
  if (inColorA && preCueA.hasUVByteImage()) {
    imagePtrA.create(eim_SegmLCByteImage::staticClassId());
    preCueA.getSegmLCByteImage(static_cast<eim_SegmLCByteImage&>(*imagePtrA));
  } else {
    imagePtrA.create(eim_ByteImage::staticClassId());
    preCueA.getByteImage(static_cast<eim_ByteImage&>(*imagePtrA));
  }
}

void addPose(const egp_SpatialGraph& graphA, vde_EulerConvention conventionA,
             ebs_ObjectSSet& outSetA) {
  const ets_Float3DVec pose = vde_poseVec(graphA.principalMat, conventionA);
  vcl_setAttribute(outSetA, "tilt", pose.x);
  vcl_setAttribute(outSetA, "pan", pose.y);
  vcl_setAttribute(outSetA, "roll", pose.z);
  const float eyeDistance = vde_RefDistance(0, 1, 0).distance(graphA);
  if (eyeDistance >= 0) vcl_setAttribute(outSetA, "eye-dist", eyeDistance);
}

void addLight(const ets_FloatVec* lightA, ebs_ObjectSSet& outSetA) {
  constexpr const char* kNames[] = {"light-x", "light-y", "light-z", "light-a"};
  if (lightA == nullptr || lightA->size() < 4) {
    throw ert_Error(
        "void vcl_getAllAttributes( const epi_CommonDCR& dcrA, ebs_ObjectSSet& "
        "outSetA, vde_EulerConvention conventionA ):\ninvalid light vector");
  }
  for (int32 i = 0; i < 4; ++i) {
    vcl_setAttribute(outSetA, kNames[i], (*lightA)[i]);
  }
}

// One row of a selection, which stands at a position.
struct Choice {
  Choice(const ebs_ObjectCollection& selectionA, int32 positionA);
  float valueIn(const ebs_ObjectSSet& attrSetA) const;
  float map(float valueA) const;

  const int32 position;
  const ebs_ObjectSSet* row = nullptr;
  ebs_String name;
};

Choice::Choice(const ebs_ObjectCollection& selectionA, int32 positionA)
    : position(positionA) {
  const ebs_ObjectPtr& ptr = selectionA.element(positionA);
  row = ebs_cast<ebs_ObjectSSet>(ptr);
  if (row == nullptr) {
    throw ert_Error("%s:\nselection '%i' must be ebs_ObjectSSet", kAttrVec,
                    positionA);
  }
  name = row->toString("type");
}

float Choice::valueIn(const ebs_ObjectSSet& attrSetA) const {
  if (attrSetA.contains(name)) return map(attrSetA.toFloat(name));
  if (row->contains("default")) return row->toFloat("default");
  throw ert_Error(
      "%s:\nSelection '%i': Required attribute '%s' not found.\nThere is "
      "pobably a missing module in the preceding pipeline.\n",
      kAttrVec, position, name.c_str());
}

float Choice::map(float valueA) const {
  if (!row->contains("map")) return valueA;
  const ebs_Object& map = row->object("map");
  if (const auto* const scalarOperator = ebs_cast<ets_ScalarOperator>(map)) {
    return scalarOperator->map(valueA);
  }
  if (const auto* const formula = ebs_cast<ebs_StringObj>(map)) {
    vop_ScriptSclOp script;
    script.formula = formula->value;
    return script.map(valueA);
  }
  throw ert_Error(
      "%s:\nSelection '%i' (%s): 'map' contains invalid operator (%s)",
      kAttrVec, position, name.c_str(), map.classId().name);
}

}  // namespace

void vcl_getImageGraph(const epi_CommonDCR& dcrA, eim_ImagePtr& imagePtrA,
                       ert_TmplPtr<egp_SpatialGraph>& graphPtrA,
                       bool colorImagePreferredA) {
  epi_CommonDCR carrier = dcrA;
  if (carrier.contains(epi_MAIN_BYTE_IMAGE) &&
      carrier.contains(epi_MAIN_SPATIAL_GRAPH)) {
    imagePtrA = vde_imageOf(carrier, colorImagePreferredA);
    graphPtrA = carrier.share<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH);
  } else if (carrier.contains(epi_PRE_CUE)) {
    const auto& preCue = carrier.object<evc_PreCue>(epi_PRE_CUE);
    decode(preCue, colorImagePreferredA, imagePtrA);
    graphPtrA.create();
    preCue.getGraph(*graphPtrA);
  } else {
    throw ert_Error(
        "void vcl_getImageGraph( epi_CommonDCR& dcrA, ebs_ObjectPtr& "
        "imagePtrA, ebs_ObjectPtr& graphPtrA, bool colorImagePreferredA "
        "):\nData carrier does not contain the required input data for this "
        "module.\nExpected is either an Image+Graph from preceding Landmarker "
        "Module or a Pretemplate.\n");
  }
}

void vcl_getAllAttributes(const epi_CommonDCR& dcrA, ebs_ObjectSSet& outSetA,
                          vde_EulerConvention conventionA) {
  outSetA.free();
  if (dcrA.contains(epi_MAIN_SPATIAL_GRAPH)) {
    addPose(dcrA.object<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH), conventionA,
            outSetA);
  }
  if (dcrA.contains(epi_LIGHT_INFO)) {
    addLight(dcrA.find<ets_FloatVec>(epi_LIGHT_INFO), outSetA);
  }
  if (dcrA.contains(epi_AGE)) {
    vcl_setAttribute(outSetA, "age", dcrA.object<ebs_FloatObj>(epi_AGE).value);
  }
  if (dcrA.contains(epi_ATTRIBUTES)) {
    outSetA.insert(dcrA.object<ebs_ObjectSSet>(epi_ATTRIBUTES));
  }
}

ets_FloatVec vcl_attrVec(const ebs_ObjectSSet& attrSetA,
                         const ebs_ObjectCollection& selectionA) {
  ets_FloatVec vec;
  for (int32 i = 0; i < selectionA.size(); ++i) {
    vec.append(Choice(selectionA, i).valueIn(attrSetA));
  }
  return vec;
}

void vcl_setAttribute(ebs_ObjectSSet& setA, const ebs_String& nameA,
                      float valueA) {
  setA.set(nameA, ebs_makeObj<ebs_FloatObj>(valueA));
}

FACE_NAMESPACE_END
