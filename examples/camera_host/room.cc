/*
 * Paints a room onto one large picture and answers what is seen in a direction. The constructor
 * paints from back to front, the person last, and then dims the whole for the lamp. Painter draws
 * each shape from a distance function on a plane, which for the person is turned towards the
 * camera. Look samples the finished wall and adds the pendulum for the given time, so nothing
 * changes after construction and times may come in any order.
 */
#include "room.h"

#include <algorithm>
#include <cmath>
#include <random>

namespace camera_host {
namespace {

// The wall's picture shows what lies at up to these distances from the middle,
// for a wall that is 1 away.
constexpr double kHalfWidth = 1.2, kHalfHeight = 0.9;
// The wall thus has 3600 by 2700 pixels.
constexpr double kPixelsPerUnit = 1500;

constexpr double kFaceSize = 0.085;  // From its middle to the chin.

// On the wall, with y down, so this is above the middle. The clock hands below are derived from it
// and have to stay after it.
const Vector2d kPendulumPivot(-0.06, -0.19);
constexpr double kPendulumLength = 0.14;
const Vector2d kClockHands = kPendulumPivot + Vector2d(0, -0.045);

// The columns are the face's right, down and forward directions. The small tilt comes first and
// puts the face slightly below the horizon; the turn then moves it to the right. At 20 degrees its
// middle is at x = (tan 20 + 1.2) * 1500, about pixel 2346.
Eigen::Matrix3d AxesOfFace(double degrees) {
  return (Eigen::AngleAxisd(degrees * M_PI / 180, Vector3d::UnitY()) *
          Eigen::AngleAxisd(-0.02, Vector3d::UnitX()))
      .toRotationMatrix();
}

// The direction's length doesn't matter, but z must be positive. Straight ahead, (0, 0, 1), gives
// (1800, 1350), the wall's middle.
Vector2d ToPixel(const Vector3d& direction) {
  return (direction.head<2>() / direction.z() +
          Vector2d(kHalfWidth, kHalfHeight)) *
         kPixelsPerUnit;
}

// Draws on a plane in front of the camera, which lies straight across its line
// of sight. Edges are smooth.
class Painter {
 public:
  // The plane's right, down and forward directions, and its unit.
  Painter(Picture* wall, const Eigen::Matrix3d& axes, double unit)
      : wall_(*wall), axes_(axes), unit_(unit) {}

  // Shapes are given by their middle and half their size.
  void Box(const Vector2d& middle, const Vector2d& half_size, double radius,
           const Colour& colour) {
    // The box without its rounding. For a half width of 0.2 and a radius of 0.006 it ends at
    // 0.194; a place at 0.2 is 0.006 beyond it, and taking off the radius gives 0, the edge.
    const Vector2d core = half_size.array() - radius;
    Fill(middle, half_size, colour, [&](const Vector2d& place) {
      const Vector2d beyond = (place - middle).cwiseAbs() - core;
      return beyond.cwiseMax(0).norm() + std::min(beyond.maxCoeff(), 0.0) -
             radius;
    });
  }
  void Ellipse(const Vector2d& middle, const Vector2d& half_size,
               const Colour& colour) {
    Fill(middle, half_size, colour, [&](const Vector2d& place) {
      const Vector2d offset = (place - middle).cwiseQuotient(half_size);
      // Dividing by the slope turns the ellipse's equation into a distance, close enough near the
      // outline, where it matters. For circles it is the true one: 0.093 from the middle of a
      // circle of 0.062 gives 1.5 * 0.5 / (1.5 / 0.062) = 0.031.
      const double slope = offset.cwiseQuotient(half_size).norm() + 1e-9;
      return offset.norm() * (offset.norm() - 1) / slope;
    });
  }
  // An arc around a middle, from one angle to another, in degrees clockwise
  // from the right.
  void Arc(const Vector2d& middle, double radius, double from, double to,
           double thickness, const Colour& colour) {
    // More than the half thickness that the arc needs beyond its radius.
    const double reach = radius + thickness;
    Fill(middle, {reach, reach}, colour, [&](const Vector2d& place) {
      const Vector2d offset = place - middle;
      // With y down, atan2 runs clockwise. Places past an end are measured to that end, which
      // rounds it. Angles must lie from -180 to 180, the lower one first.
      const double angle =
          std::clamp(std::atan2(offset.y(), offset.x()) * 180 / M_PI, from, to);
      const Vector2d nearest(std::cos(angle * M_PI / 180),
                             std::sin(angle * M_PI / 180));
      return (offset - radius * nearest).norm() - thickness / 2;
    });
  }

 private:
  // `distance` says how far outside a shape a place is; inside it is negative.
  template <typename Distance>
  void Fill(const Vector2d& middle, const Vector2d& half_size,
            const Colour& colour, const Distance& distance) {
    // Starts inside out, so the first corner sets both limits. Straight lines stay straight in the
    // projection, so the four corners enclose the shape, provided they all lie in front of the
    // camera.
    Vector2d low(INFINITY, INFINITY), high = -low;
    for (const double x : {-half_size.x(), half_size.x()}) {
      for (const double y : {-half_size.y(), half_size.y()}) {
        const Vector2d corner = (middle + Vector2d(x, y)) * unit_;
        const Vector2d pixel = ToPixel(axes_ * corner.homogeneous());
        low = low.cwiseMin(pixel);
        high = high.cwiseMax(pixel);
      }
    }
    // One more pixel on each side leaves room for the soft edge, and the wall's own limits clip
    // the shape.
    const int right = std::min<int>(high.x() + 1, wall_.width() - 1);
    const int bottom = std::min<int>(high.y() + 1, wall_.height() - 1);
    const double pixels = unit_ * kPixelsPerUnit;
    for (int y = std::max<int>(low.y() - 1, 0); y <= bottom; ++y) {
      for (int x = std::max<int>(low.x() - 1, 0); x <= right; ++x) {
        // The way back from a pixel to the plane. For a rotation the transpose is the inverse.
        const Vector3d seen =
            axes_.transpose() *
            Vector3d((x + 0.5) / kPixelsPerUnit - kHalfWidth,
                     (y + 0.5) / kPixelsPerUnit - kHalfHeight, 1);
        // Such a direction never meets the plane, and the division below would mirror it.
        if (seen.z() <= 0) continue;
        const Vector2d place = seen.head<2>() / seen.z() / unit_;
        // The edge itself gets half the colour, and half a pixel further in gets all of it. On the
        // face a unit is 127.5 pixels, so 0.002 outside gives 0.5 - 0.255 = 0.245.
        const float share =
            std::clamp(0.5 - distance(place) * pixels, 0.0, 1.0);
        wall_.At(x, y) += share * (colour - wall_.At(x, y));
      }
    }
  }

  // Borrowed: the picture has to outlive the painter.
  Picture& wall_;
  const Eigen::Matrix3d axes_;
  const double unit_;
};

// The stripes are taller than the wall and get clipped. The flowers stop at 0.5 because the floor,
// painted later, hides what is below 0.48.
void PaintWallpaper(Painter* wall) {
  for (double x = -kHalfWidth; x < kHalfWidth; x += 0.08) {
    wall->Box({x, 0}, {0.002, 1}, 0, {150, 128, 100});
    for (double y = -kHalfHeight; y < 0.5; y += 0.08) {
      wall->Ellipse({x + 0.04, y}, {0.006, 0.011}, {139, 117, 92});
      wall->Ellipse({x + 0.033, y + 0.012}, {0.007, 0.004}, {139, 117, 92});
      wall->Ellipse({x + 0.047, y + 0.012}, {0.007, 0.004}, {139, 117, 92});
    }
  }
}

void PaintBookshelf(const Vector2d& middle, Painter* wall) {
  const Colour wood(96, 62, 38);
  const Colour covers[] = {{150, 52, 44}, {46, 84, 108},  {178, 134, 60},
                           {62, 92, 64},  {120, 92, 130}, {190, 176, 150},
                           {54, 54, 66},  {160, 92, 54}};
  // A fixed seed gives the same books on every run. Each draw shifts those after it, so one more
  // call to pick changes all the later books.
  std::mt19937 random(7);
  const auto pick = [&](double from, double to) {
    return from + (to - from) * (random() % 1000) / 1000.0;
  };
  wall->Box(middle, {0.2, 0.36}, 0.006, wood);
  for (int shelf = 0; shelf < 4; ++shelf) {
    // Where the books stand. Shelves are 0.172 apart and their openings 0.152 high, which leaves
    // boards of 0.02.
    const double bottom = middle.y() - 0.185 + 0.172 * shelf;
    wall->Box({middle.x(), bottom - 0.076}, {0.188, 0.076}, 0, {52, 34, 24});
    double x = middle.x() - 0.184;
    while (true) {
      const double width = pick(0.012, 0.026), height = pick(0.1, 0.14);
      // The first book that doesn't fit ends the shelf. Books are at least 0.012 wide, so the loop
      // does end.
      if (x + width > middle.x() + 0.184) break;
      const Vector2d book(x + width / 2, bottom - height / 2);
      // Narrower than its place by 0.0016, about 2.4 pixels, so that a dark gap separates
      // neighbours.
      wall->Box(book, {width / 2 - 0.0008, height / 2}, 0.002,
                covers[random() % 8]);
      // The title, in letters too small to read.
      for (double y = -0.3; y < 0.2; y += 0.07) {
        wall->Box({book.x(), book.y() + y * height},
                  {width * pick(0.1, 0.3), 0.0016}, 0, {216, 196, 150});
      }
      wall->Box({book.x(), book.y() + 0.38 * height}, {width / 2, 0.002}, 0,
                {216, 196, 150});
      x += width;
    }
  }
}

// Painted from the outside in: frame, mount, sky, sun, then the mountains from far to near, each
// range lower and over the last.
void PaintLandscape(const Vector2d& middle, Painter* wall) {
  wall->Box(middle, {0.17, 0.12}, 0.004, {74, 50, 30});
  wall->Box(middle, {0.158, 0.108}, 0, {222, 210, 186});
  const Vector2d half(0.14, 0.09);
  wall->Box(middle, half, 0, {150, 178, 190});
  wall->Ellipse(middle + Vector2d(0.07, -0.045), {0.018, 0.018},
                {246, 222, 160});
  // Mountains are columns under a jagged line.
  const Colour ranges[] = {{120, 140, 158}, {86, 108, 118}, {64, 88, 70}};
  for (int range = 0; range < 3; ++range) {
    for (double x = -half.x(); x < half.x(); x += 0.001) {
      // A slow wave plus a zigzag. For the first range at x = 0 this is -0.025 + 0.008 = -0.017,
      // so the column reaches from there down to 0.09.
      const double top =
          -0.025 + 0.03 * range +
          0.014 * std::sin(x * (38 + 9 * range) + 2 * range) +
          0.008 * std::abs(std::fmod(std::abs(x) * 31 + range, 2.0) - 1);
      // Columns are 0.0014 wide but 0.001 apart; the overlap keeps the sky from showing through
      // their soft edges.
      wall->Box({middle.x() + x + 0.0005, middle.y() + (top + half.y()) / 2},
                {0.0007, (half.y() - top) / 2}, 0, ranges[range]);
    }
  }
}

// The pendulum is missing here, as Look adds it.
void PaintClock(Painter* wall) {
  const Vector2d& face = kClockHands;
  wall->Box(kPendulumPivot + Vector2d(0, 0.04), {0.075, 0.165}, 0.02,
            {84, 50, 30});
  // The opening it swings in. At its widest the disc reaches 0.14 * sin(0.28) + 0.018, about 0.057
  // to the side, just within 0.058. A longer or wider swing needs a larger opening.
  wall->Box(kPendulumPivot + Vector2d(0, 0.1), {0.058, 0.085}, 0.008,
            {36, 24, 18});
  wall->Ellipse(face, {0.062, 0.062}, {190, 150, 80});
  wall->Ellipse(face, {0.056, 0.056}, {232, 222, 200});
  for (int hour = 0; hour < 12; ++hour) {
    const Vector2d mark(std::sin(hour * M_PI / 6), std::cos(hour * M_PI / 6));
    wall->Ellipse(face + 0.048 * mark, {0.0028, 0.0028}, {40, 34, 30});
  }
  // One hand points right and the longer one up: three o'clock.
  wall->Box(face + Vector2d(0.011, 0), {0.013, 0.002}, 0.001, {40, 34, 30});
  wall->Box(face + Vector2d(0, -0.016), {0.0015, 0.02}, 0.001, {40, 34, 30});
}

void PaintSideboard(Painter* wall) {
  wall->Box({0, 0.78}, {kHalfWidth, 0.3}, 0, {92, 70, 54});  // The floor.
  wall->Box({0.08, 0.42}, {0.34, 0.16}, 0.006, {120, 80, 50});
  for (const double x : {-0.08, 0.24}) {
    wall->Box({x, 0.43}, {0.15, 0.125}, 0.004, {104, 68, 42});
    wall->Box({x, 0.43}, {0.142, 0.117}, 0.004, {128, 87, 55});
    wall->Ellipse({x, 0.37}, {0.008, 0.008}, {210, 180, 110});
  }
  // A plant.
  wall->Box({0.26, 0.225}, {0.034, 0.036}, 0.01, {176, 96, 66});
  // Leaves fan out over the upper half circle, as negative angles point up. Each is a string of
  // discs, thickest near its middle, and slightly lighter than the one before.
  for (int leaf = 0; leaf < 9; ++leaf) {
    const double angle = -M_PI * (leaf + 0.5) / 9;
    const Vector2d tip(std::cos(angle), 1.3 * std::sin(angle));
    for (double share = 0.2; share <= 1; share += 0.1) {
      const double size = 0.016 * std::sin(share * 2.9) + 0.002;
      wall->Ellipse(Vector2d(0.26, 0.19) + 0.075 * share * tip, {size, size},
                    Colour(58, 104, 62) + 3 * leaf);
    }
  }
}

// In units of the face, which looks at the camera.
void PaintPerson(Painter* person) {
  const Colour hair(70, 44, 30), skin(226, 172, 138), shade(204, 146, 114);
  const Colour dark(48, 34, 30), jumper(58, 106, 122);
  person->Box({0, 4.4}, {1.75, 2.9}, 1.1, jumper);
  person->Ellipse({0, 1.55}, {0.62, 0.32}, {84, 134, 148});
  person->Box({0, 1.1}, {0.33, 0.5}, 0.2, shade);
  person->Ellipse({0, -0.22}, {0.94, 1.0}, hair);
  for (const double side : {-1, 1}) {
    person->Ellipse({0.78 * side, 0.06}, {0.12, 0.2}, shade);
  }
  person->Ellipse({0, 0.08}, {0.76, 0.92}, skin);
  person->Ellipse({-0.2, -0.74}, {0.6, 0.26}, hair);
  person->Ellipse({0.36, -0.68}, {0.42, 0.2}, hair);
  for (const double side : {-1, 1}) {
    const Vector2d eye(0.32 * side, -0.06);
    person->Ellipse({0.42 * side, 0.3}, {0.16, 0.11}, {232, 156, 128});
    person->Ellipse(eye, {0.13, 0.085}, {250, 246, 240});
    person->Ellipse(eye, {0.07, 0.078}, {84, 110, 78});
    person->Ellipse(eye, {0.036, 0.04}, {20, 18, 18});
    person->Ellipse(eye + Vector2d(0.02, -0.025), {0.014, 0.014},
                    {255, 255, 255});
    // Up is -90 degrees, so this is the top of a circle around a point below the eye. The mouth
    // uses the lower part of one and smiles.
    person->Arc(eye + Vector2d(0, 0.2), 0.42, -115, -65, 0.055, hair);
    person->Arc(eye, 0.24, -180, 180, 0.035, dark);  // Round glasses.
  }
  person->Arc({0, 0.05}, 0.11, -150, -30, 0.03, dark);
  person->Arc({0, 0.2}, 0.1, 20, 160, 0.045, shade);
  person->Arc({0, 0.2}, 0.36, 35, 145, 0.07, {168, 66, 62});
}

// A lamp, somewhere above the camera.
void AddLight(Picture* wall) {
  for (int y = 0; y < wall->height(); ++y) {
    for (int x = 0; x < wall->width(); ++x) {
      const Vector2d place(x / kPixelsPerUnit - kHalfWidth,
                           y / kPixelsPerUnit - kHalfHeight);
      const double light =
          0.45 +
          0.5 * std::exp(-(place - Vector2d(0.2, -0.25)).squaredNorm() * 1.3);
      wall->At(x, y) *= light;
    }
  }
}

}  // namespace

// The first painter works on the wall itself, in its own units; the second works on the plane of
// the face, in units of the face's size.
Room::Room(double face_degrees)
    : face_(AxesOfFace(face_degrees)),
      wall_(2 * kHalfWidth * kPixelsPerUnit, 2 * kHalfHeight * kPixelsPerUnit,
            {166, 142, 112}) {
  Painter wall(&wall_, Eigen::Matrix3d::Identity(), 1);
  PaintWallpaper(&wall);
  PaintLandscape({0.2, -0.2}, &wall);
  PaintLandscape({-0.95, -0.2}, &wall);
  PaintBookshelf({-0.46, 0}, &wall);
  PaintClock(&wall);
  PaintSideboard(&wall);
  Painter person(&wall_, face_, kFaceSize);
  PaintPerson(&person);
  AddLight(&wall_);
}

// The direction must point towards the wall, with a positive z.
Colour Room::Look(const Vector3d& direction, double time) const {
  const Colour still = wall_.Sample(ToPixel(direction));
  const Vector2d place = direction.head<2>() / direction.z() - kPendulumPivot;
  // The disc ends at 0.158 from the pivot, so 0.17 leaves room for its soft edge and most
  // directions are done here.
  if (place.y() < 0 || place.norm() > kPendulumLength + 0.03) return still;
  // The distance to the rod and to the disc at its end.
  const double angle = 0.28 * std::sin(2 * M_PI * time);
  const Vector2d down(std::sin(angle), std::cos(angle));
  // Starting the rod at 0.02 keeps it below the rim of the dial.
  const double along = std::clamp(place.dot(down), 0.02, kPendulumLength);
  // The smaller distance joins rod and disc into one shape, so their overlap isn't blended twice.
  const double distance =
      std::min((place - along * down).norm() - 0.0015,
               (place - kPendulumLength * down).norm() - 0.018);
  const float share = std::clamp(0.5 - distance * kPixelsPerUnit, 0.0, 1.0);
  return still + share * (Colour(200, 156, 70) - still);
}

Vector3d Room::ClockHands() { return kClockHands.homogeneous(); }

// Takes the same path as Painter's corners, so a place given here meets what PaintPerson drew
// there. The result isn't of length 1.
Vector3d Room::DirectionOfFace(const Vector2d& place) const {
  return face_ * (kFaceSize * place).homogeneous();
}

}  // namespace camera_host
