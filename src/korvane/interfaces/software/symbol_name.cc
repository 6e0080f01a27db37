#include "korvane/interfaces/software/symbol_name.h"

namespace common::software {
namespace {

// "__program.buffer.role.key"
std::string MakeBufferSymbolName(std::string_view program,
                                 std::string_view buffer, std::string_view role,
                                 std::string_view key) {
  std::string name = "__";
  name.append(program).append(".").append(buffer).append(".");
  return name.append(role).append(".").append(key);
}

}  // namespace

std::string MakeLoopBoundSymbolName(std::string_view program, LoopBound bound,
                                    int32_t dimension) {
  constexpr const char* kBounds[] = {"start", "end", "step"};
  std::string name = "__";
  name.append(program).append(".").append(kBounds[static_cast<int>(bound)]);
  return name.append(".").append(std::to_string(dimension));
}

std::string MakeInputSymbolName(std::string_view program,
                                std::string_view buffer, std::string_view key) {
  return MakeBufferSymbolName(program, buffer, "input", key);
}

std::string MakeOutputSymbolName(std::string_view program,
                                 std::string_view buffer,
                                 std::string_view key) {
  return MakeBufferSymbolName(program, buffer, "output", key);
}

std::string MakePaddingSymbolName(std::string_view program,
                                  std::string_view buffer,
                                  std::string_view key) {
  return MakeBufferSymbolName(program, buffer, "padding", key);
}

std::string MakeLineBufferSymbolName(std::string_view program,
                                     std::string_view buffer,
                                     std::string_view key) {
  std::string name = "__";
  name.append(program).append(".").append(buffer);
  return name.append(".").append(key);
}

std::string MakeUpdateBoundSymbolName(std::string_view program,
                                      std::string_view buffer,
                                      std::string_view key) {
  return MakeBufferSymbolName(program, buffer, "update_bound", key);
}

}  // namespace common::software
