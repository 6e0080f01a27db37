#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_SETTINGS_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_SETTINGS_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Stream.h"

FACE_NAMESPACE_BEGIN

// What module files choose by name.

// Where in a chain a module can stand.
enum epi_DataFlowType : int32 {
  epi_DATA_SOURCE = 1,
  epi_DATA_SINK = 2,
  epi_DATA_PROCESS = 3,
  epi_DATA_CONTAINER = 4,
};

// What a module does with input that it may leave as it is.
enum epi_ActionType : int32 {
  epi_WAIVE = 1,
  epi_ENFORCE = 2,
  epi_FALLBACK = 3,
};

// Whether a list's modules work one after the other, or only the best result
// counts.
enum epi_ModuleListMode : int32 {
  epi_SEQUENTIAL_PROCESSING = 1,
  epi_SELECT_HIGHEST_CONFIDENCE = 2,
  epi_SELECT_FIRST_APPROVAL = 3,
  epi_SELECT_HIGHEST_CONFIDENCE_MEMORY_EFFICIENT = 4,
};

// Only old files name it; it chooses nothing.
enum epi_MotionCorMode : int32 {
  epi_STD_MOMENTUM = 1,
  epi_FLX_MOMENTUM = 2,
};

// How the pose of a face is estimated.
enum epi_PoseEstMode : int32 {
  epi_LINEAR_RANSAC = 1,
};

// Which part of an image a module works on.
enum epi_ImageSectionType : int32 {
  epi_SMOOTH_GRAPH_BOUNDING_BOX = 1,
  epi_GRAPH_BOUNDING_BOX = 2,
  epi_BOUNDING_BOX = 3,
  epi_WHOLE_IMAGE = 4,
  epi_BOUNDING_POLYGON = 5,
  epi_POI_BOUNDING_BOX = 6,
};

// Others than those above raise.
const char* epi_name(epi_DataFlowType dataFlowTypeA);
const char* epi_name(epi_ActionType actionTypeA);
const char* epi_name(epi_ModuleListMode moduleListModeA);
const char* epi_name(epi_MotionCorMode motionCorModeA);
const char* epi_name(epi_PoseEstMode poseEstModeA);
const char* epi_name(epi_ImageSectionType imageSectionTypeA);

// Text files hold the names, binary ones the numbers. Those are not checked
// before they are used. Short names, as in "SelectFirstApproval", are read,
// too.
esm_OutStream& operator<<(esm_OutStream& outA, epi_ActionType actionTypeA);
esm_InStream& operator>>(esm_InStream& inA, epi_ActionType& actionTypeA);
esm_OutStream& operator<<(esm_OutStream& outA,
                          epi_ModuleListMode moduleListModeA);
esm_InStream& operator>>(esm_InStream& inA,
                         epi_ModuleListMode& moduleListModeA);
esm_OutStream& operator<<(esm_OutStream& outA,
                          epi_MotionCorMode motionCorModeA);
esm_InStream& operator>>(esm_InStream& inA, epi_MotionCorMode& motionCorModeA);
esm_OutStream& operator<<(esm_OutStream& outA, epi_PoseEstMode poseEstModeA);
esm_InStream& operator>>(esm_InStream& inA, epi_PoseEstMode& poseEstModeA);
esm_OutStream& operator<<(esm_OutStream& outA,
                          epi_ImageSectionType imageSectionTypeA);
esm_InStream& operator>>(esm_InStream& inA,
                         epi_ImageSectionType& imageSectionTypeA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_SETTINGS_H_
