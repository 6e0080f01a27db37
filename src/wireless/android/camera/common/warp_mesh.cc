/*
 * Builds, samples, combines and inverts warps stored as grids of points. The inversion splits a
 * two-dimensional search into two searches along lines: InverseWarpColumns finds where columns of
 * source samples cross the output rows, and its plane of landings feeds InverseWarpRows, which
 * finds where those rows cross the output columns. Both hand their lines to InvertLine, which
 * blends between neighbouring samples. InverseMesh runs the pair over the displacement of a mesh.
 */
#include "wireless/android/camera/common/warp_mesh.h"

#include <algorithm>
#include <cmath>
#include <cstddef>

#include "base/check.h"
#include "base/log.h"
#include "wireless/android/camera/common/plane_expression.h"

namespace wireless_android_camera {
namespace common {
namespace {

// The whole part of a position, kept within [0, limit]. Not a number gives 0.
int32_t IndexWithin(float position, int32_t limit) {
  // Written as a negation because comparisons with NaN are false, so NaN leaves here and never
  // reaches the cast.
  if (!(position > 0)) return 0;
  // The cast runs only below `limit`, since converting a float outside the int32_t range is
  // undefined. Infinity gives `limit`.
  return position < limit ? static_cast<int32_t>(position) : limit;
}

// The samples that reach from one end of a line to the other.
int32_t SampleCount(float length, float spacing) {
  // A length of 20 at spacing 8 gives ceil(2.5) + 1 = 4 samples, the last at 24, past the end.
  return static_cast<int32_t>(std::ceil(length / spacing)) + 1;
}

// A plane that already fits keeps its old contents, so the passes must write each output pixel, if
// only with the default.
void EnsureSize(const Vector2_32i& size, Plane<float, 2>* plane) {
  if (plane->data != nullptr && plane->Size() == size) return;
  LOG(WARNING) << "Memory re-allocation";
  plane->Deallocate();
  CHECK(plane->Allocate(size.x(), size.y()));
}

// A sample of the warp along one line: where on the line it lands, and what to
// report about it.
struct Landing {
  float position;
  Vector2_32f report;
};

// Each report is weighted by the distance to the other landing. With landings at 10 and 14 and a
// target of 11, a = 1 and b = 3, so `previous` counts for 3/4. The sum a + b is the gap between
// the landings, and InvertLine calls this only when that gap is above zero.
Vector2_32f ReportAt(float target, const Landing& previous,
                     const Landing& next) {
  const float a = target - previous.position;
  const float b = next.position - target;
  return (next.report * a + previous.report * b) / (a + b);
}

// Walks once along the samples `landing(0)` ... `landing(last)` and gives the
// outputs from `start` to before `end` what is reported where their positions
// lie, the others `default_value`.
template <typename LandingFunction, typename OutputFunction>
void InvertLine(const LandingFunction& landing, int32_t last, float spacing,
                int32_t start, int32_t end, int32_t output_size,
                const Vector2_32f& default_value,
                const OutputFunction& output) {
  // Targets grow with i, so the pair of samples only moves forward and is kept from one output to
  // the next. If there is a single sample, both ends of the pair are the same and the outputs get
  // the default.
  Landing previous = landing(0);
  int32_t k = std::min(1, last);
  Landing next = landing(k);
  for (int32_t i = 0; i < output_size; ++i) {
    if (i < start || i >= end) {
      output(i) = default_value;
      continue;
    }
    const float target = i * spacing;
    // Stops at the first sample beyond the target, so where a fold passes a target twice the
    // earlier stretch wins. A NaN position fails the comparison and stops the walk too, and the
    // bound on k ends it when no sample lies beyond.
    while (next.position <= target && k < last) {
      previous = next;
      next = landing(++k);
    }
    // Only a fold at the very end leaves no way from one sample to the next.
    output(i) = next.position > previous.position
                    ? ReportAt(target, previous, next)
                    : default_value;
  }
}

}  // namespace

// Neither side of `cell_size` may be zero, as both are inverted here.
WarpMesh::WarpMesh(int32_t columns, int32_t rows, const Vector2_32f& cell_size)
    : vertices_(columns + 1, rows + 1),
      cell_size_(cell_size),
      inverse_cell_size_{1 / cell_size.x(), 1 / cell_size.y()} {
  for (int32_t row = 0; row <= rows; ++row) {
    for (int32_t column = 0; column <= columns; ++column) {
      vertices_.At(column, row) = GridPosition(column, row);
    }
  }
}

WarpMesh Displacement(const WarpMesh& mesh) {
  const Plane<float, 2>& vertices = mesh.GridData();
  WarpMesh result(vertices.Width() - 1, vertices.Height() - 1, mesh.CellSize());
  // The new mesh starts as the identity, so its own vertices are the grid positions to subtract.
  result.GridData() = vertices - result.GridData();
  return result;
}

Vector2_32f SampleMesh(const WarpMesh& mesh, const Vector2_32f& point) {
  const Plane<float, 2>& vertices = mesh.GridData();
  const Vector2_32f position = point * mesh.InverseCellSize();
  const int32_t last_column = vertices.Width() - 1;
  const int32_t last_row = vertices.Height() - 1;
  const int32_t i0 = IndexWithin(position.x(), last_column);
  const int32_t j0 = IndexWithin(position.y(), last_row);
  const int32_t i1 = std::min(i0 + 1, last_column);
  const int32_t j1 = std::min(j0 + 1, last_row);
  // The fractions are deliberately not clamped. At x = -4 with cells of 8, i0 = 0 and fx = -0.5,
  // which extends the first cell's line to the left. Past the last column i0 equals i1, so the
  // weights 1 - fx and fx fall on the same vertex and add up to 1.
  const float fx = position.x() - i0;
  const float fy = position.y() - j0;
  return (1 - fy) *
             ((1 - fx) * vertices.At(i0, j0) + fx * vertices.At(i1, j0)) +
         fy * ((1 - fx) * vertices.At(i0, j1) + fx * vertices.At(i1, j1));
}

void ApplyAfter(const WarpMesh& b, WarpMesh* a) {
  // Sampling reads neighbouring vertices that the loop may already have replaced, hence the copy.
  // `b` must not be the same object as `*a`, because it is read while `a` is written.
  const WarpMesh original = *a;
  for (int32_t row = 0; row < a->GridData().Height(); ++row) {
    for (int32_t column = 0; column < a->GridData().Width(); ++column) {
      a->GridData().At(column, row) =
          SampleMesh(original, SampleMesh(b, a->GridPosition(column, row)));
    }
  }
}

WarpMesh InverseMesh(const WarpMesh& mesh) {
  // Displacements are sampled instead of the vertices because SampleMesh holds the last value.
  // Points past the last vertex thus move along with the edge instead of all landing on it.
  const WarpMesh displacement = Displacement(mesh);
  const Vector2_32f margin = 2.0f * mesh.CellSize();
  const Vector2_32f end = mesh.GridPosition(mesh.GridData().Width() - 1,
                                            mesh.GridData().Height() - 1) +
                          margin;
  WarpMesh inverse = mesh;
  InverseWarp(
      [&](const Vector2_32f& point) { return SampleMesh(displacement, point); },
      Rectangle(-margin.x(), end.x(), -margin.y(), end.y()),
      Vector2_32f::Zero(), &inverse);
  return inverse;
}

void InverseWarp(DisplacementFunction displacement, const Rectangle& area,
                 const Vector2_32f& default_value, WarpMesh* inverse) {
  const Vector2_32f& spacing = inverse->CellSize();
  const Vector2_32i size = inverse->GridData().Size();
  // One column per source sample, one row per output row. For a mesh of 4 x 3 cells of size 8 with
  // a margin of 16, x runs from -16 to 48, which makes the plane 9 x 4.
  Plane<float, 2> intermediate(SampleCount(area.right - area.left, spacing.x()),
                               size.y());
  InverseWarpColumns(displacement, area, spacing, spacing, intermediate.Size(),
                     default_value, &intermediate);
  InverseWarpRows(intermediate, area, spacing, spacing, size, default_value,
                  &inverse->GridData());
}

void InverseWarpColumns(DisplacementFunction displacement,
                        const Rectangle& area,
                        const Vector2_32f& source_spacing,
                        const Vector2_32f& target_spacing,
                        const Vector2_32i& output_size,
                        const Vector2_32f& default_value,
                        Plane<float, 2>* output) {
  EnsureSize(output_size, output);
  const int32_t rows = output_size.y();
  const int32_t last =
      SampleCount(area.bottom - area.top, source_spacing.y()) - 1;
  for (int32_t column = 0; column < output_size.x(); ++column) {
    const float x = area.left + column * source_spacing.x();
    // Position is the y where the sample lands. The report carries the x where it lands, which the
    // second pass searches, and the y it came from, which is already half of the answer.
    const auto landing = [&](int32_t k) -> Landing {
      const float y = area.top + k * source_spacing.y();
      const Vector2_32f shift = displacement({x, y});
      return {y + shift.y(), {x + shift.x(), y}};
    };
    const float first = landing(0).position;
    // Taken at the bottom of the area itself, because the last sample may lie beyond it.
    const float end = area.bottom + displacement({x, area.bottom}).y();
    // The end is rounded down, unlike that of the second pass, so the last row
    // that the column reaches may get nothing. Areas go beyond what is needed.
    InvertLine(
        landing, last, target_spacing.y(),
        IndexWithin(std::ceil(first / target_spacing.y()), rows),
        IndexWithin(end / target_spacing.y(), rows), rows, default_value,
        [&](int32_t row) -> Vector2_32f& { return output->At(column, row); });
  }
}

void InverseWarpRows(const Plane<float, 2>& intermediate, const Rectangle& area,
                     const Vector2_32f& source_spacing,
                     const Vector2_32f& target_spacing,
                     const Vector2_32i& output_size,
                     const Vector2_32f& default_value,
                     Plane<float, 2>* output) {
  EnsureSize(output_size, output);
  const int32_t columns = output_size.x();
  const int32_t last = intermediate.Width() - 1;
  for (int32_t row = 0; row < output_size.y(); ++row) {
    const auto landing = [&](int32_t k) -> Landing {
      // Here the landing x becomes the position, and the source x is recovered from the index k.
      // Blending the reports then gives the complete source point.
      const Vector2_32f& entry = intermediate.At(k, row);
      return {entry.x(), {area.left + k * source_spacing.x(), entry.y()}};
    };
    // A row that no column reached holds `default_value` throughout, so `first` equals `end`, the
    // range is empty and the whole row gets the default again.
    const float first = landing(0).position;
    const float end = landing(last).position;
    InvertLine(landing, last, target_spacing.x(),
               IndexWithin(std::ceil(first / target_spacing.x()), columns),
               IndexWithin(std::ceil(end / target_spacing.x()), columns),
               columns, default_value, [&](int32_t column) -> Vector2_32f& {
                 return output->At(column, row);
               });
  }
}

void ToPlanarVector(const Plane<float, 2>& vertices,
                    std::vector<float>* values) {
  // Widened before multiplying, so that the product is not computed in 32 bits.
  const size_t count =
      static_cast<size_t>(vertices.Width()) * vertices.Height();
  values->resize(2 * count);
  size_t i = 0;
  for (int32_t row = 0; row < vertices.Height(); ++row) {
    for (int32_t column = 0; column < vertices.Width(); ++column, ++i) {
      (*values)[i] = vertices.At(column, row).x();
      (*values)[count + i] = vertices.At(column, row).y();
    }
  }
}

}  // namespace common
}  // namespace wireless_android_camera
