/*
 * Turns the result of a network into changes of a way point. Each row becomes one value, the mean
 * position of its numbers weighted by their size, and the sum over all rows becomes the activity
 * that decides whether the point passes. The rows are checked before the way point is touched, so
 * an error leaves it as it was.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Networks/RowDecoder.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVec.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/Net.h"

FACE_NAMESPACE_BEGIN

namespace {

double weight(const vin_Image& imageA, int32 xA, int32 yA, float zeroA) {
  return std::max(imageA.pixel(xA, yA) - zeroA, 0.0f);
}

double weight(const vin_Int8Image& imageA, int32 xA, int32 yA, float zeroA) {
  return std::max(std::ldexp(imageA.pixel(xA, yA), imageA.exp) - zeroA, 0.0);
}

// Returns how large all rows are.
template <typename Image>
double decode(const Image& resultA, float zeroA, float groundA,
              ets_FloatVec& valuesA) {
  const int32 last = resultA.width() - 1;
  valuesA.size(resultA.height(), false);
  double total = 0;
  for (int32 row = 0; row < resultA.height(); ++row) {
    // The ground pulls weak rows towards 0. Numbers 0, 1 and 3 give 3 / 4 = 0.75 without it, and 3
    // / 4.1, about 0.73, with 0.1.
    double sum = groundA;
    double moment = 0;
    for (int32 x = 0; x <= last; ++x) {
      const double number = weight(resultA, x, row, zeroA);
      sum += number;
      // A single column has no begin and end; its value stays 0 instead of dividing by 0.
      if (last > 0) moment += (2.0 * x / last - 1) * number;
    }
    valuesA[row] = static_cast<float>(sum > 0 ? moment / sum : moment);
    // Includes the ground once per row, so the activity also grows with the number of rows.
    total += sum;
  }
  return total;
}

}  // namespace

template <typename Image>
void vin_RowDecoder::update(const Image& resultA, const Rows& rowsA,
                            bool isRelativeA, vlf_WayPoint& wayPointA) const {
  const int32 rows = resultA.height();
  const auto isMissing = [rows](int32 rowA) {
    return rowA < -1 || rowA >= rows;
  };
  // An array that is not empty needs an entry for each row of the result, even for rows that no
  // value uses.
  const auto isShort = [rows](const ebs_FloatArr& arrA) {
    return arrA.size() > 0 && arrA.size() < rows;
  };
  if (std::any_of(rowsA.begin(), rowsA.end(), isMissing) || isShort(diag) ||
      isShort(offs)) {
    throw ert_RangeError(
        "void vin_RowDecoder::update( ... ) const:\nthe network has %i rows, "
        "which do not fit the tracer",
        rows);
  }
  const vin_Borrowed<ets_FloatVec> values(wayPointA.objectStack);
  const double evidence = decode(resultA, zeroAct, groundAct, *values);
  // Adds to the activity from before, and the threshold is compared with the sum.
  wayPointA.activity =
      static_cast<float>(wayPointA.activity + evidence * wpaScl);
  wayPointA.status = wayPointA.activity > rejThr ? 0 : -1;
  wayPointA.confidence += rejThr > 0 ? wayPointA.activity / rejThr : 1;
  if (wayPointA.status == 0) ++wayPointA.stage;

  // With diag 10 and offs 2, a row value of 0.5 tells 7. This also runs for a way point that was
  // just rejected.
  const auto tell = [&](int32 rowA, bool addsA, float& toA) {
    if (rowA < 0) return;
    float value = (*values)[rowA];
    if (diag.size() > 0) value *= diag[rowA];
    if (offs.size() > 0) value += offs[rowA];
    toA = addsA ? toA + value : value;
  };
  tell(rowsA[0], true, wayPointA.pos.x);
  tell(rowsA[1], true, wayPointA.pos.y);
  tell(rowsA[2], isRelativeA, wayPointA.lScale);
  tell(rowsA[3], isRelativeA, wayPointA.roll);
  tell(rowsA[4], false, wayPointA.pan);
  tell(rowsA[5], false, wayPointA.tilt);
}

template void vin_RowDecoder::update(const vin_Image&, const Rows&, bool,
                                     vlf_WayPoint&) const;
template void vin_RowDecoder::update(const vin_Int8Image&, const Rows&, bool,
                                     vlf_WayPoint&) const;

FACE_NAMESPACE_END
