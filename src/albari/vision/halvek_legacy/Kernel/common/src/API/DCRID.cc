#include "albari/vision/halvek_legacy/Kernel/common/src/API/DCRID.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"

FACE_NAMESPACE_BEGIN

namespace {

// In the order of the ids.
constexpr const char* kNames[] = {"epi_UNUSED",
                                  "epi_MAIN_BYTE_IMAGE",
                                  "epi_MAIN_UV_IMAGE",
                                  "epi_MAIN_IMAGE_INFO",
                                  "epi_MAIN_ROI_MAP",
                                  "epi_MAIN_SPATIAL_GRAPH",
                                  "epi_MAIN_PLAIN_GRAPH",
                                  "epi_MAIN_POI_CLUSTER",
                                  "epi_USER_DATA",
                                  "epi_USER1",
                                  "epi_USER2",
                                  "epi_USER3",
                                  "epi_MAIN_CUE",
                                  "epi_AUDIO_BUFFER",
                                  "epi_IMAGE_TAG",
                                  "epi_MUG_SHOT",
                                  "epi_MAIN_VISUAL_CUE",
                                  "epi_IMAGE_ID",
                                  "epi_CONFIDENCE",
                                  "epi_ACQUISITION_TIME",
                                  "epi_GRAPH_LIST",
                                  "epi_POSE_INFO",
                                  "epi_CLASS_INFO",
                                  "epi_TRACK_ID",
                                  "epi_PRE_CUE",
                                  "epi_CLASS_TYPE",
                                  "epi_CLASS_VALUE",
                                  "epi_AGE",
                                  "epi_LIGHT_INFO",
                                  "epi_LM_ID",
                                  "epi_ATTRIBUTES",
                                  "epi_SURFACE_GRAPH"};
constexpr const char* kTemporaryNames[] = {"epi_TEMPORARY_TYPES",
                                           "epi_TEMP_IMAGE",
                                           "epi_ALPHA_MASK",
                                           "epi_SEGM_IMAGE",
                                           "epi_TEMP_IMAGE_INFO",
                                           "epi_IMAGE_TRAFO_OBJ_LIST",
                                           "epi_IMAGE_TRAFO_DCR_OBJ_LIST",
                                           "epi_SPATIAL_GRAPH_OBJ_LIST",
                                           "epi_TEMP_SPATIAL_GRAPH",
                                           "epi_AUX1_PLAIN_GRAPH",
                                           "epi_AUX2_PLAIN_GRAPH",
                                           "epi_AUX1_SPATIAL_GRAPH",
                                           "epi_AUX2_SPATIAL_GRAPH",
                                           "epi_MAIN_JET_ARR",
                                           "epi_MAIN_COM_RESULT",
                                           "epi_MODALITY_LIST",
                                           "epi_MAIN_ROI",
                                           "epi_TEMP_POI_CLUSTER",
                                           "epi_MAIN_CONF_ARR",
                                           "epi_TEMP_CONF_ARR",
                                           "epi_MAIN_SIZE_ARR",
                                           "epi_TEMP_SIZE_ARR",
                                           "epi_MAIN_IMAGE_TRAFO_DCR",
                                           "epi_TEMP_ALT",
                                           "epi_SCALED_BYTE_IMAGE",
                                           "epi_SCALED_SPATIAL_GRAPH",
                                           "epi_SCALED_POI_CLUSTER",
                                           "epi_SCALE_ALT",
                                           "epi_MAIN_CUE_TRAFO",
                                           "epi_MAIN_CUE_IMAGE",
                                           "epi_TOOLKIT_IMAGE",
                                           "epi_TOOLKIT_GRAPH",
                                           "epi_TOOLKIT_BOUNDING_BOX",
                                           "epi_GABOR_CUE_DATA",
                                           "epi_MAIN_CUE_GRAPH",
                                           "epi_PROPERTY_LIST",
                                           "epi_DISP_COR_DATA"};
constexpr int32 kCount = sizeof(kNames) / sizeof(kNames[0]);
constexpr int32 kTemporaryCount = sizeof(kTemporaryNames) / sizeof(kNames[0]);
static_assert(epi_UNUSED + kCount == epi_SURFACE_GRAPH + 1);
static_assert(epi_TEMPORARY_TYPES + kTemporaryCount == epi_DISP_COR_DATA + 1);

// The numbers and the short names that files once had.
struct OldId {
  int32 number;
  const char* name;
  epi_DCRID successor;
  const char* shortName;  // Null if there is no successor.
};

constexpr OldId kOldIds[] = {
    {0, "epi_OLD_UNUSED", epi_UNUSED, "Unused"},
    {256, "epi_OLD_MAIN_IMAGE", epi_MAIN_BYTE_IMAGE, "MainImage"},
    {257, "epi_OLD_MAIN_BYTE_IMAGE", epi_MAIN_BYTE_IMAGE, "MainByteImage"},
    {258, "epi_OLD_BEGIN_REGULAR_IO_DATA", epi_UNUSED, nullptr},
    {261, "epi_OLD_MAIN_ROI_MAP", epi_MAIN_ROI_MAP, "MainROIMap"},
    {262, "epi_OLD_AUDIO_BUFFER", epi_AUDIO_BUFFER, "AudioBuffer"},
    {1024, "epi_OLD_MAIN_SPATIAL_GRAPH", epi_MAIN_SPATIAL_GRAPH,
     "MainSpatialGraph"},
    {1026, "epi_OLD_MAIN_PLAIN_GRAPH", epi_MAIN_PLAIN_GRAPH, "MainPlainGraph"},
    {2816, "epi_OLD_MAIN_IMAGE_INFO", epi_MAIN_IMAGE_INFO, "MainImageInfo"},
    {6658, "epi_OLD_MAIN_POI_CLUSTER", epi_MAIN_POI_CLUSTER, "MainPoiCluster"},
    {6666, "epi_OLD_USER_DATA", epi_USER_DATA, "UserData"},
    {6667, "epi_OLD_USER1", epi_USER1, "User1"},
    {6668, "epi_OLD_USER2", epi_USER2, "User2"},
    {6669, "epi_OLD_USER3", epi_USER3, "User3"},
    {6670, "epi_OLD_MAIN_CUE", epi_MAIN_CUE, "MainCue"},
    {6671, "epi_OLD_END_REGULAR_IO_DATA", epi_UNUSED, nullptr},
    {6672, "epi_OLD_MAIN_LEFT_BYTE_IMAGE", epi_UNUSED, nullptr},
    {6673, "epi_OLD_MAIN_RIGHT_BYTE_IMAGE", epi_UNUSED, nullptr},
    {6674, "epi_OLD_TEMP_IMAGE", epi_TEMP_IMAGE, "TempImage"},
    {6675, "epi_OLD_ALPHA_MASK", epi_ALPHA_MASK, "AlphaMask"},
    {6676, "epi_OLD_SEGM_IMAGE", epi_SEGM_IMAGE, "SegmImage"},
    {6677, "epi_OLD_TEMP_IMAGE_INFO", epi_TEMP_IMAGE_INFO, "TempImageInfo"},
    {6678, "epi_OLD_IMAGE_TRAFO_OBJ_LIST", epi_IMAGE_TRAFO_OBJ_LIST,
     "ImageTrafoObjList"},
    {6679, "epi_OLD_IMAGE_TRAFO_DCR_OBJ_LIST", epi_IMAGE_TRAFO_DCR_OBJ_LIST,
     "ImageTrafoDCRObjList"},
    {6680, "epi_OLD_SPATIAL_GRAPH_OBJ_LIST", epi_SPATIAL_GRAPH_OBJ_LIST,
     "SpatialGraphObjList"},
    {6681, "epi_OLD_TEMP_SPATIAL_GRAPH", epi_TEMP_SPATIAL_GRAPH,
     "TempSpatialGraph"},
    {6682, "epi_OLD_AUX1_PLAIN_GRAPH", epi_AUX1_PLAIN_GRAPH, "Aux1PlainGraph"},
    {6683, "epi_OLD_AUX2_PLAIN_GRAPH", epi_AUX2_PLAIN_GRAPH, "Aux2PlainGraph"},
    {6684, "epi_OLD_AUX1_SPATIAL_GRAPH", epi_AUX1_SPATIAL_GRAPH,
     "Aux1SpatialGraph"},
    {6685, "epi_OLD_AUX2_SPATIAL_GRAPH", epi_AUX2_SPATIAL_GRAPH,
     "Aux2SpatialGraph"},
    {6686, "epi_OLD_MAIN_JET_ARR", epi_MAIN_JET_ARR, "MainJetArr"},
    {6687, "epi_OLD_MAIN_COM_RESULT", epi_MAIN_COM_RESULT, "MainComResult"},
    {6688, "epi_OLD_MODALITY_LIST", epi_MODALITY_LIST, "ModalityList"},
    {6689, "epi_OLD_MAIN_ROI", epi_MAIN_ROI, "MainRoi"},
    {6690, "epi_OLD_TEMP_POI_CLUSTER", epi_TEMP_POI_CLUSTER, "TempPoiCluster"},
    {6691, "epi_OLD_MAIN_CONF_ARR", epi_MAIN_CONF_ARR, "MainConfArr"},
    {6692, "epi_OLD_TEMP_CONF_ARR", epi_TEMP_CONF_ARR, "TempConfArr"},
    {6693, "epi_OLD_MAIN_SIZE_ARR", epi_MAIN_SIZE_ARR, "MainSizeArr"},
    {6694, "epi_OLD_TEMP_SIZE_ARR", epi_TEMP_SIZE_ARR, "TempSizeArr"},
    {6695, "epi_OLD_MAIN_IMAGE_TRAFO_DCR", epi_MAIN_IMAGE_TRAFO_DCR,
     "MainImageTrafoDcr"},
    {6696, "epi_OLD_TEMP_ALT", epi_TEMP_ALT, "TempAlt"},
};

const char* findName(int32 dcrIdA) {
  if (dcrIdA >= epi_UNUSED && dcrIdA < epi_UNUSED + kCount) {
    return kNames[dcrIdA - epi_UNUSED];
  }
  if (dcrIdA >= epi_TEMPORARY_TYPES &&
      dcrIdA < epi_TEMPORARY_TYPES + kTemporaryCount) {
    return kTemporaryNames[dcrIdA - epi_TEMPORARY_TYPES];
  }
  return nullptr;
}

}  // namespace

const char* epi_name(epi_DCRID dcrIdA) {
  const char* const name = findName(dcrIdA);
  if (name == nullptr) {
    throw ert_Error(
        "const char* epi_name( epi_DCRID dcrIdA ): unhandled type value '%lu'",
        static_cast<unsigned long>(dcrIdA));
  }
  return name;
}

epi_DCRID epi_dcrId(const ebs_String& nameA) {
  for (int32 i = 0; i < kCount; ++i) {
    if (nameA == kNames[i]) return static_cast<epi_DCRID>(epi_UNUSED + i);
  }
  for (int32 i = 0; i < kTemporaryCount; ++i) {
    if (nameA == kTemporaryNames[i]) {
      return static_cast<epi_DCRID>(epi_TEMPORARY_TYPES + i);
    }
  }
  if (nameA == "epi_FACE_POSE_INFO") return epi_POSE_INFO;
  for (const OldId& old : kOldIds) {
    if (old.shortName != nullptr && nameA == old.shortName) {
      return old.successor;
    }
  }
  throw ert_Error(
      "epi_DCRID epi_dcrId( const char* nameA ): could not parse '%s'",
      nameA.c_str());
}

epi_DCRID epi_dcrIdOfOld(int32 oldDcrIdA) {
  for (const OldId& old : kOldIds) {
    if (old.number != oldDcrIdA) continue;
    if (old.shortName != nullptr) return old.successor;
    throw ert_Error(
        "epi_DCRID epi_dcrId( epi_OldDCRID idA ): cannot convert old dcr id "
        "value '%i' '%s'",
        oldDcrIdA, old.name);
  }
  throw ert_Error(
      "const char* epi_name( epi_OldDCRID oldDcrIdA ): unhandled type value "
      "'%lu'",
      static_cast<unsigned long>(oldDcrIdA));
}

esm_OutStream& operator<<(esm_OutStream& outA, epi_DCRID dcrIdA) {
  return outA.isText() ? outA << epi_name(dcrIdA)
                       : outA << static_cast<int32>(dcrIdA);
}

esm_InStream& operator>>(esm_InStream& inA, epi_DCRID& dcrIdA) {
  if (!inA.isText()) {
    int32 number;
    inA >> number;
    dcrIdA = static_cast<epi_DCRID>(number);
    return inA;
  }
  ebs_String name;
  name.readToken(inA);
  dcrIdA = epi_dcrId(name);
  return inA;
}

FACE_NAMESPACE_END
