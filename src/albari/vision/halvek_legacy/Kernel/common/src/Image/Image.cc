/*
 * Supplies the default behaviour of images. Assignment and comparison with a general object find
 * out whether it is an image and then hand over to the virtual overloads for images, where a class
 * does its own work. Painting at a point or into a rectangle is passed on to the overloads that
 * take plain numbers. The other operations here throw an error that names a class, so a class that
 * leaves one out still compiles and fails only when it is called.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Image.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"

FACE_NAMESPACE_BEGIN

void eim_Image::raiseNotImplemented(const char* functionA) const {
  // The name comes from the object's own class: for a class X without mirrorX the text reads
  // "mirrorX() not implemented for 'X'".
  throw ert_NotImplementedError("%s not implemented for '%s'", functionA,
                                classId().name);
}

ebs_Object& eim_Image::operator=(const ebs_Object& objectA) {
  // The conversion selects the overload for eim_Image. Assigning objectA as it is would call this
  // operator again without end.
  return *this = ebs_convert<eim_Image>(objectA);
}

bool eim_Image::operator==(const ebs_Object& objectA) const {
  const auto* const imagePtr = ebs_cast<eim_Image>(objectA);
  // The null check must come first, as the last comparison dereferences the pointer. That
  // comparison is virtual, so a class that overrides it also decides here.
  return imagePtr != nullptr && ebs_Object::operator==(objectA) &&
         *this == *imagePtr;
}

eim_Image& eim_Image::operator+=(const eim_Image&) {
  // No return statement is needed, since raiseNotImplemented never returns.
  raiseNotImplemented("operator+=( const eim_Image& )");
}

eim_Image& eim_Image::operator-=(const eim_Image&) {
  raiseNotImplemented("operator-=( const eim_Image& )");
}

eim_Image& eim_Image::operator*=(const eim_Image&) {
  raiseNotImplemented("operator*=( const eim_Image& )");
}

void eim_Image::paint(const egr_Graphics&, int32, int32) const {
  raiseNotImplemented(
      "eim_Image::paint( const egr_Graphics& graphicsA, int32, int32 )");
}

void eim_Image::paint(const egr_Graphics& graphicsA,
                      const ets_Int2DVec& positionA) const {
  // The call is virtual: a class that overrides the form with two numbers serves this one too.
  paint(graphicsA, positionA.x, positionA.y);
}

void eim_Image::paint(const egr_Graphics&, int32, int32, int32, int32) const {
  raiseNotImplemented(
      "eim_Image::paint( const egr_Graphics& graphicsA, int32, int32,int32, "
      "int32 )");
}

void eim_Image::paint(const egr_Graphics& graphicsA,
                      const ets_IntRect& rectA) const {
  // Hands over a corner and a size, not two corners.
  paint(graphicsA, rectA.vecMin.x, rectA.vecMin.y, rectA.width(),
        rectA.height());
}

egr_Bitmap& eim_Image::convertTo(egr_Bitmap&) const {
  raiseNotImplemented(
      "egr_Bitmap& eim_Image::convertTo( egr_Bitmap& bitmapA ) const:");
}

ets_IntRect eim_Image::rescale(const eim_Image& imageA, int32, int32) {
  throw ert_Error(
      "rescale( const eim_Image&, int32, int32 ) not implementd for '%s'",
      imageA.classId().name);
}

ets_IntRect eim_Image::rescale(const eim_Image& imageA, const ets_IntRect&,
                               int32, int32) {
  throw ert_Error(
      "rescale( const eim_Image&, const ets_IntRect&, int32, int32 ) not "
      "implementd for '%s'",
      imageA.classId().name);
}

void eim_Image::copy(const eim_Image&, const ets_IntRect&) {
  raiseNotImplemented("copy( const eim_Image&, const ets_IntRect& )");
}

void eim_Image::copy(int32, int32, const eim_Image&) {
  raiseNotImplemented("copy( int32, int32, const eim_Image& )");
}

// Unlike paint, this does not pass the position on to the form with two numbers. A class that
// offers both must override both, and the same holds for the form with a section and for rotate.
void eim_Image::copy(const ets_Int2DVec&, const eim_Image&) {
  raiseNotImplemented("copy( const ets_Int2DVec&, const eim_Image& )");
}

void eim_Image::copy(int32, int32, const eim_Image&, const ets_IntRect&) {
  raiseNotImplemented(
      "copy( int32, int32, const eim_Image&, const ets_IntRect& )");
}

void eim_Image::copy(const ets_Int2DVec&, const eim_Image&,
                     const ets_IntRect&) {
  raiseNotImplemented(
      "copy( const ets_Int2DVec&, const eim_Image&, const ets_IntRect& )");
}

void eim_Image::rotate(const eim_Image&, float, int32, int32) {
  raiseNotImplemented("rotate( const eim_Image&, float, int32, int32 )");
}

void eim_Image::rotate(const eim_Image&, float, const ets_Int2DVec&) {
  raiseNotImplemented("rotate( const eim_Image&, float, const ets_Int2DVec& )");
}

void eim_Image::warp(const eim_Image&, const ets_Float2DAlt&, int32, int32) {
  throw ert_NotImplementedError(
      "eim_Image::warp( const eim_Image&, const ets_Float2Alt&, int32, int32 ) "
      "not implemented for %s",
      classId().name);
}

// Mirroring has no source image: an override changes the pixels in place.
void eim_Image::mirrorX() { raiseNotImplemented("mirrorX()"); }

void eim_Image::mirrorY() { raiseNotImplemented("mirrorY()"); }

FACE_NAMESPACE_END
