/*
 * Turns the settings of modules into names and back, with one table for each enum. epi_name()
 * looks a value up, and the stream operators hand stream and value to the same table, so that
 * names in text and numbers in binary come from one place. A new enum value therefore needs an
 * entry in its table, or naming it raises. The tables are constexpr and thus ready before the
 * constructor of any global object runs.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/API/Settings.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/EnumNames.h"

FACE_NAMESPACE_BEGIN

namespace {

// The null stands where the other tables have the message for a name that cannot be parsed: this
// type has no stream operators, and so it needs no short names either.
constexpr ebs_EnumNames<epi_DataFlowType> kDataFlowTypes = {
    {{epi_DATA_SOURCE, "epi_DATA_SOURCE"},
     {epi_DATA_SINK, "epi_DATA_SINK"},
     {epi_DATA_PROCESS, "epi_DATA_PROCESS"},
     {epi_DATA_CONTAINER, "epi_DATA_CONTAINER"}},
    "const char* epi_name( epi_DataFlowType dataFlowTypeA ): unhandled type "
    "value '%u'",
    nullptr};

// Each value stands twice, with its long and its short name: "epi_WAIVE" and "Waive" both mean 1.
// The long names come first, so a search for 1 from the front meets "epi_WAIVE".
constexpr ebs_EnumNames<epi_ActionType> kActionTypes = {
    {{epi_WAIVE, "epi_WAIVE"},
     {epi_ENFORCE, "epi_ENFORCE"},
     {epi_FALLBACK, "epi_FALLBACK"},
     {epi_WAIVE, "Waive"},
     {epi_ENFORCE, "Enforce"},
     {epi_FALLBACK, "Fallback"}},
    "const char* epi_name( epi_ActionType actionTypeA ): unhandled type value "
    "'%u'",
    "epi_ActionType epi_actionType( const char* nameA ): could not parse '%s'"};

// "epi_SELECT_HIGHEST_CONFIDENCE" is also the beginning of a longer name, so names have to be
// compared whole, not by their start.
constexpr ebs_EnumNames<epi_ModuleListMode> kModuleListModes = {
    {{epi_SEQUENTIAL_PROCESSING, "epi_SEQUENTIAL_PROCESSING"},
     {epi_SELECT_HIGHEST_CONFIDENCE, "epi_SELECT_HIGHEST_CONFIDENCE"},
     {epi_SELECT_FIRST_APPROVAL, "epi_SELECT_FIRST_APPROVAL"},
     {epi_SELECT_HIGHEST_CONFIDENCE_MEMORY_EFFICIENT,
      "epi_SELECT_HIGHEST_CONFIDENCE_MEMORY_EFFICIENT"},
     {epi_SEQUENTIAL_PROCESSING, "SequentialProcessing"},
     {epi_SELECT_HIGHEST_CONFIDENCE, "SelectHighestConfidence"},
     {epi_SELECT_FIRST_APPROVAL, "SelectFirstApproval"},
     {epi_SELECT_HIGHEST_CONFIDENCE_MEMORY_EFFICIENT,
      "SelectHighestConfidenceMemoryEfficient"}},
    "const char* epi_name( epi_ModuleListMode moduleListModeA ): unhandled "
    "type value '%u'",
    "epi_ModuleListMode epi_moduleListMode( const char* nameA ): could not "
    "parse '%s'"};

// The mode chooses nothing, but files that name it must still be readable, so both spellings stay.
constexpr ebs_EnumNames<epi_MotionCorMode> kMotionCorModes = {
    {{epi_STD_MOMENTUM, "epi_STD_MOMENTUM"},
     {epi_FLX_MOMENTUM, "epi_FLX_MOMENTUM"},
     {epi_STD_MOMENTUM, "StdMomentum"},
     {epi_FLX_MOMENTUM, "FlxMomentum"}},
    "const char* epi_name( epi_MotionCorMode motionCorModeA ): unhandled type "
    "value '%u'",
    "epi_MotionCorMode epi_motionCorMode( const char* nameA ): could not parse "
    "'%s'"};

// A single mode with two names; text with any other name gets the second message, which has room
// for that text.
constexpr ebs_EnumNames<epi_PoseEstMode> kPoseEstModes = {
    {{epi_LINEAR_RANSAC, "epi_LINEAR_RANSAC"},
     {epi_LINEAR_RANSAC, "LinearRansac"}},
    "const char* epi_name( epi_PoseEstMode poseEstModeA ): unhandled type "
    "value '%u'",
    "epi_PoseEstMode epi_poseEstMode( const char* nameA ): could not parse "
    "'%s'"};

// Long and short names both follow the numbers 1 to 6, which makes a gap easy to see.
constexpr ebs_EnumNames<epi_ImageSectionType> kImageSectionTypes = {
    {{epi_SMOOTH_GRAPH_BOUNDING_BOX, "epi_SMOOTH_GRAPH_BOUNDING_BOX"},
     {epi_GRAPH_BOUNDING_BOX, "epi_GRAPH_BOUNDING_BOX"},
     {epi_BOUNDING_BOX, "epi_BOUNDING_BOX"},
     {epi_WHOLE_IMAGE, "epi_WHOLE_IMAGE"},
     {epi_BOUNDING_POLYGON, "epi_BOUNDING_POLYGON"},
     {epi_POI_BOUNDING_BOX, "epi_POI_BOUNDING_BOX"},
     {epi_SMOOTH_GRAPH_BOUNDING_BOX, "SmoothGraphBoundingBox"},
     {epi_GRAPH_BOUNDING_BOX, "GraphBoundingBox"},
     {epi_BOUNDING_BOX, "BoundingBox"},
     {epi_WHOLE_IMAGE, "WholeImage"},
     {epi_BOUNDING_POLYGON, "BoundingPolygon"},
     {epi_POI_BOUNDING_BOX, "PoiBoundingBox"}},
    "const char* epi_name( epi_ImageSectionType imageSectionTypeA ): unhandled "
    "type value '%u'",
    "epi_ImageSectionType epi_imageSectionType( const char* nameA ): could not "
    "parse '%s'"};

}  // namespace

const char* epi_name(epi_DataFlowType dataFlowTypeA) {
  return kDataFlowTypes.name(dataFlowTypeA);
}

const char* epi_name(epi_ActionType actionTypeA) {
  return kActionTypes.name(actionTypeA);
}

const char* epi_name(epi_ModuleListMode moduleListModeA) {
  return kModuleListModes.name(moduleListModeA);
}

const char* epi_name(epi_MotionCorMode motionCorModeA) {
  return kMotionCorModes.name(motionCorModeA);
}

const char* epi_name(epi_PoseEstMode poseEstModeA) {
  return kPoseEstModes.name(poseEstModeA);
}

const char* epi_name(epi_ImageSectionType imageSectionTypeA) {
  return kImageSectionTypes.name(imageSectionTypeA);
}

esm_OutStream& operator<<(esm_OutStream& outA, epi_ActionType actionTypeA) {
  return kActionTypes.write(outA, actionTypeA);
}

// The number in a binary file is taken over unchecked: a 7 would be read without complaint, and
// raise only when its name is asked for.
esm_InStream& operator>>(esm_InStream& inA, epi_ActionType& actionTypeA) {
  return kActionTypes.read(inA, actionTypeA);
}

esm_OutStream& operator<<(esm_OutStream& outA,
                          epi_ModuleListMode moduleListModeA) {
  return kModuleListModes.write(outA, moduleListModeA);
}

// Text may say "SelectFirstApproval" or "epi_SELECT_FIRST_APPROVAL"; both set 3.
esm_InStream& operator>>(esm_InStream& inA,
                         epi_ModuleListMode& moduleListModeA) {
  return kModuleListModes.read(inA, moduleListModeA);
}

esm_OutStream& operator<<(esm_OutStream& outA,
                          epi_MotionCorMode motionCorModeA) {
  return kMotionCorModes.write(outA, motionCorModeA);
}

esm_InStream& operator>>(esm_InStream& inA, epi_MotionCorMode& motionCorModeA) {
  return kMotionCorModes.read(inA, motionCorModeA);
}

esm_OutStream& operator<<(esm_OutStream& outA, epi_PoseEstMode poseEstModeA) {
  return kPoseEstModes.write(outA, poseEstModeA);
}

esm_InStream& operator>>(esm_InStream& inA, epi_PoseEstMode& poseEstModeA) {
  return kPoseEstModes.read(inA, poseEstModeA);
}

esm_OutStream& operator<<(esm_OutStream& outA,
                          epi_ImageSectionType imageSectionTypeA) {
  return kImageSectionTypes.write(outA, imageSectionTypeA);
}

// Binary files hold the numbers 1 to 6 themselves, so these must not be given to other types.
esm_InStream& operator>>(esm_InStream& inA,
                         epi_ImageSectionType& imageSectionTypeA) {
  return kImageSectionTypes.read(inA, imageSectionTypeA);
}

FACE_NAMESPACE_END
