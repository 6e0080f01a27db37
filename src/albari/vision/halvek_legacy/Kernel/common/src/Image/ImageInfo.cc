/*
 * Compares, writes and reads the record that accompanies an image. The stream has a text form with
 * a label before each value and a binary form with the bare values. Reading follows the order of
 * writing step by step, and the two forms differ in the order of their first fields. A new field
 * therefore needs a place in the comparison, in both branches of write and at the same position in
 * read.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImageInfo.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Field.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"

FACE_NAMESPACE_BEGIN

namespace {

// Counts in hundredths: 200 appears in text as 2.00. Reading refuses data with a higher number.
constexpr int32 kVersion = 200;

}  // namespace

ebs_Object& eim_ImageInfo::operator=(const ebs_Object& objectA) {
  // The conversion selects the memberwise assignment. With objectA itself this operator would call
  // itself again.
  return *this = ebs_convert<eim_ImageInfo>(objectA);
}

bool eim_ImageInfo::operator==(const ebs_Object& objectA) const {
  const auto* const info = ebs_cast<eim_ImageInfo>(objectA);
  // An object of another class is unequal, not an error. Of the time only the seconds count, and
  // the confidence may differ by a rounding error.
  return info != nullptr &&
         acquisitionTime.seconds == info->acquisitionTime.seconds &&
         id == info->id && sequenceNumber == info->sequenceNumber &&
         sequenceCounter == info->sequenceCounter &&
         imageNumber == info->imageNumber && boundingBox == info->boundingBox &&
         boundingPolygon == info->boundingPolygon &&
         cameraParam == info->cameraParam && imageTag == info->imageTag &&
         principalMatrix == info->principalMatrix &&
         ebs_almostEqual(confidence, info->confidence) &&
         backgroundSuppression == info->backgroundSuppression &&
         histogramEqualization == info->histogramEqualization;
}

esm_OutStream& eim_ImageInfo::write(esm_OutStream& outA) const {
  // The base class writes the class name, which comes before the version.
  ebs_Object::write(outA);
  const ebs_Version version(kVersion);
  if (!outA.isText()) {
    // Here the tag precedes the time, while the text form has the time first. read keeps both
    // orders.
    return outA << version << imageTag << acquisitionTime << id
                << sequenceNumber << sequenceCounter << imageNumber
                << boundingBox << boundingPolygon << cameraParam
                << principalMatrix << confidence << backgroundSuppression
                << histogramEqualization;
  }
  // The time and the camera end their last lines themselves.
  outA << "version = " << version << "\nacquisition time = " << acquisitionTime
       << "image tag =        ";
  // In text the tag ends with its line, so a line break inside it would turn its rest into the
  // next field. The replacement works on a temporary copy and leaves the member as it is.
  ebs_String(imageTag).replace("\n", " ").writeRaw(outA);
  return outA << "\nid =               " << id
              << "\nsequence number =  " << sequenceNumber
              << "\nsequence counter = " << sequenceCounter
              << "\nimage number =     " << imageNumber << "\nbounding box:\n"
              << boundingBox << "\nbounding polygon =\n"
              << boundingPolygon << "\ncamera param:\n"
              << cameraParam << "principal matrix:\n"
              << principalMatrix << "\nconfidence =  " << confidence
              << "\nbackground suppression =  " << backgroundSuppression
              << "\nhistogram equalization =  " << histogramEqualization
              << "\n";
}

esm_InStream& eim_ImageInfo::read(esm_InStream& inA) {
  ebs_Object::read(inA);
  ebs_Version version;
  ebs_readField(inA, "version =", version);
  // Must come before the other fields, so that a newer layout is not read as this one.
  ebs_Version(kVersion).checkNewer(version, classId());
  if (inA.isText()) {
    ebs_readField(inA, "acquisition time =", acquisitionTime);
    inA.expect("image tag =");
    // Drops the blanks with which write lines up the values.
    inA.skipSpaces();
    imageTag.readLine(inA);
  } else {
    inA >> imageTag >> acquisitionTime;
  }
  // From here on both forms have the same order. The labels must match those in write, or text can
  // no longer be read.
  ebs_readField(inA, "id =", id);
  ebs_readField(inA, "sequence number =", sequenceNumber);
  ebs_readField(inA, "sequence counter =", sequenceCounter);
  ebs_readField(inA, "image number =", imageNumber);
  ebs_readField(inA, "bounding box:", boundingBox);
  ebs_readField(inA, "bounding polygon =", boundingPolygon);
  ebs_readField(inA, "camera param:", cameraParam);
  ebs_readField(inA, "principal matrix:", principalMatrix);
  ebs_readField(inA, "confidence =", confidence);
  ebs_readField(inA, "background suppression =", backgroundSuppression);
  ebs_readField(inA, "histogram equalization =", histogramEqualization);
  return inA;
}

// The numbers, the box, the camera and the matrix stay, so the record is not back to its defaults.
void eim_ImageInfo::free() {
  imageTag.clear();
  boundingPolygon.clear();
}

FACE_NAMESPACE_END
