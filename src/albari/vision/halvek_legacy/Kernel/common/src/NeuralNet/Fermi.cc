#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/Fermi.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"

FACE_NAMESPACE_BEGIN

namespace {

struct Piece {
  float start;
  float slope;
};

// Each 0.5 wide, from -10 on, to the digits that models were trained with.
constexpr int32 kFirst = -20;
constexpr Piece kPieces[] = {
    {4.53979e-05f, 5.88967e-05f},
    {7.48462e-05f, 9.70967e-05f},
    {0.000123395f, 0.000160065f},
    {0.000203427f, 0.000263846f},
    {0.00033535f, 0.000434857f},
    {0.000552779f, 0.000716545f},
    {0.000911051f, 0.00118026f},
    {0.00150118f, 0.00194288f},
    {0.00247262f, 0.00319503f},
    {0.00407014f, 0.00524543f},
    {0.00669285f, 0.00858818f},
    {0.0109869f, 0.0139985f},
    {0.0179862f, 0.022652f},
    {0.0293122f, 0.0362273f},
    {0.0474259f, 0.0568646f},
    {0.0758582f, 0.0866895f},
    {0.119203f, 0.126445f},
    {0.182426f, 0.173032f},
    {0.268941f, 0.217198f},
    {0.377541f, 0.244919f},
    {0.5f, 0.244919f},
    {0.622459f, 0.217198f},
    {0.731059f, 0.173032f},
    {0.817575f, 0.126445f},
    {0.880797f, 0.0866895f},
    {0.924142f, 0.0568646f},
    {0.952574f, 0.0362272f},
    {0.970688f, 0.022652f},
    {0.982014f, 0.0139986f},
    {0.989013f, 0.00858819f},
    {0.993307f, 0.00524533f},
    {0.99593f, 0.00319505f},
    {0.997527f, 0.00194287f},
    {0.998499f, 0.00118029f},
    {0.999089f, 0.000716567f},
    {0.999447f, 0.000434875f},
    {0.999665f, 0.00026381f},
    {0.999797f, 0.000160098f},
    {0.999877f, 9.70364e-05f},
    {0.999925f, 5.88894e-05f},
};
constexpr int32 kLast = 19;
static_assert(sizeof(kPieces) / sizeof(Piece) == kLast - kFirst + 1);

}  // namespace

float ert_fermi(float xA) {
  // Rounded, this cuts the fraction off, but takes what is just below a point
  // of the table for the point.
  const int32 index = ebs_roundToInt32(2.0 * xA - 0.49999);
  if (index < kFirst) return 0.00001f;
  if (index > kLast) return 0.99999f;
  const Piece& piece = kPieces[index - kFirst];
  // Trained models count on the rounding of either kind of piece.
  if (index % 2 == 0) {
    return piece.start + piece.slope * (xA - static_cast<float>(index / 2));
  }
  return static_cast<float>(piece.start + piece.slope * (xA - index * 0.5));
}

FACE_NAMESPACE_END
