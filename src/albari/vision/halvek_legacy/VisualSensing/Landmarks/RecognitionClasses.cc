/*
 * Maps a numeric class id to an object of one of the classes listed here, and returns it through
 * the common base ebs_Object. The list is a set of template arguments, so which classes can be
 * chosen is settled at compile time, and the id alone selects among them at run time.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/AdvancedDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/AngleMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/BinClassifier.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/ChannelDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/CompactFeature.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/LocalDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/LocalTopologyLayer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/MclRegSclMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/MultiClassifier.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/PatchImageTrafo.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/SelectiveGraphMerger.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Sequence.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/SingleLocalDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/TiledDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/TracerRevisor.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Tree.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/TwoPointPoseEstimator.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/WayPoint.h"

FACE_NAMESPACE_BEGIN

// One class a line.
ebs_Object* vlf_create(uint32 classIdA) {
  return ebs_createOneOf<              //
      vlf_AdvancedDetector,            //
      vlf_AngleMap,                    //
      vlf_BinClassifier,               //
      vlf_BinSymClassifier,            //
      vlf_Branch,                      //
      vlf_ChannelArr,                  //
      vlf_ChannelDetector,             //
      vlf_CompactQuadFeature,          //
      vlf_CompactRectFeature,          //
      vlf_CompactWaveFeature,          //
      vlf_Hit,                         //
      vlf_HitLogger,                   //
      vlf_LocalDetector,               //
      vlf_LocalTopologyLayer,          //
      vlf_LocalTopologyLayerDetector,  //
      vlf_MclRegSclMap,                //
      vlf_MultiClassifier,             //
      vlf_Opinion,                     //
      vlf_Patch,                       //
      vlf_PatchImageTrafo,             //
      vlf_PatchSize,                   //
      vlf_SelectiveGraphMerger,        //
      vlf_Sequence,                    //
      vlf_SingleLocalDetector,         //
      vlf_Specs,                       //
      vlf_TiledDetector,               //
      vlf_TracerRevisor,               //
      vlf_Tree,                        //
      vlf_TwoPointPoseEstimator,       //
      vlf_WayPoint>("vlf_create", classIdA);
}

FACE_NAMESPACE_END
