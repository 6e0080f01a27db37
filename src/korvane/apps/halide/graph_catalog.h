#ifndef KORVANE_APPS_HALIDE_GRAPH_CATALOG_H_
#define KORVANE_APPS_HALIDE_GRAPH_CATALOG_H_

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// The graphs that the library carries, each compiled for several kinds of image
// processors: which programs they consist of, and which images these exchange.
namespace korvane::halide {

// What a program reads of an image for its element at c, both across and down:
// everything from (scale * c + first) / divisor to (scale * c + last) /
// divisor.
struct Footprint {
  int32_t scale = 1;
  int32_t divisor = 1;
  int32_t first = 0;
  int32_t last = 0;
};

enum class ElementType { kUint8, kInt16, kUint16 };

struct GraphImage {
  std::string name;
  ElementType type = ElementType::kUint8;
  int32_t num_components = 0;  // Above 0, it has a third dimension for them.
  // What its readers find around it; else its outermost pixels go on there.
  std::optional<int32_t> border = std::nullopt;
  // Its program also writes what its readers need there.
  bool has_exterior = false;
};

struct GraphProgram {
  struct Input {
    std::string image;
    Footprint footprint;
  };

  std::string name;
  std::string function;  // What it computes.
  std::vector<Input> inputs;
  std::vector<std::string> constants;  // Of one element.
  std::vector<GraphImage> outputs;
};

struct Graph {
  std::string name;
  std::vector<GraphImage> inputs;
  std::vector<GraphProgram> programs;  // Each behind those that it reads from.
  std::vector<std::string> outputs;
  // Of its outputs. The first one decides about the others, whose elements are
  // so many times as large.
  int32_t width = 0;
  int32_t height = 0;
};

// In the order in which the host API learns of them.
std::vector<Graph> GetGraphCatalog();

}  // namespace korvane::halide

#endif  // KORVANE_APPS_HALIDE_GRAPH_CATALOG_H_
