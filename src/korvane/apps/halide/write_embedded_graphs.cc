// Writes the source file with all graphs that the library carries:
//
//   write_embedded_graphs embedded_graph_data.cc

#include <cstdint>
#include <cstdio>
#include <fstream>
#include <string>

#include "korvane/apps/halide/graph_catalog.h"
#include "korvane/apps/halide/graph_messages.h"

namespace {

// As a string, data compiles much faster than as a list of numbers.
std::string Escape(const std::string& bytes) {
  std::string text;
  char code[5];
  for (const char byte : bytes) {
    std::snprintf(code, sizeof(code), "\\%03o", static_cast<uint8_t>(byte));
    text += code;
  }
  return text;
}

}  // namespace

int main(int argc, char** argv) {
  if (argc != 2) return 1;
  std::ofstream file(argv[1]);
  file << "#include \"korvane/apps/halide/embedded_graphs.h\"\n\n"
          "namespace korvane::halide {\n\n"
          "const EmbeddedGraph kEmbeddedGraphs[] = {\n";
  for (const auto& graph : korvane::halide::GetGraphCatalog()) {
    for (const int32_t device_hash : korvane::halide::kDeviceHashes) {
      const std::string message =
          korvane::halide::MakePipelineIr(graph, device_hash)
              .SerializeAsString();
      file << "    {\"" << graph.name << "\", {" << device_hash << ", \""
           << Escape(message) << "\", " << message.size() << "}},\n";
    }
  }
  file << "};\n\n}  // namespace korvane::halide\n";
  return file.flush() ? 0 : 1;
}
