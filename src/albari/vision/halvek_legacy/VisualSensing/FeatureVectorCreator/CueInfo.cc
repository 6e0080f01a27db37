/*
 * Reads, writes and measures a cue. Text is put on one line by hand, while the binary form is left
 * to the base class. Reading knows the binary form and two sets of text labels, and ends in the
 * same limits on sizes for all of them, so that later loops over levels and directions stay short.
 * The geometric methods work from the fields alone, and only mirror changes the cue.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FeatureVectorCreator/CueInfo.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"

FACE_NAMESPACE_BEGIN

namespace {

// Useful cues have some ten wavelets, and patches of some ten pixels.
constexpr int32 kMaxJetSize = 1024;
constexpr float kMaxRadius = 1024;

void writeVec(esm_OutStream& outA, const char* formatA,
              const ets_Float3DVec& vecA) {
  outA << ebs_format(formatA, vecA.x, vecA.y, vecA.z).c_str();
}

// An empty reference leaves out its label too, and readText then skips the field. Line breaks
// become spaces, since a cue has to stay on one line.
void writeObject(esm_OutStream& outA, const char* labelA,
                 const ebs_ObjectRef& refA) {
  if (!refA.ptr) return;
  std::string text = refA.object()->toString();
  std::replace(text.begin(), text.end(), '\n', ' ');
  outA << labelA << text.c_str();
}

// A field without its label keeps the value it had. Each label is tried once, so the calls must
// follow the order in which a file has the fields.
template <typename T>
void readOptional(esm_InStream& inA, const char* labelA, T& fieldA) {
  if (inA.accept(labelA)) inA >> fieldA;
}

// Version 1.00 knew neither radius, angle, exponent nor maps; these keep their values.
void readOldText(esm_InStream& inA, vfv_CueInfo& cueA) {
  readOptional(inA, "position =", cueA.position);
  readOptional(inA, "surface =", cueA.surface);
  readOptional(inA, "k abs =", cueA.k);
  readOptional(inA, "factor =", cueA.factor);
  readOptional(inA, "sigma =", cueA.sigma);
  readOptional(inA, "levels =", cueA.levels);
  readOptional(inA, "spin =", cueA.spin);
  readOptional(inA, "precision =", cueA.prec);
  readOptional(inA, "score =", cueA.score);
}

// In the order in which write puts them. A new field needs its place in both.
void readText(esm_InStream& inA, vfv_CueInfo& cueA) {
  readOptional(inA, "score=", cueA.score);
  readOptional(inA, "pos=", cueA.position);
  readOptional(inA, "surface=", cueA.surface);
  readOptional(inA, "k=", cueA.k);
  readOptional(inA, "factor=", cueA.factor);
  readOptional(inA, "sigma=", cueA.sigma);
  readOptional(inA, "radius=", cueA.radius);
  readOptional(inA, "ang=", cueA.ang);
  readOptional(inA, "axp=", cueA.axp);
  readOptional(inA, "prec=", cueA.prec);
  readOptional(inA, "levels=", cueA.levels);
  readOptional(inA, "spin=", cueA.spin);
  readOptional(inA, "ivmap=", cueA.ivmap);
  readOptional(inA, "map=", cueA.map);
}

}  // namespace

esm_OutStream& vfv_CueInfo::write(esm_OutStream& outA) const {
  if (!outA.isText()) return ebs_TmplRecord::write(outA);
  outA << ebs_format("vfv_CueInfo 1.03 score=%5.3f", score).c_str();
  writeVec(outA, " pos=(%+6.2f,%+6.2f,%+6.2f)", position);
  writeVec(outA, " surface=(%+5.3f,%+5.3f,%+5.3f)", surface);
  outA << ebs_format(" k=%5.3f factor=%5.3f", k, factor).c_str();
  // Zero is the default of both fields, so leaving them out loses nothing when a new cue reads the
  // line.
  if (sigma != 0) outA << ebs_format(" sigma=%5.3f", sigma).c_str();
  if (radius != 0) outA << ebs_format(" radius=%5.3f", radius).c_str();
  outA << ebs_format(" ang=%5.1f axp=%5.3f prec=%5.1f levels=%i spin=%i", ang,
                     axp, prec, levels, spin)
              .c_str();
  writeObject(outA, " ivmap= ", ivmap);
  writeObject(outA, " map= ", map);
  return outA;
}

esm_InStream& vfv_CueInfo::read(esm_InStream& inA) {
  ebs_Object::read(inA);
  const int32 version = ebs_version(inA, staticClassId(), kRecord);
  if (!inA.isText()) {
    forFields(*this, ebs_FieldReader{inA, version});
  } else if (version == 100) {
    readOldText(inA, *this);
  } else {
    readText(inA, *this);
  }
  // The product is taken in 64 bits, as it could overflow 32, and so could the absolute value of
  // the lowest spin. At least one level is counted, so that a huge spin is refused even with no
  // levels. Two levels with a spin of -4 count as 8.
  if (levels < 0 || levels > kMaxJetSize ||
      std::abs(int64{spin}) * std::max(levels, 1) > kMaxJetSize) {
    inA.raiseParseError("no cue has %i levels and a spin of %i", levels, spin);
  }
  // Written with a negation so that NaN is refused as well.
  if (!(radius <= kMaxRadius)) {
    inA.raiseParseError("no cue has a radius of %g", double{radius});
  }
  return inA;
}

float vfv_CueInfo::logPrecision(const char* functionA) const {
  // The default of 100 gives a logarithm of about 4.6. The negated comparison below also catches
  // NaN.
  const float precision = prec == 0 ? 100 : prec;
  if (!(precision >= 1)) throw ert_Error("%s:\nprecision < 1", functionA);
  return std::log(precision);
}

// A wavelet fades as exp(-(k * x / sigma)^2 / 2), which is down to 1/prec where k * x / sigma =
// sqrt(2 * log(prec)). The last level has the smallest k, and so the largest wavelet, as long as
// the factor is not above 1.
float vfv_CueInfo::effRadius() const {
  const float reach =
      std::sqrt(2 * logPrecision("float vfv_CueInfo::effRadius() const"));
  const auto lastK =
      static_cast<float>(k * std::pow(double{factor}, levels - 1));
  return reach * sigma / lastK;
}

ets_Float3DMat vfv_CueInfo::surfaceRotation() const {
  ets_Float3DVec direction = surface;
  direction.normalize();
  // Rounding can take z slightly past 1 even after normalizing, and the arc cosine would then be
  // NaN.
  const float angle = std::acos(std::clamp(-direction.z, -1.f, 1.f));
  // At right angles to both the camera's direction and the surface's. For (0.6, 0, -0.8) the axis
  // is -y and the angle 36.9 degrees, which takes (0, 0, -1) to the surface.
  ets_Float3DVec axis(direction.y, -direction.x, 0);
  return ets_Float3DMat().rotation(axis.normalize() * angle);
}

// Negating the angle and the spin flips x in the direction of each wave. A second call with the
// same center undoes the first, apart from rounding.
vfv_CueInfo& vfv_CueInfo::mirror(float xCenterA) {
  position.x = 2 * xCenterA - position.x;
  surface.x = -surface.x;
  ang = -ang;
  spin = -spin;
  return *this;
}

FACE_NAMESPACE_END
