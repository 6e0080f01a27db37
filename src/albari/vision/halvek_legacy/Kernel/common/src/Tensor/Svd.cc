#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Svd.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <utility>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/DotProduct.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Random.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/MatUtil.h"

FACE_NAMESPACE_BEGIN

namespace {

using FloatVector = std::vector<float>;
using DoubleVector = std::vector<double>;

template <typename T>
T dot(const std::vector<T>& aA, const std::vector<T>& bA) {
  return ebs_dotProduct(aA.data(), bA.data(), static_cast<int32>(aA.size()));
}

double dotInDouble(const FloatVector& aA, const FloatVector& bA) {
  double sum = 0;
  for (size_t i = 0; i < aA.size(); ++i)
    sum += static_cast<double>(aA[i]) * bA[i];
  return sum;
}

template <typename T>
void normalize(std::vector<T>& vecA) {
  const T length = std::sqrt(dot(vecA, vecA));
  if (length == 0) return;
  for (T& element : vecA) element *= 1 / length;
}

void removeComponent(FloatVector& vecA, const FloatVector& unitA) {
  const float component = static_cast<float>(dotInDouble(vecA, unitA));
  for (size_t i = 0; i < vecA.size(); ++i) vecA[i] -= component * unitA[i];
}

// Keeps a number away from 0, so that one can divide by it.
double guardTiny(double valueA) {
  constexpr double kTiny = 1e-20f;
  if (std::abs(valueA) >= kTiny) return valueA;
  return valueA > 0 ? kTiny : -kTiny;
}

// A symmetric matrix with nothing but its diagonal and the two beside it.
struct Tridiagonal {
  explicit Tridiagonal(const ets_FloatMat& matA) {
    for (int32 i = 0; i < matA.height(); ++i) {
      diagonal.push_back(matA[i][i]);
      if (i + 1 < matA.height()) beside.push_back(matA[i][i + 1]);
    }
  }

  template <typename T>
  std::vector<T> operator*(const std::vector<T>& vecA) const {
    std::vector<T> product(vecA.size());
    for (size_t i = 0; i < vecA.size(); ++i) {
      product[i] = diagonal[i] * vecA[i];
      if (i > 0) product[i] += beside[i - 1] * vecA[i - 1];
      if (i + 1 < vecA.size()) product[i] += beside[i] * vecA[i + 1];
    }
    return product;
  }

  FloatVector diagonal;
  FloatVector beside;
};

// The factors of a tridiagonal matrix less a shift of its eigenvalues.
class Factors {
 public:
  Factors(const Tridiagonal& matA, float shiftA)
      : mat(&matA), pivots(matA.diagonal.size()), multipliers(pivots.size()) {
    for (size_t i = 0; i < pivots.size(); ++i) {
      double pivot = static_cast<double>(matA.diagonal[i]) - shiftA;
      if (i > 0) {
        multipliers[i] = matA.beside[i - 1] / pivots[i - 1];
        pivot -= multipliers[i] * matA.beside[i - 1];
      }
      pivots[i] = guardTiny(pivot);
    }
  }

  DoubleVector solve(DoubleVector vecA) const {
    for (size_t i = 1; i < vecA.size(); ++i)
      vecA[i] -= multipliers[i] * vecA[i - 1];
    for (size_t i = vecA.size(); i-- > 0;) {
      if (i + 1 < vecA.size()) vecA[i] -= mat->beside[i] * vecA[i + 1];
      vecA[i] /= pivots[i];
    }
    return vecA;
  }

 private:
  const Tridiagonal* mat;
  DoubleVector pivots;
  DoubleVector multipliers;
};

// Householder reflections, from the last row up; the basis goes through them,
// too.
void tridiagonalize(ets_FloatMat& matA, ets_FloatMat& basisA) {
  FloatVector u;
  FloatVector p;
  for (int32 k = matA.height() - 1; k > 0; --k) {
    u.assign(matA[k].data, matA[k].data + k);
    const float last = u[k - 1];
    const float squares = dot(u, u);
    const float alpha = last > 0 ? std::sqrt(squares) : -std::sqrt(squares);
    u[k - 1] += alpha;
    const float half = (squares + alpha * alpha + 2 * last * alpha) * 0.5f;
    // So small a row is as good as zero, and its squares have lost their
    // digits.
    const double g = half < 1e-30f ? 0 : 1.0 / half;

    p.resize(k + 1);
    for (int32 r = 0; r <= k; ++r) {
      p[r] = static_cast<float>(g * ebs_dotProduct(matA[r].data, u.data(), k));
    }
    matA[k][k - 1] -= u[k - 1] * p[k];
    matA[k - 1][k] = matA[k][k - 1];
    for (int32 c = 0; c < k - 1; ++c) matA[k][c] = matA[c][k] = 0;

    const float correction =
        static_cast<float>(g * 0.5 * ebs_dotProduct(p.data(), u.data(), k));
    for (int32 r = 0; r < k; ++r) p[r] -= correction * u[r];
    for (int32 r = 0; r < k; ++r) {
      for (int32 c = 0; c < k; ++c) matA[r][c] -= p[r] * u[c] + u[r] * p[c];
    }
    for (int32 r = 0; r < basisA.height(); ++r) {
      const float factor =
          static_cast<float>(g * ebs_dotProduct(basisA[r].data, u.data(), k));
      for (int32 c = 0; c < k; ++c) basisA[r][c] -= factor * u[c];
    }
  }
}

// One step of the shifted QR iteration on the leading rows: T - shift = Q R
// becomes R Q + shift.
void qrStep(DoubleVector& diagonalA, DoubleVector& besideA, size_t sizeA,
            double shiftA) {
  double x =
      diagonalA[0] - shiftA;  // The row to reduce next, from its diagonal on.
  double y = besideA[0];
  double cosine = 1;
  double sine = 0;
  for (size_t i = 0; i + 1 < sizeA; ++i) {
    const double below = besideA[i];
    const double next = diagonalA[i + 1] - shiftA;
    const double length = std::sqrt(x * x + below * below);
    if (i > 0) besideA[i - 1] = sine * length;
    const double previousCosine = cosine;
    cosine = length > 0 ? x / length : 1;
    sine = length > 0 ? below / length : 0;
    diagonalA[i] = previousCosine * cosine * length +
                   sine * (cosine * y + sine * next) + shiftA;
    x = cosine * next - sine * y;
    if (i + 2 < sizeA) y = cosine * besideA[i + 1];
  }
  besideA[sizeA - 2] = sine * x;
  diagonalA[sizeA - 1] = cosine * x + shiftA;
}

FloatVector eigenvalues(const Tridiagonal& matA) {
  DoubleVector d(matA.diagonal.begin(), matA.diagonal.end());
  DoubleVector e(matA.beside.begin(), matA.beside.end());
  size_t active = d.size();
  for (size_t steps = 30 * d.size() + 1; active > 1 && steps > 0; --steps) {
    // The eigenvalue of the last 2 x 2 block that is nearer to its last
    // element.
    const double a = d[active - 2];
    const double b = e[active - 2];
    const double c = d[active - 1];
    const double mean = (a + c) * 0.5;
    const double radius = std::sqrt((a - c) * (a - c) * 0.25 + b * b);
    qrStep(d, e, active, mean > c ? mean - radius : mean + radius);
    while (active > 1 && e[active - 2] * e[active - 2] <
                             1e-8 * (d[active - 2] * d[active - 2] +
                                     d[active - 1] * d[active - 1])) {
      e[--active - 1] = 0;
    }
  }
  return FloatVector(d.begin(), d.end());
}

// The power of 2 that takes the largest element of a matrix to about 1.
float unitFactor(const ets_FloatMat& matA) {
  float largest = 0;
  for (const ets_FloatVec& row : matA) {
    for (const float element : row) {
      largest = std::max(largest, std::abs(element));
    }
  }
  if (!std::isnormal(largest)) return 1;
  return std::ldexp(1.0f, -std::ilogb(largest));
}

// Finds the eigenvectors that belong to estimated eigenvalues.
class EigenvectorSearch {
 public:
  EigenvectorSearch(const Tridiagonal& matA, const FloatVector& estimatesA,
                    float factorA)
      : mat(matA),
        estimates(estimatesA),
        values(estimatesA),
        vectors(estimatesA.size()) {
    // The same matrix always gets the same start vectors. As models were made
    // that way, they depend on its own first value, without the factor.
    const double first = estimates.empty() ? 0 : estimates[0] / factorA;
    randomState = std::abs(first) < 1 ? first : 1 / first;
    const size_t size = mat.diagonal.size();
    for (size_t i = 0; i < std::min<size_t>(size, 100); ++i)
      starts.push_back(randomVector());
  }

  // One vector for each estimate.
  void findAll() {
    std::vector<size_t> missing;
    for (size_t i = 0; i < estimates.size(); ++i) {
      if (estimates[i] == 0 || !find(i)) missing.push_back(i);
    }
    complete(missing);
  }

  // The vectors of those estimates that lead to one of their own.
  void findSome() {
    for (size_t i = 0; i < estimates.size(); ++i) find(i);
    size_t count = 0;
    for (size_t i = 0; i < estimates.size(); ++i) {
      if (vectors[i].empty()) continue;
      values[count] = values[i];
      std::swap(vectors[count++], vectors[i]);
    }
    values.resize(count);
    vectors.resize(count);
  }

  const Tridiagonal& mat;
  const FloatVector& estimates;
  FloatVector values;
  std::vector<FloatVector> vectors;  // Empty until found.

 private:
  FloatVector randomVector() {
    FloatVector vec(mat.diagonal.size());
    for (float& element : vec) {
      randomState = ebs_random(randomState);
      element = static_cast<float>(randomState - 0.5);
    }
    return vec;
  }

  // Inverse iteration, from the start vector that answers best, with the
  // Rayleigh quotient as its shift from the fourth step on.
  bool find(size_t indexA) {
    const float estimate = estimates[indexA];
    Factors factors(mat, estimate);
    DoubleVector y;
    double growth = 0;
    for (const FloatVector& start : starts) {
      DoubleVector x(start.begin(), start.end());
      normalize(x);
      x = factors.solve(x);
      const double squares = dot(x, x);
      if (squares > growth) {
        growth = squares;
        y.swap(x);
      }
      if (growth > 10000) break;
    }
    if (!(growth > 1)) return false;
    normalize(y);

    double previousError = std::numeric_limits<float>::max();
    for (int step = 0; step < 100; ++step) {
      const DoubleVector image = mat * y;
      const float quotient = static_cast<float>(guardTiny(dot(image, y)));
      const float inverse = 1 / quotient;
      double error = 0;
      for (size_t i = 0; i < y.size(); ++i) {
        const double difference = image[i] * inverse - y[i];
        error += difference * difference;
      }
      if (step >= 3) {
        // It may rise once on the way to an eigenvector.
        if (!(error < previousError) && error < 1e-9) break;
        factors = Factors(mat, quotient);
      }
      previousError = error;
      y = factors.solve(y);
      normalize(y);
    }
    const float value = static_cast<float>(guardTiny(dot(mat * y, y)));
    return accept(indexA, value, FloatVector(y.begin(), y.end()));
  }

  bool accept(size_t indexA, float valueA, FloatVector vecA) {
    const auto distance = [&](size_t i) {
      return std::abs(estimates[i] - valueA);
    };
    for (size_t i = indexA + 1; i < estimates.size(); ++i) {
      if (distance(i) < distance(indexA)) return false;
    }
    if (!(removeAccepted(vecA) > 0.99f)) return false;
    for (FloatVector& start : starts) removeComponent(start, vecA);
    values[indexA] = valueA;
    add(indexA, std::move(vecA));
    return true;
  }

  // Turns a vector at right angles to the accepted ones, with length 1. Returns
  // which part of its squared length lay in that direction.
  float removeAccepted(FloatVector& vecA) const {
    normalize(vecA);
    for (const FloatVector* other : accepted) removeComponent(vecA, *other);
    const float rest = dot(vecA, vecA);
    normalize(vecA);
    return rest;
  }

  void add(size_t indexA, FloatVector vecA) {
    vectors[indexA] = std::move(vecA);
    accepted.push_back(&vectors[indexA]);
  }

  // If the vector lies among the accepted ones, a random one takes its place.
  void addOrReplace(size_t indexA, FloatVector vecA) {
    while (!(removeAccepted(vecA) > 1e-6f)) vecA = randomVector();
    removeAccepted(vecA);  // What was left may be mostly rounding errors.
    add(indexA, std::move(vecA));
  }

  // Whatever the others leave room for belongs to the missing values. Only if
  // they matter is it worth while to tell their vectors apart.
  void complete(const std::vector<size_t>& missingA) {
    const size_t found = accepted.size();
    for (const size_t index : missingA) addOrReplace(index, randomVector());
    if (!missingA.empty() && matters(estimates[missingA[0]])) {
      separate(missingA, found);
    }
  }

  bool matters(float valueA) const { return valueA > 1e-5f * estimates[0]; }

  // Subspace iteration: multiplies the vectors by the matrix until they keep
  // their directions.
  void separate(const std::vector<size_t>& missingA, size_t foundA) {
    double change = std::numeric_limits<double>::max();
    for (int round = 0; round < 100 && change >= 1e-10 * missingA.size();
         ++round) {
      change = 0;
      accepted.resize(foundA);
      for (const size_t index : missingA) {
        FloatVector image = mat * vectors[index];
        const float length = std::sqrt(dot(image, image));
        values[index] = matters(length) ? length : estimates[index];
        if (!matters(length)) image = vectors[index];
        normalize(image);
        float squares = 0;
        for (size_t i = 0; i < image.size(); ++i) {
          const float difference = image[i] - vectors[index][i];
          squares += difference * difference;
        }
        change += static_cast<double>(squares) * squares;
        addOrReplace(index, std::move(image));
      }
    }
  }

  double randomState;
  std::vector<FloatVector> starts;  // At right angles to what was accepted.
  std::vector<const FloatVector*> accepted;
};

}  // namespace

void ets_svd(const ets_FloatMat& matA, ets_FloatMat& uA, ets_FloatVec& wA,
             ets_FloatMat& vA) {
  ets_requireEqualRows(matA, "void ets_svd( const ets_FloatMat& matA, ... )");
  const int32 width = matA.width();
  const int32 height = matA.height();
  ets_FloatMat gram(width, width);
  gram.fill(0);
  for (int32 row = 0; row < height; ++row) {
    for (int32 i = 0; i < width; ++i) {
      for (int32 j = 0; j <= i; ++j) gram[i][j] += matA[row][i] * matA[row][j];
    }
  }
  for (int32 i = 0; i < width; ++i) {
    for (int32 j = 0; j < i; ++j) gram[j][i] = gram[i][j];
  }

  ets_FloatVec values;
  ets_FloatMat vectors;
  ets_eigenSym(gram, values, vectors, 0, -1, std::max(0, width - height));
  ets_FloatMat u(width, height);
  for (int32 j = 0; j < width; ++j) {
    values[j] = std::sqrt(std::max(values[j], 0.0f));
    const float inverse = values[j] > 1e-10 ? 1 / values[j] : 0;
    for (int32 i = 0; i < height; ++i)
      u[i][j] = matA[i].dotPrd(vectors[j]) * inverse;
  }
  uA = u;
  wA = values;
  vA = vectors.transposed();
}

void ets_eigenSym(ets_FloatMat& matA, ets_FloatVec& valuesA,
                  ets_FloatMat& vectorsA, int32 firstA, int32 countA,
                  int32 zeroCountA) {
  ets_requireSquare(matA, "void ets_eigenSym( ets_FloatMat& matA, ... )");
  const int32 size = matA.height();
  const int32 start = std::clamp(firstA, 0, size);
  const int32 count =
      countA == -1 ? size - start : std::clamp(countA, 0, size - start);
  ets_FloatMat basis;
  basis.setIdentity(size);
  // All limits above are for numbers around 1, whatever the matrix measures.
  const float factor = unitFactor(matA);
  for (ets_FloatVec& row : matA) row *= factor;
  tridiagonalize(matA, basis);

  const Tridiagonal tridiagonal(matA);
  FloatVector values = eigenvalues(tridiagonal);
  for (float& value : values) {
    if (!(value > 0)) value = 0;
  }
  std::sort(values.begin(), values.end(), std::greater<float>());
  std::fill(values.end() - std::clamp(zeroCountA, 0, size), values.end(), 0.0f);
  const FloatVector selected(values.begin() + start,
                             values.begin() + start + count);
  EigenvectorSearch search(tridiagonal, selected, factor);
  if (firstA == 0 && countA == -1) {
    search.findAll();
  } else {
    search.findSome();
  }

  valuesA.size(static_cast<int32>(search.values.size()), false);
  vectorsA.size(size, valuesA.size());
  for (int32 i = 0; i < valuesA.size(); ++i) {
    valuesA[i] = search.values[i] / factor;
    const FloatVector& vec = search.vectors[i];
    for (int32 j = 0; j < size; ++j) {
      vectorsA[i][j] = ebs_dotProduct(vec.data(), basis[j].data, size);
    }
  }
}

FACE_NAMESPACE_END
