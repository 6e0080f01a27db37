/*
 * Turns the picture of a face into a vector and a confidence. The face is first aligned with the
 * reference graph, which also gives the centres of the patches. One walk over half of each patch's
 * spectrum then collects the band for the vector and feeds the profile of the whole picture. After
 * the last patch, the vector is normalized and mapped, and the profile is compared with the
 * expected one to get the confidence. The size of the band is counted by the same walk, so it
 * agrees with what each patch adds.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/HighResFeatureVectorCreator.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/FFT2D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/NodeGroup.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/MapVector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/NormalizePatch.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/Alignment.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/Normalization.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr char kProcess[] =
    "void vfr_HighResFeatureVectorCreator::process( const eim_Image& imageA, "
    "const egp_SpatialGraph& graphA, ets_FloatVec& vecA ) const";
// At this width dx * dx + dy * dy in forFrequencies is at most 2 * 2048 * 2048 = 8388608, which an
// int32 holds and a float represents exactly.
constexpr int32 kMostPatchWidth = 4096;

}  // namespace

struct vfr_HighResFeatureVectorCreator::Face {
  eim_ByteImage image;
  ege_Cluster2D nodes;  // The centres of patches, in this image.
};

// The mean strength of some ranges of frequencies.
struct vfr_HighResFeatureVectorCreator::Profile {
  explicit Profile(int32 sizeA) {
    sums.size(sizeA, false);
    sums.fill(0);
    counts.size(sizeA, false);
    counts.fill(0);
  }

  // The place goes from 0 to 1, and maybe beyond.
  void add(float placeA, float strengthA) {
    // Without ranges the index below would be -1.
    if (sums.size() == 0) return;
    const int32 range =
        ebs_roundToInt32(placeA * static_cast<float>(sums.size()));
    // Rounding can give one more than the last index, and corners of the spectrum have places up
    // to 1.41. With 4 ranges, 0.1 goes to range 0, 0.5 to 2, and 0.9 is rounded to 4 and put into
    // 3.
    const int32 i = std::min(range, sums.size() - 1);
    sums[i] += strengthA;
    ++counts[i];
  }
  // From -1 to 1.
  float similarity(const ets_FloatVec& profileA) const {
    ets_FloatVec means = sums;
    for (int32 i = 0; i < means.size(); ++i) {
      // A range that met no frequency keeps its 0 and is not divided by 0.
      if (counts[i] > 0) means[i] /= static_cast<float>(counts[i]);
    }
    return means.normalize().dotPrd(profileA.normalized());
  }

  ets_FloatVec sums;
  ebs_IntArr counts;
};

float vfr_HighResFeatureVectorCreator::process(const eim_Image& imageA,
                                               const egp_SpatialGraph& graphA,
                                               ets_FloatVec& vecA) const {
  // Has to come before align, which derives the size of the image from this width.
  if (patchWidth < 8 || patchWidth > kMostPatchWidth) {
    throw ert_Error("%s:\npatch width %i is out of range [8, %i]", kProcess,
                    patchWidth, kMostPatchWidth);
  }
  const Face face = align(vfr_requireByteImage(imageA, kProcess), graphA);
  const int32 half = patchWidth / 2;
  Profile profile(frqProfile.size());
  eim_FloatImage patch, spectrum;
  egc_FFT2D fft;
  vecA.clear();
  for (const ets_Float2DVec& node : face.nodes) {
    const int32 x = ebs_toInt16(node.x);
    const int32 y = ebs_toInt16(node.y);
    // The node lies at ( half, half ) of the patch. With a width of 32, a node at x = 50 gives the
    // columns from 34 up to 66.
    patch.copy(face.image, ets_IntRect(x - half, y - half, x + half, y + half));
    // The transform takes the patch for one period of a repeating picture. Jumps between opposite
    // edges would add strength at high frequencies, so the fading must come first.
    vfr_fadeToMean(patch);
    vfr_standardize(patch);
    fft.transform(patch, spectrum);

    ets_FloatVec band;
    forFrequencies([&](int32 xA, int32 yA, float distanceA) {
      const float strength = distanceA * spectrum.pixel(xA, yA);
      if (isInBand(distanceA)) band.append(strength);
      profile.add(distanceA / static_cast<float>(half), strength);
    });
    // Gives all patches the same weight, however strong their texture is.
    vecA.append(band.normalize());
  }
  if (normalizeVector) vecA.normalize();
  // Comes after the normalization, so the length of the final vector is up to the map.
  ets_mapVector(vectorMap, vecA);
  if (frqProfile.size() == 0) return 1;
  // A similarity of 0 gives 0.5. With a factor of 1, a similarity of 1 gives 0.73 and one of -1
  // gives 0.27.
  return 1 / (1 + std::exp(-profile.similarity(frqProfile) * confFermiFactor));
}

int32 vfr_HighResFeatureVectorCreator::bandSize() const {
  int32 size = 0;
  forFrequencies([&](int32, int32, float distanceA) {
    size += isInBand(distanceA) ? 1 : 0;
  });
  return size;
}

vfr_HighResFeatureVectorCreator::Face vfr_HighResFeatureVectorCreator::align(
    const eim_ByteImage& imageA, const egp_SpatialGraph& graphA) const {
  const ebs_BitField group = egp_nodeGroup(patchBit);
  egp_SpatialGraph reference = refGraph.object<egp_SpatialGraph>();
  vfr_setEyeDistance(reference, eyeDistance, kProcess);
  // Measured after the scaling to eyeDistance, because the size of the image depends on it.
  const ets_FloatRect rect = reference.boundingBox(group);
  // Stops at the limits; no image is so large.
  const auto side = [&](float nodesA, double patchesA) {
    return ebs_toInt32(std::trunc(nodesA) + patchesA * patchWidth);
  };
  Face face;
  if (warpImage) {
    // One patch more than the nodes need, half of it for each side: nodes 80.6 wide and patches of
    // 32 give 80 + 32 = 112.
    const int32 width = side(rect.width(), 1);
    const int32 height = side(rect.height(), 1);
    const ets_Float2DVec middle(ets_Int2DVec(width / 2, height / 2));
    reference.translate(ets_Float3DVec(middle) - reference.center());
    vfs_bendFace(imageA, graphA, reference, width, height, face.image);
  } else {
    // Half a patch more than above, as the nodes still move with the face. Nodes 80 wide and
    // patches of 32 give 80 + 48 = 128, with a margin of 24 on the left, where a patch needs 16.
    const int32 width = side(rect.width(), 1.5);
    const float margin = 0.75f * static_cast<float>(patchWidth);
    reference.translate(ets_Float2DVec(margin, margin) - rect.vecMin);
    vfs_alignFaceAndReference(imageA, graphA, width, width, face.image,
                              reference);
  }
  // Read last, since both ways move the reference.
  face.nodes = reference.cluster2D(group);
  return face;
}

// Half of the spectrum. The other half is the same, turned about the centre,
// where the frequency is 0.
template <typename Visitor>
void vfr_HighResFeatureVectorCreator::forFrequencies(
    const Visitor& visitA) const {
  const int32 half = patchWidth / 2;
  // The row through the centre is left out, so the distance is at least 1 and the mean brightness
  // does not count.
  for (int32 y = 0; y < half; ++y) {
    for (int32 x = 0; x < patchWidth; ++x) {
      const int32 dx = half - x;
      const int32 dy = half - y;
      visitA(x, y, std::sqrt(static_cast<float>(dx * dx + dy * dy)));
    }
  }
}

bool vfr_HighResFeatureVectorCreator::isInBand(float distanceA) const {
  const auto distance = [&](double frequencyA) {
    // Pi radians per pixel, the highest frequency along an axis, lies at half the width. With a
    // width of 32, 0.5 is at 2.55 and 1.5 at 7.64.
    return static_cast<float>(frequencyA / M_PI * (patchWidth / 2));
  };
  return distanceA >= distance(fMin) && distanceA < distance(fMax);
}

FACE_NAMESPACE_END
