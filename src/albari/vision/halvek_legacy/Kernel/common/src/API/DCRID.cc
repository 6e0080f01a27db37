#include "albari/vision/halvek_legacy/Kernel/common/src/API/DCRID.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/EnumNames.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr ebs_EnumNames<epi_DCRID> kNames = {
    {{epi_UNUSED, "epi_UNUSED"},
     {epi_MAIN_BYTE_IMAGE, "epi_MAIN_BYTE_IMAGE"},
     {epi_MAIN_UV_IMAGE, "epi_MAIN_UV_IMAGE"},
     {epi_MAIN_IMAGE_INFO, "epi_MAIN_IMAGE_INFO"},
     {epi_MAIN_ROI_MAP, "epi_MAIN_ROI_MAP"},
     {epi_MAIN_SPATIAL_GRAPH, "epi_MAIN_SPATIAL_GRAPH"},
     {epi_MAIN_PLAIN_GRAPH, "epi_MAIN_PLAIN_GRAPH"},
     {epi_MAIN_POI_CLUSTER, "epi_MAIN_POI_CLUSTER"},
     {epi_USER_DATA, "epi_USER_DATA"},
     {epi_USER1, "epi_USER1"},
     {epi_USER2, "epi_USER2"},
     {epi_USER3, "epi_USER3"},
     {epi_MAIN_CUE, "epi_MAIN_CUE"},
     {epi_AUDIO_BUFFER, "epi_AUDIO_BUFFER"},
     {epi_IMAGE_TAG, "epi_IMAGE_TAG"},
     {epi_MUG_SHOT, "epi_MUG_SHOT"},
     {epi_MAIN_VISUAL_CUE, "epi_MAIN_VISUAL_CUE"},
     {epi_IMAGE_ID, "epi_IMAGE_ID"},
     {epi_CONFIDENCE, "epi_CONFIDENCE"},
     {epi_ACQUISITION_TIME, "epi_ACQUISITION_TIME"},
     {epi_GRAPH_LIST, "epi_GRAPH_LIST"},
     {epi_POSE_INFO, "epi_POSE_INFO"},
     {epi_CLASS_INFO, "epi_CLASS_INFO"},
     {epi_TRACK_ID, "epi_TRACK_ID"},
     {epi_PRE_CUE, "epi_PRE_CUE"},
     {epi_CLASS_TYPE, "epi_CLASS_TYPE"},
     {epi_CLASS_VALUE, "epi_CLASS_VALUE"},
     {epi_AGE, "epi_AGE"},
     {epi_LIGHT_INFO, "epi_LIGHT_INFO"},
     {epi_LM_ID, "epi_LM_ID"},
     {epi_ATTRIBUTES, "epi_ATTRIBUTES"},
     {epi_SURFACE_GRAPH, "epi_SURFACE_GRAPH"},
     {epi_TEMPORARY_TYPES, "epi_TEMPORARY_TYPES"},
     {epi_TEMP_IMAGE, "epi_TEMP_IMAGE"},
     {epi_ALPHA_MASK, "epi_ALPHA_MASK"},
     {epi_SEGM_IMAGE, "epi_SEGM_IMAGE"},
     {epi_TEMP_IMAGE_INFO, "epi_TEMP_IMAGE_INFO"},
     {epi_IMAGE_TRAFO_OBJ_LIST, "epi_IMAGE_TRAFO_OBJ_LIST"},
     {epi_IMAGE_TRAFO_DCR_OBJ_LIST, "epi_IMAGE_TRAFO_DCR_OBJ_LIST"},
     {epi_SPATIAL_GRAPH_OBJ_LIST, "epi_SPATIAL_GRAPH_OBJ_LIST"},
     {epi_TEMP_SPATIAL_GRAPH, "epi_TEMP_SPATIAL_GRAPH"},
     {epi_AUX1_PLAIN_GRAPH, "epi_AUX1_PLAIN_GRAPH"},
     {epi_AUX2_PLAIN_GRAPH, "epi_AUX2_PLAIN_GRAPH"},
     {epi_AUX1_SPATIAL_GRAPH, "epi_AUX1_SPATIAL_GRAPH"},
     {epi_AUX2_SPATIAL_GRAPH, "epi_AUX2_SPATIAL_GRAPH"},
     {epi_MAIN_JET_ARR, "epi_MAIN_JET_ARR"},
     {epi_MAIN_COM_RESULT, "epi_MAIN_COM_RESULT"},
     {epi_MODALITY_LIST, "epi_MODALITY_LIST"},
     {epi_MAIN_ROI, "epi_MAIN_ROI"},
     {epi_TEMP_POI_CLUSTER, "epi_TEMP_POI_CLUSTER"},
     {epi_MAIN_CONF_ARR, "epi_MAIN_CONF_ARR"},
     {epi_TEMP_CONF_ARR, "epi_TEMP_CONF_ARR"},
     {epi_MAIN_SIZE_ARR, "epi_MAIN_SIZE_ARR"},
     {epi_TEMP_SIZE_ARR, "epi_TEMP_SIZE_ARR"},
     {epi_MAIN_IMAGE_TRAFO_DCR, "epi_MAIN_IMAGE_TRAFO_DCR"},
     {epi_TEMP_ALT, "epi_TEMP_ALT"},
     {epi_SCALED_BYTE_IMAGE, "epi_SCALED_BYTE_IMAGE"},
     {epi_SCALED_SPATIAL_GRAPH, "epi_SCALED_SPATIAL_GRAPH"},
     {epi_SCALED_POI_CLUSTER, "epi_SCALED_POI_CLUSTER"},
     {epi_SCALE_ALT, "epi_SCALE_ALT"},
     {epi_MAIN_CUE_TRAFO, "epi_MAIN_CUE_TRAFO"},
     {epi_MAIN_CUE_IMAGE, "epi_MAIN_CUE_IMAGE"},
     {epi_TOOLKIT_IMAGE, "epi_TOOLKIT_IMAGE"},
     {epi_TOOLKIT_GRAPH, "epi_TOOLKIT_GRAPH"},
     {epi_TOOLKIT_BOUNDING_BOX, "epi_TOOLKIT_BOUNDING_BOX"},
     {epi_GABOR_CUE_DATA, "epi_GABOR_CUE_DATA"},
     {epi_MAIN_CUE_GRAPH, "epi_MAIN_CUE_GRAPH"},
     {epi_PROPERTY_LIST, "epi_PROPERTY_LIST"},
     {epi_DISP_COR_DATA, "epi_DISP_COR_DATA"},
     // Of older files.
     {epi_POSE_INFO, "epi_FACE_POSE_INFO"},
     {epi_UNUSED, "Unused"},
     {epi_MAIN_BYTE_IMAGE, "MainImage"},
     {epi_MAIN_BYTE_IMAGE, "MainByteImage"},
     {epi_MAIN_ROI_MAP, "MainROIMap"},
     {epi_AUDIO_BUFFER, "AudioBuffer"},
     {epi_MAIN_SPATIAL_GRAPH, "MainSpatialGraph"},
     {epi_MAIN_PLAIN_GRAPH, "MainPlainGraph"},
     {epi_MAIN_IMAGE_INFO, "MainImageInfo"},
     {epi_MAIN_POI_CLUSTER, "MainPoiCluster"},
     {epi_USER_DATA, "UserData"},
     {epi_USER1, "User1"},
     {epi_USER2, "User2"},
     {epi_USER3, "User3"},
     {epi_MAIN_CUE, "MainCue"},
     {epi_TEMP_IMAGE, "TempImage"},
     {epi_ALPHA_MASK, "AlphaMask"},
     {epi_SEGM_IMAGE, "SegmImage"},
     {epi_TEMP_IMAGE_INFO, "TempImageInfo"},
     {epi_IMAGE_TRAFO_OBJ_LIST, "ImageTrafoObjList"},
     {epi_IMAGE_TRAFO_DCR_OBJ_LIST, "ImageTrafoDCRObjList"},
     {epi_SPATIAL_GRAPH_OBJ_LIST, "SpatialGraphObjList"},
     {epi_TEMP_SPATIAL_GRAPH, "TempSpatialGraph"},
     {epi_AUX1_PLAIN_GRAPH, "Aux1PlainGraph"},
     {epi_AUX2_PLAIN_GRAPH, "Aux2PlainGraph"},
     {epi_AUX1_SPATIAL_GRAPH, "Aux1SpatialGraph"},
     {epi_AUX2_SPATIAL_GRAPH, "Aux2SpatialGraph"},
     {epi_MAIN_JET_ARR, "MainJetArr"},
     {epi_MAIN_COM_RESULT, "MainComResult"},
     {epi_MODALITY_LIST, "ModalityList"},
     {epi_MAIN_ROI, "MainRoi"},
     {epi_TEMP_POI_CLUSTER, "TempPoiCluster"},
     {epi_MAIN_CONF_ARR, "MainConfArr"},
     {epi_TEMP_CONF_ARR, "TempConfArr"},
     {epi_MAIN_SIZE_ARR, "MainSizeArr"},
     {epi_TEMP_SIZE_ARR, "TempSizeArr"},
     {epi_MAIN_IMAGE_TRAFO_DCR, "MainImageTrafoDcr"},
     {epi_TEMP_ALT, "TempAlt"}},
    "const char* epi_name( epi_DCRID dcrIdA ): unhandled type value '%u'",
    "epi_DCRID epi_dcrId( const char* nameA ): could not parse '%s'"};

// The numbers that files once had.
struct OldId {
  int32 number;
  epi_DCRID successor;
  const char* lostName = nullptr;  // Of what has no successor.
};

constexpr OldId kOldIds[] = {
    {0, epi_UNUSED},
    {256, epi_MAIN_BYTE_IMAGE},
    {257, epi_MAIN_BYTE_IMAGE},
    {258, epi_UNUSED, "epi_OLD_BEGIN_REGULAR_IO_DATA"},
    {261, epi_MAIN_ROI_MAP},
    {262, epi_AUDIO_BUFFER},
    {1024, epi_MAIN_SPATIAL_GRAPH},
    {1026, epi_MAIN_PLAIN_GRAPH},
    {2816, epi_MAIN_IMAGE_INFO},
    {6658, epi_MAIN_POI_CLUSTER},
    {6666, epi_USER_DATA},
    {6667, epi_USER1},
    {6668, epi_USER2},
    {6669, epi_USER3},
    {6670, epi_MAIN_CUE},
    {6671, epi_UNUSED, "epi_OLD_END_REGULAR_IO_DATA"},
    {6672, epi_UNUSED, "epi_OLD_MAIN_LEFT_BYTE_IMAGE"},
    {6673, epi_UNUSED, "epi_OLD_MAIN_RIGHT_BYTE_IMAGE"},
    {6674, epi_TEMP_IMAGE},
    {6675, epi_ALPHA_MASK},
    {6676, epi_SEGM_IMAGE},
    {6677, epi_TEMP_IMAGE_INFO},
    {6678, epi_IMAGE_TRAFO_OBJ_LIST},
    {6679, epi_IMAGE_TRAFO_DCR_OBJ_LIST},
    {6680, epi_SPATIAL_GRAPH_OBJ_LIST},
    {6681, epi_TEMP_SPATIAL_GRAPH},
    {6682, epi_AUX1_PLAIN_GRAPH},
    {6683, epi_AUX2_PLAIN_GRAPH},
    {6684, epi_AUX1_SPATIAL_GRAPH},
    {6685, epi_AUX2_SPATIAL_GRAPH},
    {6686, epi_MAIN_JET_ARR},
    {6687, epi_MAIN_COM_RESULT},
    {6688, epi_MODALITY_LIST},
    {6689, epi_MAIN_ROI},
    {6690, epi_TEMP_POI_CLUSTER},
    {6691, epi_MAIN_CONF_ARR},
    {6692, epi_TEMP_CONF_ARR},
    {6693, epi_MAIN_SIZE_ARR},
    {6694, epi_TEMP_SIZE_ARR},
    {6695, epi_MAIN_IMAGE_TRAFO_DCR},
    {6696, epi_TEMP_ALT}};

}  // namespace

const char* epi_name(epi_DCRID dcrIdA) { return kNames.name(dcrIdA); }

epi_DCRID epi_dcrId(const ebs_String& nameA) { return kNames.value(nameA); }

epi_DCRID epi_dcrIdOfOld(int32 oldDcrIdA) {
  for (const OldId& old : kOldIds) {
    if (old.number != oldDcrIdA) continue;
    if (old.lostName == nullptr) return old.successor;
    throw ert_Error(
        "epi_DCRID epi_dcrId( epi_OldDCRID idA ): cannot convert old dcr id "
        "value '%i' '%s'",
        oldDcrIdA, old.lostName);
  }
  throw ert_Error(
      "const char* epi_name( epi_OldDCRID oldDcrIdA ): unhandled type value "
      "'%lu'",
      static_cast<unsigned long>(oldDcrIdA));
}

esm_OutStream& operator<<(esm_OutStream& outA, epi_DCRID dcrIdA) {
  return kNames.write(outA, dcrIdA);
}

esm_InStream& operator>>(esm_InStream& inA, epi_DCRID& dcrIdA) {
  return kNames.read(inA, dcrIdA);
}

FACE_NAMESPACE_END
