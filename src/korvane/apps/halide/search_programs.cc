#include "korvane/apps/halide/search_programs.h"

#include <array>
#include <cstdint>

#include "absl/strings/str_cat.h"
#include "korvane/apps/halide/program_writer.h"

// Where was a tile in the image before? Lucas and Kanade's method goes downhill
// from a guess. With the tile's pixels c, those at the place p, and the tile's
// gradient g, taken from pixels that are two apart, a step is
//
//   place -= 2 * inverse(sum(g * g^T)) * sum(g * (p - c))
//
// The inverse depends on the tile only and has a program of its own. Three more
// look at one place each: the guess, and where the two steps from there lead. A
// step counts only if the error falls, the mean of (p - c)^2. The last one also
// looks at the tile's own place, as most of a scene stands still.
//
// Places are counted from the tile, with 8 bits behind the point. Only pixels
// that are in both images count; steps are as long as if all did.
namespace korvane::halide {
namespace {

using Value = std::string;  // The register that holds it.

constexpr int32_t kTileSize = 16;

// A program that goes from tile to tile, with a lane for each pixel. Tiles lie
// around the centres of squares, which may be smaller.
class TileWriter : public ProgramWriter {
 public:
  TileWriter(const std::string& name, int32_t square_size)
      : ProgramWriter(name),
        square_size_(square_size),
        margin_((kTileSize - square_size) / 2) {
    SetStep(square_size);
  }

  // The tile's pixels.
  std::string Pixels(const std::string& image, int component = 0) const {
    return absl::StrCat("__", image, "[x+", -margin_, "][y+", -margin_, "][",
                        component, "]");
  }
  // Those to the right of and below them.
  std::string PixelsAt(const std::string& image, const Value& dx,
                       const Value& dy) {
    return absl::StrCat("__", image, "[x+", Scalar("sub.s", dx, margin_),
                        "][y+", Scalar("sub.s", dy, margin_), "][0]");
  }
  // What an image with an element for each tile says about this one. Only the
  // first lane is sure to read or write it.
  std::string Entry(const std::string& image, int component) const {
    return absl::StrCat("__", image, "[x/", square_size_, "][y/", square_size_,
                        "][", component, "]");
  }

 private:
  const int32_t square_size_;
  const int32_t margin_;
};

// Adds up four values over all lanes. The first lane gets the totals.
//
// Of two lanes side by side, one takes over the first value of both, the other
// one the second value, and then so do two rows. That leaves one sum instead of
// four.
std::array<Value, 4> AddUp(const std::array<Value, 4>& values,
                           ProgramWriter& code) {
  const auto neighbour = [&](const Value& value, int axis, int distance) {
    return axis == 0 ? code("shift.b32", value, distance, 0)
                     : code("shift.b32", value, 0, distance);
  };
  const auto share = [&](const Value& a, const Value& b, int axis) {
    const Value takes_b =
        code.Test("sne", code("and", axis == 0 ? "x" : "y", 1), 0);
    const Value given = code("sel.b32", takes_b, a, b);
    return code("add.b32", code("sel.b32", takes_b, b, a),
                code("sel.b32", takes_b, neighbour(given, axis, -1),
                     neighbour(given, axis, 1)));
  };
  Value sum =
      share(share(values[0], values[1], 0), share(values[2], values[3], 0), 1);
  for (const int axis : {0, 1}) {
    for (int distance = 2; distance < kTileSize; distance *= 2) {
      sum = code("add.b32", sum, neighbour(sum, axis, distance));
    }
  }
  const Value right = neighbour(sum, 0, 1);
  return {sum, right, neighbour(sum, 1, 1), neighbour(right, 1, 1)};
}

// --- What all tiles need

// 1 or 0. What lies around images is 256, the first number that is no pixel.
Value IsInside(const Value& pixel, ProgramWriter& code) {
  return code("xor", code("shr", pixel, 8), 1);
}

// Also copies both images: the searches read them again when they are done with
// other tiles.
std::string WriteGradient(const GraphProgram& program) {
  ProgramWriter code(program.name);
  const Value current = code("input", "__current[x][y][0]");
  const Value is_inside = IsInside(current, code);
  // At the edge, the outermost pixel is its own neighbour.
  const auto neighbour = [&](const char* place) {
    const Value pixel = code("input", absl::StrCat("__current", place, "[0]"));
    return code("sel", code.Test("seq", pixel, 256), current, pixel);
  };
  const auto difference = [&](const char* next, const char* previous) {
    return code("mul.s", code("sub.s", neighbour(next), neighbour(previous)),
                is_inside);
  };
  // Odd within the image.
  const Value across = difference("[x+1][y]", "[x+-1][y]");
  code.Into("__gradient[x][y][0]", "output.s",
            code("add.s", code("shl.s", across, 1), is_inside));
  code.Into("__gradient[x][y][1]", "output.s",
            difference("[x][y+1]", "[x][y+-1]"));
  code.Into("__constant_exterior$1[x][y][0]", "output.b8", current);
  code.Into("__constant_exterior$2[x][y][0]", "output",
            code("input", "__previous[x][y][0]"));
  return code.Finish();
}

struct Gradient {
  explicit Gradient(TileWriter& code)
      : marked(code("input.s", code.Pixels("gradient", 0))),
        is_inside(code("and", marked, 1)),
        across(code("shr.s", marked, 1)),
        down(code("input.s", code.Pixels("gradient", 1))) {}

  Value marked;
  Value is_inside;
  Value across, down;
};

// The inverse of
//
//   xx xy          yy -xy
//   xy yy    is   -xy  xx   divided by xx * yy - xy^2.
//
// Stored are yy, xy and xx after the division, times the number of pixels and
// 2 * 256: with the mean of g * (p - c), that gives steps as places have them.
constexpr int kInverseBits = 13;  // Behind the point.

std::string WriteInverseHessian(const GraphProgram& program,
                                int32_t square_size) {
  TileWriter code(program.name, square_size);
  const Gradient g(code);
  const auto [xx, xy, yy, num_pixels] =
      AddUp({code("mul.s.b32", g.across, g.across),
             code("mul.s.b32", g.across, g.down),
             code("mul.s.b32", g.down, g.down), g.is_inside},
            code);
  // Along a single edge, both products of the determinant are almost equal, and
  // a float would lose what is between them. Numbers of 14 bits have exact
  // products. A little more of xx and yy keeps the determinant positive,
  // whatever was cut off, and flat tiles where they are.
  const Value largest = code("max.b32", xx, yy);
  const Value excess =
      code("max.s", code("sub.s", 32 - 14, code("clz.b32", largest)), 0);
  const auto cut = [&](const Value& sum, int more) {
    return code("add.s", code("shr.s.b32", sum, excess), more);
  };
  const Value a = cut(xx, 3), b = cut(xy, 0), c = cut(yy, 3);
  const Value determinant =
      code("sub.s.b32", code("mul.s.b32", a, c), code("mul.s.b32", b, b));
  const auto to_float = [&](const Value& integer, int bits) {
    return code("i2f.s.b32", integer, bits);
  };
  const Value factor = code("divfp.b32",
                            code("mulfp.b32", to_float(num_pixels, 32),
                                 absl::StrCat(2 * 256 << kInverseBits, ".0f")),
                            code("mulfp.b32", to_float(determinant, 32),
                                 to_float(code("shl", 1, excess), 16)));
  int component = 0;
  for (const Value& element : {c, b, a}) {
    code.Into(code.Entry(program.outputs[0].name, component++), "output.s.b32",
              code("f2i.s.b32",
                   code("mulfp.b32", to_float(element, 16), factor), 32));
  }
  return code.Finish();
}

// --- The search

// Line buffers hold no more of the image before than what is 32 pixels away.
constexpr int32_t kMaxDisplacement = 32 << 8;

struct Place {
  Value x, y;
};

// A place where the tile may have been, and how much it differs.
struct Match {
  Place place;
  Value error;
};

// What a program tells the next one: the place to look at, and the best one so
// far.
enum Component {
  kNextX,
  kNextY,
  kBestX,
  kBestY,
  kLowError,  // Half of its bits.
  kHighError,
};

// The tile less what was elsewhere, for the pixels that count.
struct Difference {
  Value value;   // 0 for the others.
  Value counts;  // 1 or 0.

  Value Square(ProgramWriter& code) const {
    return code("mul.s.b32", value, value);
  }
};

// The marks are those of all pixels that have a part in what was before.
Difference Subtract(const Value& before, const Value& marks,
                    const Value& current, const Value& is_inside,
                    ProgramWriter& code) {
  const Value counts = code("and", IsInside(marks, code), is_inside);
  return {code("mul.s", code("sub.s", before, current), counts), counts};
}

// Each pixel at the place is blended from four. Weights of 7 bits are what the
// search on the phone's processor has, too.
Difference Compare(const Place& place, const Value& current,
                   const Value& is_inside, TileWriter& code) {
  const auto scalar = [&](const char* opcode, const auto&... inputs) {
    return code.Scalar(opcode, inputs...);
  };
  const Value left = scalar("shr.s", place.x, 8);
  const Value top = scalar("shr.s", place.y, 8);
  const Value right = scalar("add.s", left, 1);
  const Value bottom = scalar("add.s", top, 1);

  const Value x = scalar("and", place.x, 255);
  const Value y = scalar("and", place.y, 255);
  const Value right_weight = scalar("shr", scalar("add", x, 1), 1);
  const Value bottom_weight = scalar("shr", scalar("add", y, 1), 1);
  const Value both = scalar("shr", scalar("mad", x, y, 256), 9);
  const Value only_right = scalar("sub", right_weight, both);
  const Value only_bottom = scalar("sub", bottom_weight, both);
  const Value neither =
      scalar("sub", scalar("sub", 128, right_weight), only_bottom);

  Value sum = "64";
  Value marks = "0";
  const auto add = [&](const Value& dx, const Value& dy, const Value& weight) {
    const Value pixels =
        code("input", code.PixelsAt("constant_exterior$2", dx, dy));
    sum = code("mad", pixels, weight, sum);
    marks = code("or", marks, pixels);
  };
  add(left, top, neither);
  add(right, top, only_right);
  add(left, bottom, only_bottom);
  add(right, bottom, both);
  return Subtract(code("shr", sum, 7), marks, current, is_inside, code);
}

// With 8 bits behind the point. Where no pixel counts, nothing is worse.
Value MeanSquare(const Value& sum, const Value& count, ProgramWriter& code) {
  const Value mean =
      code("div.b32", code("shl.b32", sum, 8), code("max", count, 1));
  return code("sel.b32", code.Test("seq", count, 0), 255 * 255 << 8, mean);
}

// The first four bits behind the point are right, too.
Value Root(const Value& square, ProgramWriter& code) {
  Value root = "0";
  for (int bit = 1 << 11; bit > 0; bit >>= 1) {
    const Value larger = code("or", root, bit);
    const Value fits =
        code.Test("sle.b32", code("mul.b32", larger, larger), square);
    root = code("sel", fits, larger, root);
  }
  return root;
}

Place Select(const Value& condition, const Place& a, const Place& b,
             ProgramWriter& code) {
  return {code("sel.s", condition, a.x, b.x),
          code("sel.s", condition, a.y, b.y)};
}

Match Select(const Value& condition, const Match& a, const Match& b,
             ProgramWriter& code) {
  return {Select(condition, a.place, b.place, code),
          code("sel.b32", condition, a.error, b.error)};
}

Value IsBetter(const Match& a, const Match& b, ProgramWriter& code) {
  return code.Test("slt.b32", a.error, b.error);
}

// As scalars, since all lanes read from there.
Place ReadPlace(const std::string& image, bool is_guess, TileWriter& code) {
  const auto read = [&](int component) {
    Value place =
        code.Scalar("broadcast.s",
                    code("input.s", code.Entry(image, component)), 0, 0, 1, 1);
    place = code.Scalar("min.s", code.Scalar("max.s", place, -kMaxDisplacement),
                        kMaxDisplacement);
    if (!is_guess) return place;
    // Blended pixels have less noise, so places between pixels look better than
    // they are. The search does not begin there.
    const Value pixel =
        code.Scalar("shr.s", code.Scalar("add.s", place, 128), 8);
    return code.Scalar("shl.s", pixel, 8);
  };
  return {read(kNextX), read(kNextY)};
}

Match ReadBestMatch(const std::string& image, TileWriter& code) {
  const auto read = [&](Component component) {
    return code("input.s", code.Entry(image, component));
  };
  return {{read(kBestX), read(kBestY)},
          code("pack.b32", read(kLowError), read(kHighError))};
}

// From a place where the sums of gradient * difference are these.
Place TakeStep(const Place& place, const Value& across, const Value& down,
               const Value& count, TileWriter& code) {
  const auto to_float = [&](const Value& integer) {
    return code("i2f.s.b32", integer, 32);
  };
  const auto inverse = [&](int component) {
    return to_float(
        code("input.s.b32", code.Entry("inverse_hessian", component)));
  };
  const Value x = to_float(across), y = to_float(down);
  const Value yy = inverse(0), xy = inverse(1), xx = inverse(2);
  const Value scale =
      code("divfp.b32", absl::StrCat(1.0 / (1 << kInverseBits), "f"),
           to_float(code("max", count, 1)));
  const auto move = [&](const Value& from, const Value& along,
                        const Value& other) {
    const Value way = code("mulfp.b32", code("subfp.b32", along, other), scale);
    const Value to = code("sub.s.b32", from, code("f2i.s.b32", way, 32));
    return code("min.s.b32", code("max.s.b32", to, -kMaxDisplacement),
                kMaxDisplacement);
  };
  const auto multiply = [&](const Value& a, const Value& b) {
    return code("mulfp.b32", a, b);
  };
  return {move(place.x, multiply(yy, x), multiply(xy, y)),
          move(place.y, multiply(xx, y), multiply(xy, x))};
}

// Looks at one place and says where to go on.
std::string WriteStep(const GraphProgram& program, int32_t square_size,
                      bool is_first) {
  TileWriter code(program.name, square_size);
  const std::string& source = program.inputs[0].image;
  const Gradient g(code);
  const Value current = code("input.b8", code.Pixels("constant_exterior$1"));
  const Place place = ReadPlace(source, is_first, code);
  const Difference difference = Compare(place, current, g.is_inside, code);
  const auto [across, down, squares, count] =
      AddUp({code("mul.s.b32", difference.value, g.across),
             code("mul.s.b32", difference.value, g.down),
             difference.Square(code), difference.counts},
            code);
  Match best = {place, MeanSquare(squares, count, code)};
  Place next = TakeStep(place, across, down, count, code);
  if (!is_first) {
    const Match previous = ReadBestMatch(source, code);
    const Value is_better = IsBetter(best, previous, code);
    best = Select(is_better, best, previous, code);
    next = Select(is_better, next, previous.place, code);
  }
  const auto write = [&](Component component, const Value& value) {
    code.Into(code.Entry(program.outputs[0].name, component), "output.s",
              value);
  };
  write(kNextX, next.x);
  write(kNextY, next.y);
  write(kBestX, best.place.x);
  write(kBestY, best.place.y);
  write(kLowError, best.error);
  write(kHighError, code("shr.b32", best.error, 16));
  return code.Finish();
}

// Looks at the last place, and at the one where the tile is now.
std::string WriteChoice(const GraphProgram& program, int32_t square_size) {
  TileWriter code(program.name, square_size);
  const std::string& source = program.inputs[0].image;
  const Gradient g(code);
  const Value current = code("input.b8", code.Pixels("constant_exterior$1"));
  const Place place = ReadPlace(source, /*is_guess=*/false, code);
  const Difference moved = Compare(place, current, g.is_inside, code);
  const Value before = code("input", code.Pixels("constant_exterior$2"));
  const Difference still = Subtract(before, before, current, g.is_inside, code);
  const auto [moved_squares, moved_count, still_squares, still_count] = AddUp(
      {moved.Square(code), moved.counts, still.Square(code), still.counts},
      code);
  Match best = ReadBestMatch(source, code);
  for (const Match& match :
       {Match{place, MeanSquare(moved_squares, moved_count, code)},
        Match{{"0", "0"}, MeanSquare(still_squares, still_count, code)}}) {
    best = Select(IsBetter(match, best, code), match, best, code);
  }
  int component = 0;
  for (const Value& value :
       {best.place.x, best.place.y, Root(best.error, code)}) {
    code.Into(code.Entry(program.outputs[0].name, component++), "output.s",
              value);
  }
  return code.Finish();
}

}  // namespace

std::vector<std::string> MakeSearchPrograms(const Graph& graph) {
  const std::vector<GraphProgram>& programs = graph.programs;
  const int32_t square_size = programs[1].inputs[0].footprint.scale;
  return {WriteGradient(programs[0]),
          WriteInverseHessian(programs[1], square_size),
          WriteStep(programs[2], square_size, /*is_first=*/true),
          WriteStep(programs[3], square_size, /*is_first=*/false),
          WriteChoice(programs[4], square_size)};
}

}  // namespace korvane::halide
