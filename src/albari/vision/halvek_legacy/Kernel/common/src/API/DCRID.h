#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_DCRID_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_DCRID_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"

FACE_NAMESPACE_BEGIN

// Under which id a data carrier holds what. The classes are those that modules
// put there; the carrier itself takes any.
enum epi_DCRID : int32 {
  epi_UNUSED = 0xB000,
  epi_MAIN_BYTE_IMAGE,  // eim_ByteImage, the luminance
  epi_MAIN_UV_IMAGE,    // eim_UVByteImage
  epi_MAIN_IMAGE_INFO,  // eim_ImageInfo
  epi_MAIN_ROI_MAP,
  epi_MAIN_SPATIAL_GRAPH,  // egp_SpatialGraph of the face
  epi_MAIN_PLAIN_GRAPH,
  epi_MAIN_POI_CLUSTER,
  epi_USER_DATA,
  epi_USER1,
  epi_USER2,
  epi_USER3,
  epi_MAIN_CUE,
  epi_AUDIO_BUFFER,
  epi_IMAGE_TAG,  // ebs_StringObj
  epi_MUG_SHOT,
  epi_MAIN_VISUAL_CUE,   // evc_Cue
  epi_IMAGE_ID,          // ebs_IntObj
  epi_CONFIDENCE,        // ebs_FloatObj
  epi_ACQUISITION_TIME,  // ebs_DoubleObj
  epi_GRAPH_LIST,        // ebs_ObjectList
  epi_POSE_INFO,         // ebs_FloatArr of three angles
  epi_CLASS_INFO,        // ebs_ObjectSet
  epi_TRACK_ID,          // ebs_IntObj
  epi_PRE_CUE,
  epi_CLASS_TYPE,   // ebs_IntObj
  epi_CLASS_VALUE,  // ebs_FloatObj
  epi_AGE,
  epi_LIGHT_INFO,     // ets_FloatVec
  epi_LM_ID,          // ebs_IntObj
  epi_ATTRIBUTES,     // ebs_ObjectSSet
  epi_SURFACE_GRAPH,  // egp_SpatialGraph

  // Behind this one, carriers neither store nor copy what they hold.
  epi_TEMPORARY_TYPES = 0xB200,
  epi_TEMP_IMAGE,
  epi_ALPHA_MASK,
  epi_SEGM_IMAGE,
  epi_TEMP_IMAGE_INFO,
  epi_IMAGE_TRAFO_OBJ_LIST,
  epi_IMAGE_TRAFO_DCR_OBJ_LIST,
  epi_SPATIAL_GRAPH_OBJ_LIST,
  epi_TEMP_SPATIAL_GRAPH,
  epi_AUX1_PLAIN_GRAPH,
  epi_AUX2_PLAIN_GRAPH,
  epi_AUX1_SPATIAL_GRAPH,
  epi_AUX2_SPATIAL_GRAPH,
  epi_MAIN_JET_ARR,
  epi_MAIN_COM_RESULT,
  epi_MODALITY_LIST,
  epi_MAIN_ROI,  // ets_FloatRectObj
  epi_TEMP_POI_CLUSTER,
  epi_MAIN_CONF_ARR,
  epi_TEMP_CONF_ARR,
  epi_MAIN_SIZE_ARR,
  epi_TEMP_SIZE_ARR,
  epi_MAIN_IMAGE_TRAFO_DCR,
  epi_TEMP_ALT,  // ets_Float3DAlt
  epi_SCALED_BYTE_IMAGE,
  epi_SCALED_SPATIAL_GRAPH,
  epi_SCALED_POI_CLUSTER,
  epi_SCALE_ALT,
  epi_MAIN_CUE_TRAFO,
  epi_MAIN_CUE_IMAGE,
  epi_TOOLKIT_IMAGE,
  epi_TOOLKIT_GRAPH,         // egp_SpatialGraph, a copy
  epi_TOOLKIT_BOUNDING_BOX,  // ets_FloatRect
  epi_GABOR_CUE_DATA,
  epi_MAIN_CUE_GRAPH,
  epi_PROPERTY_LIST,
  epi_DISP_COR_DATA,
};

constexpr bool epi_isTemporary(int32 dcrIdA) {
  return (dcrIdA & 0xFFF) > (epi_TEMPORARY_TYPES & 0xFFF);
}

const char* epi_name(epi_DCRID dcrIdA);
// Takes the names of older files, too.
epi_DCRID epi_dcrId(const ebs_String& nameA);

// What old carriers have in place of an id. Raises if it has no successor.
epi_DCRID epi_dcrIdOfOld(int32 oldDcrIdA);

// Text files hold names, binary ones numbers, which may be any.
esm_OutStream& operator<<(esm_OutStream& outA, epi_DCRID dcrIdA);
esm_InStream& operator>>(esm_InStream& inA, epi_DCRID& dcrIdA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_DCRID_H_
