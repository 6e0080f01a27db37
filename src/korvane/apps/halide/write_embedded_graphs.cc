// Writes the source file with all graphs that the library carries for one kind
// of image processor:
//
//   write_embedded_graphs Tavik embedded_graphs_Tavik.cc
//
// What the compiler has to say goes to embedded_graphs_Tavik.cc.log.

#include <cstdint>
#include <cstdio>
#include <fstream>
#include <iostream>
#include <optional>
#include <string>

#include "google/protobuf/io/coded_stream.h"
#include "google/protobuf/io/zero_copy_stream_impl_lite.h"
#include "korvane/apps/halide/compiled_message.h"
#include "korvane/apps/halide/graph_catalog.h"
#include "korvane/compiler/hardware_setup/known_ipus.h"

namespace {

// Two builds give the same library.
std::string Serialize(const pipeline_ir::PipelineIr& ir) {
  std::string bytes;
  {
    google::protobuf::io::StringOutputStream stream(&bytes);
    google::protobuf::io::CodedOutputStream output(&stream);
    output.SetSerializationDeterministic(true);
    ir.SerializeToCodedStream(&output);
  }
  return bytes;
}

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
  const std::optional<korvane::Chip> chip =
      argc == 3 ? korvane::FindChip(argv[1]) : std::nullopt;
  if (!chip.has_value()) {
    std::cerr << "It takes an image processor and a file: "
                 "write_embedded_graphs Tavik embedded_graphs_Tavik.cc\n";
    return 1;
  }
  const std::string name = argv[1];
  const int32_t device_hash = *chip;
  const std::string path = argv[2];
  if (std::freopen((path + ".log").c_str(), "w", stderr) == nullptr) {
    std::cout << path << ".log cannot be written\n";
    return 1;
  }
  std::ofstream file(path);
  file << "#include \"korvane/apps/halide/embedded_graphs.h\"\n\n"
          "namespace korvane::halide {\n\n"
          "const EmbeddedGraph k"
       << name << "Graphs[kNumEmbeddedGraphs] = {\n";
  for (const auto& graph : korvane::halide::GetGraphCatalog()) {
    const auto compiled = korvane::halide::CompileMessage(graph, device_hash);
    if (!compiled.ok()) {
      std::cout << graph.name << " for " << name << ": " << compiled.status()
                << '\n';
      return 1;
    }
    const std::string message = Serialize(compiled->ir);
    file << "    {\"" << graph.name << "\", {" << device_hash << ", \""
         << Escape(message) << "\", " << message.size() << "}},\n";
  }
  file << "};\n\n}  // namespace korvane::halide\n";
  if (file.flush()) return 0;
  std::cout << path << " cannot be written\n";
  return 1;
}
