#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_PRECUEMODE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_PRECUEMODE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/CommonDCR.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/PreCue.h"

FACE_NAMESPACE_BEGIN

// Converters make templates of faces in pictures. They can also do only half of
// the work and pack the face as a pre-cue, or go on from there:
//
//   module.execute("set pretemplate mode", "out");
//
// What the modules that can do so have in common follows. Signatures are for
// errors.
enum vcv_PreCueMode : int32 {
  vcv_PRE_CUE_OFF = 0,      // To a template, from whatever there is.
  vcv_PRE_CUE_OUT = 1,      // To a pre-cue.
  vcv_PRE_CUE_IN = 2,       // From a pre-cue to a template.
  vcv_PRE_CUE_RESTORE = 3,  // From a pre-cue to a picture and landmarks.
};

// The mode that the argument of the command names. Other words raise, and the
// error says which were expected.
vcv_PreCueMode vcv_preCueMode(const ebs_String& commandA, const void* argumentA,
                              const char* expectedA, const char* signatureA);

// The pre-cue to start from. Null if it is the picture in the carrier. Raises
// if there is neither.
const evc_PreCue* vcv_preCueToUnpack(const epi_CommonDCR& carrierA, int32 modeA,
                                     const char* signatureA);
// A new carrier with the picture and the landmarks.
epi_CommonDCR vcv_unpack(const evc_PreCue& preCueA);

// Leave the carrier with nothing but a pre-cue of the face, or with nothing but
// its picture and landmarks. What else was found out stays.
void vcv_pack(const epi_CommonDCR& faceA, const ebs_ObjectRef& creatorA,
              int32 templateIdA, epi_CommonDCR& carrierA,
              const char* signatureA);
void vcv_restore(epi_CommonDCR& faceA, epi_CommonDCR& carrierA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_PRECUEMODE_H_
