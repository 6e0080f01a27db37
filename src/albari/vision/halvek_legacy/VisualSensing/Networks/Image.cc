/*
 * Fills, compares, converts and stores maps of floats or bytes, and arrays of them. Floats become
 * bytes in import(), which can choose the exponent itself, scales the numbers and rounds them with
 * vin_saturate(); copyToVec() of the byte map goes back to floats. Sizes are checked before a map
 * is resized: init() has a fixed limit, while read() goes by what remains in the stream. Arrays
 * convert each element through the map's own assignment, so byte arrays accept float maps.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Networks/Image.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"

FACE_NAMESPACE_BEGIN

bool vin_Image::operator==(const ebs_Object& objectA) const {
  const auto* const other = ebs_cast<vin_Image>(objectA);
  // Sizes must be compared first: std::equal gets no end for the other map and would read past a
  // smaller one.
  return other != nullptr && width() == other->width() &&
         height() == other->height() &&
         std::equal(begin(), end(), other->begin());
}

void vin_requireMapSize(const vin_ImageSize& sizeA) {
  // 4096 x 4096 is just allowed. Signs are tested apart, since two negative sides have a positive
  // product, and the product is taken in int64 because 65536 x 65536 does not fit an int32.
  constexpr int64 kMaxNumbers = 1 << 24;
  if (sizeA.w >= 0 && sizeA.h >= 0 && int64{sizeA.w} * sizeA.h <= kMaxNumbers) {
    return;
  }
  throw ert_RangeError("%i x %i is no size of a map", sizeA.w, sizeA.h);
}

void vin_Image::init(const vin_ImageSize& sizeA, float valueA) {
  vin_requireMapSize(sizeA);
  size(sizeA.w, sizeA.h);
  fill(valueA);
}

void vin_Image::fromVec(const ets_FloatVec& vecA, const vin_ImageSize& sizeA) {
  // Checked before the map is resized, so a vector of the wrong length leaves it as it was.
  if (vecA.size() != int64{sizeA.w} * sizeA.h) {
    throw ert_Error(
        "vin_Image& vin_Image::refFromVec( int32 wA, int32 hA, const "
        "ets_FloatVec& vecA ):\n vector size (%i) differs from required size "
        "(%ix%i)",
        vecA.size(), sizeA.w, sizeA.h);
  }
  size(sizeA.w, sizeA.h);
  std::copy(vecA.begin(), vecA.end(), begin());
}

void vin_Image::copyToVec(ets_FloatVec& vecA) const {
  vecA.size(pixelCount(), false);
  std::copy(begin(), end(), vecA.begin());
}

int8 vin_saturate(int64 valueA) {
  return static_cast<int8>(std::clamp<int64>(valueA, -128, 127));
}

int8 vin_saturate(double valueA) {
  // The rounded number is an int32, which would fit the int64 and the double overload equally
  // well; the braces choose the one that clamps.
  return vin_saturate(int64{ebs_roundToInt32(valueA)});
}

ebs_Object& vin_Int8Image::operator=(const ebs_Object& objectA) {
  if (const auto* const image = ebs_cast<vin_Image>(objectA)) {
    import(*image);
    return *this;
  }
  return *this = ebs_convert<vin_Int8Image>(objectA);
}

bool vin_Int8Image::operator==(const ebs_Object& objectA) const {
  const auto* const other = ebs_cast<vin_Int8Image>(objectA);
  // The exponent counts, too: byte 2 with exponent 0 and byte 1 with exponent 1 stand for the same
  // number, but such maps differ.
  return other != nullptr && exp == other->exp && width() == other->width() &&
         height() == other->height() &&
         std::equal(begin(), end(), other->begin());
}

esm_OutStream& vin_Int8Image::write(esm_OutStream& outA) const {
  ebs_Object::write(outA);
  ebs_writeVersion(outA, staticClassId(), {100});
  // The binary form is width, height, exponent and then all bytes in one block. read() relies on
  // this order, so both must change together.
  if (!outA.isText()) {
    outA << width() << height() << exp;
    outA.writeBlock(data, pixelCount());
    return outA;
  }
  outA << "{\n";
  outA.indent();
  outA << "width =  " << width() << "\nheight = " << height()
       << "\nexp =    " << exp << "\n";
  for (int32 y = 0; y < height(); ++y) {
    for (int32 x = 0; x < width(); ++x) {
      outA << ebs_format("% 4i ", pixel(x, y)).c_str();
    }
    outA << "\n";
  }
  outA.unindent();
  return outA << "}\n";
}

esm_InStream& vin_Int8Image::read(esm_InStream& inA) {
  ebs_Object::read(inA);
  ebs_version(inA, staticClassId(), {100});
  int32 width = 0, height = 0;
  if (!inA.isText()) {
    inA >> width >> height >> exp;
  } else {
    inA.expect("{");
    // Text fields may come in any order; width and height are 0 if left out.
    while (inA.lookAhead("width") || inA.lookAhead("height") ||
           inA.lookAhead("exp")) {
      const ebs_BracedFieldReader reader(inA);
      reader("width =", width);
      reader("height =", height);
      reader("exp =", exp);
      reader.requireFound();
    }
  }
  // Without numbers, rows without end would fit.
  constexpr int32 kMaxSide = 1 << 16;
  // A number takes at least one byte in either form, so 1000 x 1000 needs a million bytes still to
  // come. This stops a damaged size before memory is taken for it.
  if (width < 0 || height < 0 || int64{width} * height > inA.remaining() ||
      (width == 0 && height > kMaxSide)) {
    inA.raiseParseError("no room for %i x %i numbers", width, height);
  }
  size(width, height);
  if (!inA.isText()) {
    inA.readBlock(data, pixelCount());
    return inA;
  }
  for (int8& pixel : *this) inA >> pixel;
  if (!inA.accept("}")) inA.raiseParseError("'}' expected");
  return inA;
}

void vin_Int8Image::init(const vin_ImageSize& sizeA, int8 valueA, int32 expA) {
  vin_requireMapSize(sizeA);
  size(sizeA.w, sizeA.h);
  fill(valueA);
  exp = expA;
}

// Divides by 2 to the exponent. With expA = -6 the factor is 64: 0.5 becomes 32, while 3 would be
// 192 and stops at 127.
void vin_Int8Image::import(const eim_FloatImage& imageA, int32 expA) {
  size(imageA.width(), imageA.height());
  exp = expA;
  // No float: that is infinite for the smallest numbers.
  const double factor = std::ldexp(1.0, -expA);
  std::transform(imageA.begin(), imageA.end(), begin(), [factor](float valueA) {
    return vin_saturate(valueA * factor);
  });
}

void vin_Int8Image::import(const eim_FloatImage& imageA) {
  float largest = 0;
  for (const float value : imageA) {
    largest = std::max(largest, std::abs(value));
    // Throws before size or exponent are touched, so the map keeps its old contents.
    if (!std::isfinite(value)) {
      throw ert_Error(
          "void vin_Int8Image::import( const eim_FloatImage& imageA "
          "):\nnumbers are not finite");
    }
  }
  int32 exponent = 0;
  if (largest > 0) {
    // The largest is from 0.5 to 1 times 2 to this.
    const float part = std::frexp(largest, &exponent);
    // With 7 the largest number becomes part * 128, at least 64. Above 127 / 128 that could round
    // to 128, which no int8 holds, so 6 halves it. A largest of 1 is 0.5 times 2 to the 1, giving
    // exponent -6 and byte 64; 0.999 gets -6 as well, and again 64.
    exponent -= part > 127.0f / 128 ? 6 : 7;
  }
  import(imageA, exponent);
}

void vin_Int8Image::copyToVec(ets_FloatVec& vecA) const {
  vecA.size(pixelCount(), false);
  const float factor = std::ldexp(1.0f, exp);
  std::transform(begin(), end(), vecA.begin(),
                 [factor](int8 valueA) { return valueA * factor; });
}

template <typename Self, typename Image>
ebs_Object& vin_TmplImageArr<Self, Image>::operator=(
    const ebs_Object& objectA) {
  const auto* const maps = ebs_cast<ebs_ObjectCollection>(objectA);
  if (maps == nullptr) return ebs_TmplRecord<Self>::operator=(objectA);
  // Old maps go first, so that an element missing from the collection ends up empty and does not
  // keep an earlier map.
  ert_TmplArr<Image>::clear();
  this->size(maps->size(), false);
  for (int32 i = 0; i < maps->size(); ++i) {
    if (maps->element(i)) {
      // Goes through the virtual assignment of the map, which lets a byte map import a float map
      // with an exponent of its own.
      static_cast<ebs_Object&>((*this)[i]) = *maps->element(i);
    }
  }
  return *this;
}

template <typename Self, typename Image>
esm_OutStream& vin_TmplImageArr<Self, Image>::write(esm_OutStream& outA) const {
  ebs_TmplRecord<Self>::write(outA);
  // Binary data starts with an int64 count. Text has none; there the closing brace ends the list.
  if (!outA.isText()) {
    outA << int64{this->size()};
    for (const Image& image : *this) outA << image;
    return outA;
  }
  outA << "{\n";
  outA.indent();
  for (const Image& image : *this) outA << image << "\n";
  outA.unindent();
  return outA << "}\n";
}

template <typename Self, typename Image>
esm_InStream& vin_TmplImageArr<Self, Image>::read(esm_InStream& inA) {
  ebs_TmplRecord<Self>::read(inA);
  ert_TmplArr<Image>::clear();
  if (inA.isText()) {
    inA.expect("{");
    while (!inA.accept("}")) {
      // In text each element is read as an object of its own class and then converted. An empty
      // reference still appends an empty map, so later maps keep their index.
      ebs_ObjectRef ref;
      inA >> ref;
      Image image;
      if (ref.ptr) static_cast<ebs_Object&>(image) = *ref.ptr;
      this->append(image);
    }
    return inA;
  }
  int64 count = 0;
  inA >> count;
  // Dividing what remains avoids count * size, which could overflow for a damaged count.
  if (count < 0 || count > inA.remaining() / ebs_minElementSize<Image>) {
    inA.raiseParseError("no room for %lli maps", count);
  }
  this->size(static_cast<int32>(count), false);
  for (Image& image : *this) inA >> image;
  return inA;
}

template class vin_TmplImageArr<vin_ImageArr, vin_Image>;
template class vin_TmplImageArr<vin_Int8ImageArr, vin_Int8Image>;

float vin_ImageArr::min() const {
  if (size() == 0) return 0;
  float min = std::numeric_limits<float>::max();
  for (const vin_Image& image : *this) min = std::min(min, image.min());
  return min;
}

float vin_ImageArr::max() const {
  if (size() == 0) return 0;
  // lowest() and not min(), which is the smallest positive normal float and would win over maps of
  // negative numbers.
  float max = std::numeric_limits<float>::lowest();
  for (const vin_Image& image : *this) max = std::max(max, image.max());
  return max;
}

// Stops at the first NaN. Infinities do not count here, though import() refuses both.
bool vin_ImageArr::hasNaN() const {
  return std::any_of(begin(), end(), [](const vin_Image& imageA) {
    return std::any_of(imageA.begin(), imageA.end(),
                       [](float valueA) { return std::isnan(valueA); });
  });
}

// Maps of one array can end up with different exponents: a largest magnitude of 1 gives -6, one of
// 100 gives 0. Throws if a number is not finite.
vin_Int8ImageArr vin_ImageArr::quantized() const {
  vin_Int8ImageArr arr;
  arr.size(size(), false);
  for (int32 i = 0; i < size(); ++i) arr[i].import((*this)[i]);
  return arr;
}

FACE_NAMESPACE_END
