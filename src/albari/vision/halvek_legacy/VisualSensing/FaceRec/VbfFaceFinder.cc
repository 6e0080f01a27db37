#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/VbfFaceFinder.h"

#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/FinderCommands.h"

FACE_NAMESPACE_BEGIN

namespace {

using Finder = vfr_VbfFaceFinder;

constexpr vde_Command<Finder> kCommands[] = {
    {"set range", nullptr, &vfr_setRange},
    {"set roll", nullptr, &vfr_setRoll},
    {"set roll step range", nullptr, &vfr_setRollStepRange},
};

}  // namespace

const vde_Command<Finder>* vfr_VbfFaceFinder::findCommand(
    const ebs_String& nameA) const {
  return vde_findCommand(kCommands, *this, nameA);
}

void vfr_VbfFaceFinder::inProcess() {
  constexpr char kFunction[] = "void vfr_VbfFaceFinder::inProcess() const";
  if (!detector.ptr) throw ert_Error("%s:\ndetector is missing", kFunction);
  if (ebs_cast<vbf_Detector>(*detector.ptr) == nullptr) {
    throw ert_Error(
        "%s:\nincorrect detector attached (%s); must inherit vbf_Detector\nYou "
        "might want to use vfr_VdeFaceFinder instead of this class\n",
        kFunction, detector.ptr->classId().name);
  }
  queueE.frame.takeAll(commonDCR());
  const auto& image = commonDCR().object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE);
  vde_DetInfoArr found;
  if (rolls.steps > 0) {
    found = vfr_findRolled(
        image, rolls, worker().width(), worker().height(),
        [&](const eim_ByteImage& turnedA, vde_DetInfoArr& facesA) {
          findUpright(turnedA, facesA);
        });
  } else {
    findUpright(image, found);
  }
  queueE.fill(vfr_sortedFaces(found));
}

void vfr_VbfFaceFinder::findUpright(const eim_ByteImage& imageA,
                                    vde_DetInfoArr& facesA) {
  ets_Float3DVecArr ulsArr;
  ebs_FloatArr activities;
  worker().process(imageA, ulsArr, activities);
  for (int32 i = 0; i < ulsArr.size(); ++i) {
    facesA.append(vde_DetInfo(ulsArr[i], activities[i]));
  }
}

void vfr_VbfFaceFinder::outProcess() {
  const vde_DetInfo* const face = queueE.next();
  if (face == nullptr) {
    commonDCR().setTopFlag(false);
    return;
  }
  const int32 width = worker().width();
  const int32 height = worker().height();
  commonDCR() = queueE.result(
      *face, vfr_placedGraph(worker().refGraph(), *face, width, height), width,
      height);
}

FACE_NAMESPACE_END
