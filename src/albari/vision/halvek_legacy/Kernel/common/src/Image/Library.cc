/*
 * Registers the classes of this folder under the name "eim" and creates their objects from class
 * numbers. eim_initLib() hands eim_create() to the registry, so both have to agree with the
 * catalogue's table of that name.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Library.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/AbsPhaseImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/BoundaryExtractor.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ComplexImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/HistEqualization.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImageInfo.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/IntImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PyramidalImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/SegmLCByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Sep2DConvolution.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ShortImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/StereoImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ToneDownBckSpp.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Library.h"

FACE_NAMESPACE_BEGIN

void eim_initLib() {
  // Static, so that all calls share it and the registration runs once, however often the library
  // is set up.
  static ebs_Once once;
  once.run([] {
    // The folders that this one builds on come first, so that their classes are known by the time
    // the image classes are.
    ets_initLib();
    egr_initLib();
    ebs_registerCatalogued("eim", &eim_create);
  });
}

// One class a line.
ebs_Object* eim_create(uint32 classIdA) {
  // Picks the class whose number is classIdA and raises if none has it. A class that is in the
  // catalogue but not in this list, such as eim_Image, has a number and a name but cannot be
  // created. A new class therefore needs a line here.
  return ebs_createOneOf<     //
      eim_AbsPhaseImage,      //
      eim_BoundaryExtractor,  //
      eim_ByteImage,          //
      eim_Camera,             //
      eim_ComplexImage,       //
      eim_FloatImage,         //
      eim_HistEqualization,   //
      eim_ImageInfo,          //
      eim_IntImage,           //
      eim_PyramidalImage,     //
      eim_RGBByteImage,       //
      eim_SegmLCByteImage,    //
      eim_Sep2DConvolution,   //
      eim_ShortImage,         //
      eim_StereoImage,        //
      eim_ToneDownBckSpp,     //
      eim_UVByteImage>("eim_create", classIdA);
}

FACE_NAMESPACE_END
