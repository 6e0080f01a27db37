/*
 * Makes an object from a class number, for all classes of this library. It is the function that
 * egc_initLib() registers, and it is defined apart from it, so that a build with fewer classes can
 * link another one. All headers are needed here because each class has to be complete to be
 * created.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/CompactCueArrRelator.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/DispRelator.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/Graph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/Library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/TrainParam.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/Transforms.h"

FACE_NAMESPACE_BEGIN

// One class a line.
ebs_Object* egc_create(uint32 classIdA) {
  // A class that is missing from this list cannot be created by its number, so a new one has to be
  // added here as well as to the class table. The names are in byte order, with capitals before
  // small letters, which is why egc_APh comes before egc_Abs. The empty comments keep a formatter
  // from joining the lines.
  return ebs_createOneOf<           //
      egc_APhBunchCue,              //
      egc_APhBunchCueArr,           //
      egc_APhBunchGraph,            //
      egc_APhCompactCueArr,         //
      egc_APhCompactCueArrRelator,  //
      egc_APhCue,                   //
      egc_APhHomCueArr,             //
      egc_APhHomCueImg,             //
      egc_APhHomTrf,                //
      egc_APhPyrCueImg,             //
      egc_APhPyrTrf,                //
      egc_APhReducedCueArr,         //
      egc_APhSpcCueImg,             //
      egc_APhSpcTrf,                //
      egc_AbsCue,                   //
      egc_AbsHomCueArr,             //
      egc_AbsHomCueImg,             //
      egc_AbsHomTrf,                //
      egc_AbsNetCue,                //
      egc_AbsNetCueArr,             //
      egc_AbsNetGraph,              //
      egc_AbsPyrCueImg,             //
      egc_AbsPyrTrf,                //
      egc_DispCueArrThrRelator,     //
      egc_DispCueArrThrWgtRelator,  //
      egc_DispGraphImageRelator,    //
      egc_FrqKernel,                //
      egc_FrqTrafo,                 //
      egc_GaborParam,               //
      egc_NetGraphTrainParam,       //
      egc_NetIntegrator,            //
      egc_SpcKernel,                //
      egc_SpcTrafo,                 //
      egc_TrainDataParam>("egc_create", classIdA);
}

FACE_NAMESPACE_END
