/*
 * Makes the classifier objects of this library by class id: vcl_create hands the id to
 * ebs_createOneOf, with the five classes it may choose from. TrackerClasses.cc defines the same
 * function without classes, so a program can link just one of them.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/BinClassifierModule.h"
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/BinSwitch.h"
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/MultiBinClassifier.h"
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/MultiClassifierModule.h"
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/ScorerModule.h"

FACE_NAMESPACE_BEGIN

// One class a line.
ebs_Object* vcl_create(uint32 classIdA) {
  return ebs_createOneOf<         //
      vcl_BinClassifierModule,    //
      vcl_BinSwitch,              //
      vcl_MultiBinClassifier,     //
      vcl_MultiClassifierModule,  //
      vcl_ScorerModule>("vcl_create", classIdA);
}

FACE_NAMESPACE_END
