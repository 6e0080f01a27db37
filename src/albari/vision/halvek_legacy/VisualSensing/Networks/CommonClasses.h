/*
 * Holds the list of network classes that can be created from a class ID in every build, as one
 * function template. A build calls it with its own classes as template arguments, and these are
 * put in front of the common ones before the whole list goes to ebs_createOneOf. As a template it
 * can be defined in a header that several sources include.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_COMMONCLASSES_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_COMMONCLASSES_H_

#include "albari/vision/halvek_legacy/VisualSensing/Networks/Int8NetDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/NetStack.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/PlainLayer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/SampleTracer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/TileTracer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/TracerSequence.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/WeightedLayer.h"

FACE_NAMESPACE_BEGIN

// Creates the classes that both builds have, and these. One class a line.
template <typename... Others>
ebs_Object* vin_createCommonOr(uint32 classIdA) {
  // Others may be empty, which leaves just the common classes. A class that is in neither list is
  // not offered for creation here, so a new one needs its line as well as the include that defines
  // it. The empty comments at the ends of the lines keep a formatter from joining them.
  return ebs_createOneOf<              //
      Others...,                       //
      vin_BiasedFermiLayer,            //
      vin_BiasedTanhInt8Layer,         //
      vin_BiasedTanhLayer,             //
      vin_BundledConvInt8Layer,        //
      vin_BundledConvLayer,            //
      vin_BundledConvPoolFwdLayer,     //
      vin_BundledConvPoolInt8Layer,    //
      vin_BundledMaxPoolInt8Layer,     //
      vin_BundledMaxPoolLayer,         //
      vin_BundledNormInt8Layer,        //
      vin_BundledNormLayer,            //
      vin_ClinActInt8Layer,            //
      vin_ClinActLayer,                //
      vin_FullInt8Layer,               //
      vin_FullLayer,                   //
      vin_HmsTileMergeScanInt8Tracer,  //
      vin_HmsTracer,                   //
      vin_Image,                       //
      vin_ImageArr,                    //
      vin_ImageSize,                   //
      vin_Int8Image,                   //
      vin_Int8ImageArr,                //
      vin_Int8NetDetector,             //
      vin_Int8NetStack,                //
      vin_NetStack,                    //
      vin_NetTracer,                   //
      vin_Region,                      //
      vin_RlinActInt8Layer,            //
      vin_RlinActLayer,                //
      vin_TanhInt8Layer,               //
      vin_TanhLayer,                   //
      vin_TileMergeScanInt8Tracer,     //
      vin_TileMergeScanTracer,         //
      vin_TracerSequence>("vin_create", classIdA);
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_COMMONCLASSES_H_
