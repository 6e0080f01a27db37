/*
 * Makes the classes of this library known to the catalogue by which objects are created from their
 * class ids. vpf_initLib() registers vpf_create() for the prefix "vpf", and vpf_create() then
 * picks the class that belongs to an id.
 */
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/Library.h"

#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/CompactRectFeature.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/EigenShapeMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/LocalDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/PixelFeature.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/PyramidSatDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/SatFeature.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/ScanDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/Sequence.h"

FACE_NAMESPACE_BEGIN

void vpf_initLib() {
  static ebs_Once once;
  // However often vpf_initLib() is called, this runs a single time. The library it builds on is
  // set up first.
  once.run([] {
    vbf_initLib();
    ebs_registerCatalogued("vpf", &vpf_create);
  });
}

// One class a line.
ebs_Object* vpf_create(uint32 classIdA) {
  // A class that is to be created by its id has to stand in this list, since vpf_create()
  // considers no others. The empty comments keep the formatter from joining the lines.
  return ebs_createOneOf<      //
      vpf_CompactRectFeature,  //
      vpf_EigenShapeMap,       //
      vpf_FourierFeature,      //
      vpf_GlpFeature,          //
      vpf_LocalDetector,       //
      vpf_LocalScanner,        //
      vpf_LogisticFeature,     //
      vpf_NdpFeature,          //
      vpf_PixelFeature,        //
      vpf_PoseFeature,         //
      vpf_PyramidSatDetector,  //
      vpf_PyramidSatFeature,   //
      vpf_RectFeature,         //
      vpf_RollEstimator,       //
      vpf_Sample,              //
      vpf_SatDetector,         //
      vpf_SatFeature,          //
      vpf_SatScanner,          //
      vpf_ScanDetector,        //
      vpf_Scanner,             //
      vpf_Sequence>("vpf_create", classIdA);
}

FACE_NAMESPACE_END
