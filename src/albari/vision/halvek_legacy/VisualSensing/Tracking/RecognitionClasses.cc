/*
 * Makes an object of one of the listed tracking classes, chosen by the number of its class id.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/FastTracker.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/GaborFlow.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/MultiTracker.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/PoseFilter.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/ScalarFilter.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/ScanRevisor.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/StdTrack.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/StdTracker.h"

FACE_NAMESPACE_BEGIN

// One class a line.
ebs_Object* vtr_create(uint32 classIdA) {
  // Interfaces such as vtr_Revisor and vtr_ScalarFilter have pure virtual methods and cannot stand
  // here. A new class that is to be made from its id needs a line in this list and its header
  // above, as its full definition must be known.
  return ebs_createOneOf<      //
      vtr_FastTracker,         //
      vtr_GaborFlow,           //
      vtr_KalmanScalarFilter,  //
      vtr_MultiTracker,        //
      vtr_Range,               //
      vtr_RigidFilter,         //
      vtr_RigidPlanarFilter,   //
      vtr_ScanRevisor,         //
      vtr_StdTrack,            //
      vtr_StdTracker>("vtr_create", classIdA);
}

FACE_NAMESPACE_END
