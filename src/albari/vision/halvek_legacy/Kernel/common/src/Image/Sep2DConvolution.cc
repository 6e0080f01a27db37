#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Sep2DConvolution.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Field.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kVersion = 100;

// Calls the function with each weight and the distance to the neighbour that
// gets it.
template <typename Function>
void forEachWeight(const ets_FloatVec& kernelA, const Function& functionA) {
  for (int32 i = 0; i < kernelA.size(); ++i) {
    functionA(kernelA[i], i - kernelA.size() / 2);
  }
}

void filterRows(const eim_FloatImage& srcA, const ets_FloatVec& kernelA,
                eim_FloatImage& dstA) {
  const int32 width = srcA.width();
  dstA.size(width, srcA.height());
  dstA.fill(0);
  if (kernelA.size() > width) return;
  for (int32 y = 0; y < srcA.height(); ++y) {
    const float* const from = srcA.row(y);
    float* const to = dstA.row(y);
    forEachWeight(kernelA, [&](float weight, int32 distance) {
      const int32 end = std::min(width - distance, width);
      for (int32 x = std::max(-distance, 0); x < end; ++x) {
        to[x] += weight * from[x + distance];
      }
    });
  }
}

void filterColumns(const eim_FloatImage& srcA, const ets_FloatVec& kernelA,
                   eim_FloatImage& dstA) {
  const int32 height = srcA.height();
  dstA.size(srcA.width(), height);
  dstA.fill(0);
  if (kernelA.size() > height) return;
  for (int32 y = 0; y < height; ++y) {
    float* const to = dstA.row(y);
    forEachWeight(kernelA, [&](float weight, int32 distance) {
      if (y + distance < 0 || y + distance >= height) return;
      const float* const from = srcA.row(y + distance);
      for (int32 x = 0; x < srcA.width(); ++x) to[x] += weight * from[x];
    });
  }
}

template <typename Image>
auto& toFloatImage(Image& imageA, const char* nameA) {
  if (auto* const floatImage = ebs_cast<eim_FloatImage>(imageA)) {
    return *floatImage;
  }
  throw ert_Error(
      "void eim_Sep2DConvolution::process( const eim_Image& inImageA, "
      "eim_Image& outImageA ) const:%s (%s) must be eim_FloatImage\n",
      nameA, imageA.classId().name);
}

}  // namespace

eim_Sep2DConvolution& eim_Sep2DConvolution::operator=(
    const eim_Sep2DConvolution& convolutionA) {
  xKernel = convolutionA.xKernel;
  yKernel = convolutionA.yKernel;
  return *this;
}

ebs_Object& eim_Sep2DConvolution::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<eim_Sep2DConvolution>(objectA);
}

bool eim_Sep2DConvolution::operator==(const ebs_Object&) const {
  throw ert_NotImplementedError(
      "eim_Sep2DConvolution::operator==( const ebs_Object& objectA ) const\n");
}

esm_OutStream& eim_Sep2DConvolution::write(esm_OutStream& outA) const {
  eim_ImageTrafo::write(outA);
  ebs_writeVersion(outA, staticClassId(), kVersion, true);
  if (!outA.isText()) return outA << xKernel << yKernel;
  return outA << "x kernel = " << xKernel << "\ny kernel = " << yKernel << "\n";
}

esm_InStream& eim_Sep2DConvolution::read(esm_InStream& inA) {
  eim_ImageTrafo::read(inA);
  // Some files repeat the name.
  const bool bare = !inA.isText() || !inA.lookAhead(staticClassId().name);
  ebs_version(inA, staticClassId(), kVersion, bare);
  ebs_readField(inA, "x kernel =", xKernel);
  return ebs_readField(inA, "y kernel =", yKernel);
}

void eim_Sep2DConvolution::free() {
  xKernel.clear();
  yKernel.clear();
  filteredRowsE.free();
}

bool eim_Sep2DConvolution::supports(const ebs_ClassId& inClassA,
                                    const ebs_ClassId& outClassA) const {
  return inClassA.isDerivedFrom(eim_FloatImage::staticClassId()) &&
         outClassA.isDerivedFrom(eim_FloatImage::staticClassId());
}

void eim_Sep2DConvolution::process(const eim_Image& inImageA,
                                   eim_Image& outImageA) const {
  const eim_FloatImage& inImage = toFloatImage(inImageA, "inImageA");
  eim_FloatImage& outImage = toFloatImage(outImageA, "outImageA");
  filterRows(inImage, xKernel, filteredRowsE);
  filterColumns(filteredRowsE, yKernel, outImage);
}

FACE_NAMESPACE_END
