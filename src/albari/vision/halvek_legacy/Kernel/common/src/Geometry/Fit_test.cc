/*
 * Checks the fits that map one cluster onto another of as many points, in the plane, in space, and
 * from space onto an image. Most cases move known points by a known map, fit the two clusters and
 * compare the map found with the one used. The others take points that leave something open, such
 * as too few, those of a line or a plane, or landmarks a little off, and settle which of the
 * possible maps is chosen. Sums of products about the centres decide the fits in space, so several
 * cases are picked by how near these come to a limit in the fit.
 */
#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// Cuts off the four characters of the prefix: "ets_RIGID" becomes "RIGID".
std::string nameOf(ets_AltType altTypeA) {
  return ets_string(altTypeA).str().substr(4);
}

struct FitCase {
  const char* name;
  ets_AltType type;
  ege_Cluster2D dst;
  ets_Float2DAlt alt;
};

class FitTest : public testing::TestWithParam<FitCase> {};

TEST_P(FitTest, FindsTheMap) {
  const FitCase& c = GetParam();
  // Three points off one line are just enough to settle all six numbers of a linear map, so each
  // kind of fit has a single answer here.
  const ege_Cluster2D src = cluster2D({{0, 0}, {1, 0}, {0, 2}});
  const ets_Float2DAlt alt = src.alt(c.dst, c.type);
  for (int32 i = 0; i < 2; ++i) {
    EXPECT_NEAR(alt.mat.m[i][0], c.alt.mat.m[i][0], 1e-5);
    EXPECT_NEAR(alt.mat.m[i][1], c.alt.mat.m[i][1], 1e-5);
  }
  EXPECT_NEAR(alt.vec.x, c.alt.vec.x, 1e-5);
  EXPECT_NEAR(alt.vec.y, c.alt.vec.y, 1e-5);
}

// A quarter turn at twice the size: {1, 0} goes to {0, 2}, and the offset takes it on to {3, 6},
// the second of the points below.
const ets_Float2DAlt kTurned({3, 4}, {0, -2, 2, 0});
const ege_Cluster2D kTurnedPoints = cluster2D({{3, 4}, {3, 6}, {-1, 4}});
const ets_Float2DAlt kMirrored({}, {-1, 0, 0, 1});
const ege_Cluster2D kMirroredPoints = cluster2D({{0, 0}, {-1, 0}, {0, 2}});

INSTANTIATE_TEST_SUITE_P(
    Kinds, FitTest,
    testing::Values(
        FitCase{"Rigid", ets_RIGID, kTurnedPoints, kTurned},
        FitCase{"Linear", ets_LINEAR, kTurnedPoints, kTurned},
        FitCase{"RigidL2", ets_RIGID_L2, kTurnedPoints, kTurned},
        FitCase{"TurnByMirrorKind", ets_RIGID_MIRROR, kTurnedPoints, kTurned},
        FitCase{"Mirror", ets_RIGID_MIRROR, kMirroredPoints, kMirrored},
        FitCase{"MirrorL2", ets_RIGID_MIRROR_L2, kMirroredPoints, kMirrored},
        FitCase{"Translation", ets_TRANS, cluster2D({{1, 2}, {2, 2}, {1, 4}}),
                ets_Float2DAlt({1, 2}, {1, 0, 0, 1})},
        FitCase{"Scale", ets_TRANS_SCALE, cluster2D({{1, 2}, {4, 2}, {1, 8}}),
                ets_Float2DAlt({1, 2}, {3, 0, 0, 3})}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(Fit2DTest, MakesDoWithFewPoints) {
  const ege_Cluster2D one = cluster2D({{1, 1}});
  const ege_Cluster2D two = cluster2D({{0, 0}, {2, 0}});
  for (const ets_AltType type : {ets_LINEAR, ets_RIGID, ets_TRANS_SCALE}) {
    // One point tells no turn or size, so every kind comes down to the offset, {3, 4} - {1, 1} =
    // {2, 3}.
    EXPECT_EQ(one.alt(cluster2D({{3, 4}}), type),
              ets_Float2DAlt({2, 3}, {1, 0, 0, 1}))
        << nameOf(type);
  }
  // Two points are fitted by a turn and a scale, though a linear map is asked for. The centre {1,
  // 0} goes to {1, 3}, and a step of 2 along x becomes one of 4 along y. So {1, 1}, which is {0,
  // 1} from the centre, lands {-2, 0} from the new one.
  EXPECT_EQ(two.alt(cluster2D({{1, 1}, {1, 5}}), ets_LINEAR).map({1, 1}),
            ets_Float2DVec(-1, 3));
  // Both a turn and a reflection fit two points: the reflection is taken.
  EXPECT_LT(two.alt(two, ets_RIGID_MIRROR_L2).mat.det(), 0);
  // Nothing tells the angle.
  const ets_Float2DMat quarter =
      cluster2D({{0, 0}, {1, 0}, {-1, 0}, {0, 0}})
          .alt(cluster2D({{1, 0}, {0, 0}, {0, 0}, {-1, 0}}), ets_RIGID)
          .mat;
  // In each pair one of the points is the centre itself, so all products are zero. A quarter turn
  // is the agreed answer then.
  EXPECT_EQ(quarter, ets_Float2DMat(0, -1, 1, 0));
}

// Points on a line through a point of a photo, and how they seem to move.
struct Line {
  ege_Cluster2D src, dst;
};

// The shifts along x are even about the middle point, so they cancel out against the steps: -2 *
// -0.2 - 1 * 0.2 + 1 * 0.2 + 2 * -0.2 = 0. A linear fit therefore finds no stretch along the line,
// and the identity is expected.
Line lineTowards(const ets_Float2DVec& stepA) {
  Line line;
  for (int32 i = 0; i < 5; ++i) {
    const ets_Float2DVec place =
        ets_Float2DVec(100.1f, 50.3f) + stepA * static_cast<float>(i);
    line.src.add(place);
    line.dst.add(place + ets_Float2DVec(i % 2 == 0 ? -0.2f : 0.2f, 0));
  }
  return line;
}

// Slanted, level and upright lines, with short and long steps, as rounding differs between them.
// The tests in space use them too.
const ets_Float2DVec kSteps[] = {{3.3f, 1.7f}, {3.3f, 0},      {0, 3.3f},
                                 {-7, 11.1f},  {0.37f, 0.91f}, {200, -1}};

TEST(Fit2DTest, TellsNothingBesideALine) {
  for (const ets_Float2DVec& step : kSteps) {
    const Line line = lineTowards(step);
    EXPECT_EQ(line.src.alt(line.dst, ets_LINEAR).mat,
              ets_Float2DMat(1, 0, 0, 1))
        << step.x << ' ' << step.y;
  }
  // However small or flat, what is no line has a map of its own.
  for (const float size : {1e-6f, 1.f, 1e4f}) {
    const ege_Cluster2D src =
        cluster2D({{0, 0}, {size, 0}, {size, size / 100}});
    ege_Cluster2D dst = src;
    // Adds twice y to x. Only the third point shows it: at size 1 its height of 0.01 moves it by
    // 0.02.
    dst.map(ets_Float2DMat(1, 2, 0, 1));
    EXPECT_NEAR(src.alt(dst, ets_LINEAR).mat.m[0][1], 2, 1e-3) << size;
  }
}

// A turn and a mirror image fit the points of a line equally well.
TEST(Fit2DTest, ChoosesBetweenTurnAndMirrorImageWithoutRounding) {
  for (const ets_Float2DVec& step : kSteps) {
    const ege_Cluster2D src = lineTowards(step).src;
    ege_Cluster2D dst = src;
    dst.rotate(0.7f, {});
    // The determinant tells the two apart: it is above 0 for a turn and below 0 for a mirror
    // image. On a tie, ets_RIGID_MIRROR takes the turn and ets_RIGID_MIRROR_L2 the mirror image.
    EXPECT_GT(src.alt(dst, ets_RIGID_MIRROR).mat.det(), 0);
    EXPECT_LT(src.alt(dst, ets_RIGID_MIRROR_L2).mat.det(), 0);
  }
}

// Else the mouth of someone with a mask would be above his eyes.
TEST(Fit2DTest, MirrorsNoFaceOfWhichLittleIsSeen) {
  const struct {
    const char* name;
    ege_Cluster2D expected, seen;
  } kCases[] = {
      {"corners of the eyes",
       cluster2D({{35, 45}, {53, 46}, {75, 46}, {93, 45}}),
       cluster2D({{36, 45}, {53, 45}, {76, 45}, {94, 46}})},
      {"eyes and ears of a bowed head",
       cluster2D({{12, 23}, {20, 20}, {44, 20}, {52, 23}}),
       cluster2D({{12, 14}, {20, 20}, {44, 20}, {52, 14}})},
      {"a smile, and a serious mouth",
       cluster2D({{22, 37}, {32, 39}, {42, 37}}),
       cluster2D({{22, 38}, {32, 37}, {42, 38}})},
  };
  for (const auto& c : kCases) {
    // In each case the small heights change sign, which a mirror image would fit more closely. The
    // ears of the bowed head, for one, go from 3 below the eyes to 6 above them. The turn has to
    // win all the same.
    EXPECT_GT(c.expected.alt(c.seen, ets_RIGID_MIRROR).mat.det(), 0) << c.name;
  }
  // With the nose, a mirror image is one.
  ege_Cluster2D face = kCases[0].expected;
  face.add({64, 72});
  ege_Cluster2D mirrored = face;
  // A half turn would also swap left and right, but would put the nose above the eyes. Only a
  // mirror image keeps it below them.
  mirrored.map(ets_Float2DMat(-1, 0, 0, 1));
  EXPECT_LT(face.alt(mirrored, ets_RIGID_MIRROR).mat.det(), 0);
}

TEST(Fit2DTest, SaysWhatItCannotFit) {
  const ege_Cluster2D one = cluster2D({{1, 1}});
  // The sizes are compared before the type is looked at, so even ets_IDENTITY raises.
  EXPECT_THAT(errorOf([&] { one.alt(ege_Cluster2D(), ets_IDENTITY); }),
              HasSubstr("clusterA.size() = '0' differs from size() = '1' "));
  EXPECT_THAT(errorOf([&] { one.alt(one, ets_TRANS_SCALE_XYZ); }),
              HasSubstr("altType 'ets_TRANS_SCALE_XYZ' is not handled"));
  // Empty clusters are answered before the type is looked at, so one that raises above gives the
  // identity here.
  EXPECT_EQ(ege_Cluster2D().alt(ege_Cluster2D(), ets_TRANS_SCALE_XYZ),
            ets_Float2DAlt().setIdentity());
}

// Four points out of one plane, the fewest for which possibleType leaves ets_LINEAR as it is.
const ege_Cluster3D kTetrahedron =
    cluster3D({{0, 0, 0}, {3, 0, 1}, {0, 2, 0}, {1, 1, 4}});

// A turn about a slanted axis, and twice the size.
ets_Float3DAlt doubleTurn() {
  return {{5, 6, 7},
          ets_Float3DMat().rotation(ets_Float3DVec(0.3f, 0.5f, -0.4f)) * 2};
}

void expectNear(const ets_Float3DMat& matA, const ets_Float3DMat& expectedA) {
  for (int32 i = 0; i < 9; ++i) {
    // Counts row by row, so a failure that prints 5 is about row 1, column 2.
    EXPECT_NEAR(matA.m[i / 3][i % 3], expectedA.m[i / 3][i % 3], 1e-4) << i;
  }
}

TEST(Fit3DTest, FindsTurns) {
  ege_Cluster3D moved = kTetrahedron;
  moved.map(doubleTurn());
  for (const ets_AltType type : {ets_RIGID, ets_LINEAR}) {
    const ets_Float3DAlt alt = kTetrahedron.alt(moved, type);
    expectNear(alt.mat, doubleTurn().mat);
    EXPECT_NEAR((alt.vec - ets_Float3DVec(5, 6, 7)).norm(), 0, 1e-4);
  }
  // Only x and y of the moved points go in. The third row of the matrix is the cross product of
  // the other two, so it can be compared in full, while the depth of the offset is unknown and
  // left out.
  const ets_Float3DAlt seen = ege_rigidAlt(kTetrahedron, ege_Cluster2D(moved));
  expectNear(seen.mat, doubleTurn().mat);
  EXPECT_NEAR((ets_Float2DVec(seen.vec) - ets_Float2DVec(5, 6)).norm(), 0,
              1e-4);
}

TEST(Fit3DTest, FindsTurnsOfAlmostEqualReach) {
  const ets_Float3DMat turn(0.8f, -0.6f, 0, 0.6f, 0.8f, 0, 0, 0, 1);
  // Sums of products go with the square of the unit, here from 1e-8 to 1e8. The turn must not
  // depend on it, which is why orthogonalPart measures depth against w[0] and not against a fixed
  // number.
  for (const float unit : {1e-4f, 1.f, 1e4f}) {
    ege_Cluster3D src = cluster3D(
        {{-29, -34, 1}, {32, -30, 4}, {1, 4, 28}, {-24, 32, 7}, {19, 33, 1}});
    src.scale(unit, {});
    ege_Cluster3D dst = src;
    dst.map(turn);
    SCOPED_TRACE(unit);
    expectNear(src.alt(dst, ets_RIGID).mat, turn);
  }
}

TEST(Fit3DTest, FindsTurnsOfFacesWithLittleDepth) {
  // All five points lie less than one unit from a common plane. The turn is found only because
  // orthogonalPart takes the third direction from the other two, and just its sign from the
  // points.
  const ege_Cluster3D src = cluster3D(
      {{17, -30, -5}, {-26, 6, 0}, {-5, -23, -6}, {19, 13, 6}, {-2, -6, -1}});
  ege_Cluster3D dst = src;
  dst.map(doubleTurn());
  expectNear(src.alt(dst, ets_RIGID).mat, doubleTurn().mat);
}

// The corners of eyes and mouth, without a nose.
TEST(Fit3DTest, FindsTurnsOfFacesThatAreNearlyFlat) {
  const ege_Cluster3D face = cluster3D({{-45, -19, -1},
                                        {-16, -19, 0},
                                        {16, -19, 0},
                                        {45, -19, -1},
                                        {-24, 42, 1},
                                        {24, 42, 1}});
  ege_Cluster3D seen = face;
  seen.map(doubleTurn());
  // The fullness of this face is about 2.3e-5, a little above the 1e-5 of ege_isShallow. So
  // ege_rigidAlt adds nothing to the products, and the turn comes from the points alone.
  const ets_Float3DMat found = ege_rigidAlt(face, ege_Cluster2D(seen)).mat;
  for (int32 row = 0; row < 3; ++row) {
    // The rows have a length of 2, so 0.01 allows about 0.3 degrees.
    EXPECT_NEAR((found.row(row) - doubleTurn().mat.row(row)).norm(), 0, 0.01);
  }
}

TEST(Fit3DTest, ScalesAxesOneByOne) {
  const ets_Float3DMat stretch(2, 0, 0, 0, 3, 0, 0, 0, 4);
  ege_Cluster3D moved = kTetrahedron;
  moved.map(stretch);
  // Each axis is fitted by its own sum of squares: that of y grows by 9, which gives 3.
  expectNear(kTetrahedron.alt(moved, ets_TRANS_SCALE_XYZ).mat, stretch);
}

TEST(Fit3DTest, CopesWithPointsOfOnePlane) {
  const ege_Cluster3D flat =
      cluster3D({{0, 0, 5}, {1, 0, 5}, {0, 2, 5}, {1, 2, 5}});
  ege_Cluster3D larger = flat;
  larger.scale(2, {});
  ets_Float3DAlt alt;
  // About their centre the points have no depth, so their fullness is 0 and the products have no
  // inverse. The fit warns and falls back to the scale alone.
  EXPECT_THAT(warningsOf([&] { alt = flat.alt(larger, ets_LINEAR); }),
              HasSubstr("no success"));
  expectNear(alt.mat, ets_Float3DMat().setIdentity() * 2);
  // Rounding takes those of a slanted plane a little out of it.
  ege_Cluster3D slanted = flat;
  const auto turn =
      ets_Float3DMat().rotation(ets_Float3DVec(0.3f, 0.5f, -0.4f));
  slanted.map(turn);
  larger = slanted;
  larger.scale(2, {});
  // Fullness is no longer quite 0 here, but has to stay below the 1e-6 that fittedMat asks for.
  EXPECT_THAT(warningsOf([&] { alt = slanted.alt(larger, ets_LINEAR); }),
              HasSubstr("no success"));
  expectNear(alt.mat, ets_Float3DMat().setIdentity() * 2);
  // A line lies in many planes.
  for (const ets_Float2DVec& step : kSteps) {
    ege_Cluster3D line;
    line = lineTowards(step).src;
    line.map(turn);
    larger = line;
    larger.scale(2, {});
    expectNear(line.alt(larger, ets_LINEAR).mat,
               ets_Float3DMat().setIdentity() * 2);
  }
  larger = flat;
  larger.scale(2, {});
  // The turn leaves nothing of what lies outside.
  expectNear(flat.alt(larger, ets_RIGID).mat, {2, 0, 0, 0, 2, 0, 0, 0, 0});
  // Here the depth is kept. The sums of squares are 1 for x and 4 for y, so ege_rigidAlt puts 5 in
  // place of the missing one for z, and the third row follows from the others.
  expectNear(ege_rigidAlt(flat, ege_Cluster2D(larger)).mat,
             ets_Float3DMat().setIdentity() * 2);
}

// Also planes, which fit several turns out of it.
TEST(Fit3DTest, FitsLinesWithinTheImage) {
  // This turn stays within the image, so it is the one a fit has to prefer where the points leave
  // others open.
  const ets_Float3DMat turn = ets_Float3DMat().rotationZ(0.35f) * 2;
  for (const ege_Cluster3D& line :
       {cluster3D({{-30, -20, 0}, {30, -20, 0}}),
        cluster3D({{-30, -20, -5}, {30, -18.7f, -2}}),
        cluster3D({{0, 10, 25}, {0, 60, 0}}),
        cluster3D({{-45, 0, 8}, {-15, 1, 9}, {15, 2, 10}, {45, 3, 11}}),
        cluster3D({{-32, -20, 0}, {32, -20, 0}, {0, 10, 25}}),
        cluster3D({{-32, -20, 0}, {32, -20, 0}, {-22, 38, 5}, {22, 38, 5}}),
        cluster3D({{0, 10, 25}, {0, 38, 10}, {0, 65, 2}})}) {
    ege_Cluster2D seen(line);
    seen.map(ets_Float2DAlt(ets_Float3DAlt({200, 150, 0}, turn)));
    const ets_Float3DAlt alt = ege_rigidAlt(line, seen);
    expectNear(alt.mat, turn);
    const ets_Float3DVec middle = alt.mapVec(line.center());
    EXPECT_NEAR((ets_Float2DVec(middle) - seen.center()).norm(), 0, 1e-4);
    // The seen points have depth 0, and the offset takes centre to centre.
    EXPECT_NEAR(middle.z, 0, 1e-4);
  }
  // From its end, it has no direction.
  const ege_Cluster3D end = cluster3D({{1, 2, -5}, {1, 2, 5}});
  // Both points share x and y, so their spread is 0 and no turn within the image is added. The
  // matrix is then all zeros.
  expectNear(ege_rigidAlt(end, cluster2D({{0, 0}, {3, 4}})).mat, {});
}

// Models are never quite even, and landmarks never quite where they should be.
TEST(Fit3DTest, KeepsUprightHeadsOfFewLandmarks) {
  for (const ege_Cluster3D& head :
       {cluster3D(
            {{-32, -20, 0}, {32, -20, 0.4f}, {-22, 38, 5}, {22, 38, 4.5f}}),
        cluster3D({{0, 10, 25}, {0, 38, 10}, {0, 65, 2}})}) {
    for (int32 i = 0; i < head.size(); ++i) {
      ege_Cluster2D seen(head);
      // Puts one landmark after the other out of place.
      seen[i] += {0.7f, -0.7f};
      const ets_Float3DMat mat = ege_rigidAlt(head, seen).mat;
      // The share of z in the third row is the cosine of the tilt: 0.99 allows about 8 degrees.
      EXPECT_GT(mat.m[2][2], 0.99 * mat.row(2).norm()) << i;
    }
  }
}

TEST(Fit3DTest, SaysWhatItCannotFit) {
  // The fit in the plane knows this type, the one in space does not.
  EXPECT_THAT(errorOf([] { kTetrahedron.alt(kTetrahedron, ets_RIGID_L2); }),
              HasSubstr("altType 'ets_RIGID_L2' is not handled"));
  EXPECT_THAT(errorOf([] { ege_rigidAlt(kTetrahedron, ege_Cluster2D()); }),
              HasSubstr("cluster-sizes differ"));
}

}  // namespace

FACE_NAMESPACE_END
