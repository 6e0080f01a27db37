/*
 * Looks up jets in an image that has one for each pixel. A place is rounded to a pixel and wrapped
 * around the borders to give an index into the array of jets. Magnitudes are handed out as they
 * are, while phases are turned by the rest that rounding left. The magnitudes for a whole cluster
 * are gathered one place after the other.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/HomCueImg.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"

FACE_NAMESPACE_BEGIN

template <typename Self, typename Arr>
esm_InStream& egc_TmplHomCueImg<Self, Arr>::read(esm_InStream& inA) {
  Self image;
  // Names the base class, as a plain read() would call this override again.
  image.ebs_TmplRecord<Self, evc_CueImage>::read(inA);
  if (image.widthE < 0 || image.heightE < 0 ||
      int64{image.widthE} * image.heightE != image.cueArrE.size()) {
    inA.raiseParseError("%i jets do not fill %i x %i pixels",
                        image.cueArrE.size(), image.widthE, image.heightE);
  }
  static_cast<Self&>(*this) = image;
  return inA;
}

template <typename Self, typename Arr>
void egc_TmplHomCueImg<Self, Arr>::init(int32 widthA, int32 heightA,
                                        const egc_GaborParam& gaborParamA) {
  cueArrE.init(widthA * heightA, gaborParamA);
  // Set after the array, so that the old width and height still fit the old jets if the array
  // raises for its range.
  widthE = widthA;
  heightE = heightA;
}

template <typename Self, typename Arr>
int32 egc_TmplHomCueImg<Self, Arr>::nearestIndex(float xA, float yA) const {
  if (cueArrE.size() == 0) {
    throw ert_Error("%s: there is no image", Self::staticClassId().name);
  }
  // The remainder keeps the sign of the place. With 10 x 5 pixels, (-1, 12) leaves x = -1 and y =
  // 2; x then becomes 9, and the index is 2 * 10 + 9 = 29.
  const int32 x = ebs_roundToInt32(xA) % widthE;
  const int32 y = ebs_roundToInt32(yA) % heightE;
  return (y < 0 ? y + heightE : y) * widthE + (x < 0 ? x + widthE : x);
}

template class egc_TmplHomCueImg<egc_AbsHomCueImg, egc_AbsHomCueArr>;
template class egc_TmplHomCueImg<egc_APhHomCueImg, egc_APhHomCueArr>;

bool egc_AbsHomCueImg::isCueClass(const ebs_ClassId& classIdA) const {
  return classIdA.isDerivedFrom(egc_AbsCue::staticClassId());
}

evc_CueCollection& egc_AbsHomCueImg::extractCues(
    const ege_Cluster2D& clusterA, evc_CueCollection& outCueCollectionA) const {
  return egc_extractAbsCues(*this, gaborParam(), clusterA, outCueCollectionA);
}

const egc_APhCue& egc_APhHomCueImg::cue(float xA, float yA) const {
  const egc_APhCue& nearest = cueArrE.cue(nearestIndex(xA, yA));
  // Taken from the place before wrapping, which gives the same offset: at x = -0.75 and width 10,
  // pixel 9 is nearest and dx is 0.25.
  const float dx = xA - static_cast<float>(ebs_roundToInt32(xA));
  const float dy = yA - static_cast<float>(ebs_roundToInt32(yA));
  if (dx == 0 && dy == 0) return nearest;
  cueE = nearest;
  for (int32 i = 0; i < cueE.size(); ++i) {
    const ets_Float2DVec& k = gaborParam().k(i);
    // y points down in the image but up in k, hence the minus. Magnitudes stay those of the
    // nearest pixel.
    cueE.components[i].phase += ebs_Phase::fromRadians(dx * k.x - dy * k.y);
  }
  return cueE;
}

bool egc_APhHomCueImg::isCueClass(const ebs_ClassId& classIdA) const {
  return classIdA.isDerivedFrom(egc_APhCue::staticClassId());
}

evc_CueCollection& egc_APhHomCueImg::extractCues(const ege_Cluster2D&,
                                                 evc_CueCollection&) const {
  throw ert_NotImplementedError(
      "evc_CueCollection& egc_APhHomCueImg::extractCues( const ege_Cluster2D& "
      "clusterA, evc_CueCollection& outCueCollectionA ) const: function is not "
      "implemented");
}

evc_CueCollection& egc_extractAbsCues(const evc_CueImage& cueImageA,
                                      const egc_GaborParam& gaborParamA,
                                      const ege_Cluster2D& clusterA,
                                      evc_CueCollection& outCueCollectionA) {
  auto* const jets = ebs_cast<egc_AbsHomCueArr>(outCueCollectionA);
  if (jets == nullptr) {
    throw ert_Error(
        "evc_CueCollection& extractCues( const ege_Cluster2D& clusterA, "
        "evc_CueCollection& outCueCollectionA ) const: cannot store cues in "
        "'%s'",
        outCueCollectionA.classId().name);
  }
  jets->init(clusterA.size(), gaborParamA);
  for (int32 i = 0; i < clusterA.size(); ++i) {
    // The cast does not test the class, so cueImageA must give egc_AbsCue jets, made with the
    // wavelets of gaborParamA.
    jets->setCue(i, static_cast<const egc_AbsCue&>(cueImageA.cue(clusterA[i])));
  }
  return outCueCollectionA;
}

FACE_NAMESPACE_END
