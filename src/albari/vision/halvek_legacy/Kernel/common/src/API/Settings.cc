#include "albari/vision/halvek_legacy/Kernel/common/src/API/Settings.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"

FACE_NAMESPACE_BEGIN

namespace {

// Each table is in the order of its values, which begin with 1.
struct Name {
  const char* name;
  const char* shortName;
};

constexpr Name kDataFlowTypes[] = {
    {"epi_DATA_SOURCE", nullptr},
    {"epi_DATA_SINK", nullptr},
    {"epi_DATA_PROCESS", nullptr},
    {"epi_DATA_CONTAINER", nullptr},
};

constexpr Name kActionTypes[] = {
    {"epi_WAIVE", "Waive"},
    {"epi_ENFORCE", "Enforce"},
    {"epi_FALLBACK", "Fallback"},
};

constexpr Name kModuleListModes[] = {
    {"epi_SEQUENTIAL_PROCESSING", "SequentialProcessing"},
    {"epi_SELECT_HIGHEST_CONFIDENCE", "SelectHighestConfidence"},
    {"epi_SELECT_FIRST_APPROVAL", "SelectFirstApproval"},
    {"epi_SELECT_HIGHEST_CONFIDENCE_MEMORY_EFFICIENT",
     "SelectHighestConfidenceMemoryEfficient"},
};

constexpr Name kMotionCorModes[] = {
    {"epi_STD_MOMENTUM", "StdMomentum"},
    {"epi_FLX_MOMENTUM", "FlxMomentum"},
};

constexpr Name kPoseEstModes[] = {
    {"epi_LINEAR_RANSAC", "LinearRansac"},
};

constexpr Name kImageSectionTypes[] = {
    {"epi_SMOOTH_GRAPH_BOUNDING_BOX", "SmoothGraphBoundingBox"},
    {"epi_GRAPH_BOUNDING_BOX", "GraphBoundingBox"},
    {"epi_BOUNDING_BOX", "BoundingBox"},
    {"epi_WHOLE_IMAGE", "WholeImage"},
    {"epi_BOUNDING_POLYGON", "BoundingPolygon"},
    {"epi_POI_BOUNDING_BOX", "PoiBoundingBox"},
};

template <int32 Count>
const char* nameOf(const char* functionA, const Name (&namesA)[Count],
                   int32 valueA) {
  if (valueA < 1 || valueA > Count) {
    throw ert_Error("%s: unhandled type value '%lu'", functionA,
                    static_cast<unsigned long>(valueA));
  }
  return namesA[valueA - 1].name;
}

template <typename Enum>
esm_OutStream& write(esm_OutStream& outA, Enum valueA) {
  return outA.isText() ? outA << epi_name(valueA)
                       : outA << static_cast<int32>(valueA);
}

template <typename Enum, int32 Count>
esm_InStream& read(esm_InStream& inA, const char* functionA,
                   const Name (&namesA)[Count], Enum& valueA) {
  if (!inA.isText()) {
    int32 number;
    inA >> number;
    valueA = static_cast<Enum>(number);
    return inA;
  }
  ebs_String word;
  word.readToken(inA);
  for (int32 i = 0; i < Count; ++i) {
    if (word == namesA[i].name || word == namesA[i].shortName) {
      valueA = static_cast<Enum>(i + 1);
      return inA;
    }
  }
  throw ert_Error("%s: could not parse '%s'", functionA, word.c_str());
}

}  // namespace

const char* epi_name(epi_DataFlowType dataFlowTypeA) {
  return nameOf("const char* epi_name( epi_DataFlowType dataFlowTypeA )",
                kDataFlowTypes, dataFlowTypeA);
}

const char* epi_name(epi_ActionType actionTypeA) {
  return nameOf("const char* epi_name( epi_ActionType actionTypeA )",
                kActionTypes, actionTypeA);
}

const char* epi_name(epi_ModuleListMode moduleListModeA) {
  return nameOf("const char* epi_name( epi_ModuleListMode moduleListModeA )",
                kModuleListModes, moduleListModeA);
}

const char* epi_name(epi_MotionCorMode motionCorModeA) {
  return nameOf("const char* epi_name( epi_MotionCorMode motionCorModeA )",
                kMotionCorModes, motionCorModeA);
}

const char* epi_name(epi_PoseEstMode poseEstModeA) {
  return nameOf("const char* epi_name( epi_PoseEstMode poseEstModeA )",
                kPoseEstModes, poseEstModeA);
}

const char* epi_name(epi_ImageSectionType imageSectionTypeA) {
  return nameOf(
      "const char* epi_name( epi_ImageSectionType imageSectionTypeA )",
      kImageSectionTypes, imageSectionTypeA);
}

esm_OutStream& operator<<(esm_OutStream& outA, epi_ActionType actionTypeA) {
  return write(outA, actionTypeA);
}

esm_InStream& operator>>(esm_InStream& inA, epi_ActionType& actionTypeA) {
  return read(inA, "epi_ActionType epi_actionType( const char* nameA )",
              kActionTypes, actionTypeA);
}

esm_OutStream& operator<<(esm_OutStream& outA,
                          epi_ModuleListMode moduleListModeA) {
  return write(outA, moduleListModeA);
}

esm_InStream& operator>>(esm_InStream& inA,
                         epi_ModuleListMode& moduleListModeA) {
  return read(inA, "epi_ModuleListMode epi_moduleListMode( const char* nameA )",
              kModuleListModes, moduleListModeA);
}

esm_OutStream& operator<<(esm_OutStream& outA,
                          epi_MotionCorMode motionCorModeA) {
  return write(outA, motionCorModeA);
}

esm_InStream& operator>>(esm_InStream& inA, epi_MotionCorMode& motionCorModeA) {
  return read(inA, "epi_MotionCorMode epi_motionCorMode( const char* nameA )",
              kMotionCorModes, motionCorModeA);
}

esm_OutStream& operator<<(esm_OutStream& outA, epi_PoseEstMode poseEstModeA) {
  return write(outA, poseEstModeA);
}

esm_InStream& operator>>(esm_InStream& inA, epi_PoseEstMode& poseEstModeA) {
  return read(inA, "epi_PoseEstMode epi_poseEstMode( const char* nameA )",
              kPoseEstModes, poseEstModeA);
}

esm_OutStream& operator<<(esm_OutStream& outA,
                          epi_ImageSectionType imageSectionTypeA) {
  return write(outA, imageSectionTypeA);
}

esm_InStream& operator>>(esm_InStream& inA,
                         epi_ImageSectionType& imageSectionTypeA) {
  return read(inA,
              "epi_ImageSectionType epi_imageSectionType( const char* nameA )",
              kImageSectionTypes, imageSectionTypeA);
}

FACE_NAMESPACE_END
