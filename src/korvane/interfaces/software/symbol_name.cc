/*
 * Builds the dotted names of numbers that a program receives at run time. Each Make function
 * passes its parts in order to JoinSymbolName, which alone decides the separators. Nothing is
 * stored between calls, and the parts are used as they come, without a check.
 */
#include "korvane/interfaces/software/symbol_name.h"

#include <initializer_list>

namespace common::software {
namespace {

// "__program.buffer.role.key"
std::string JoinSymbolName(std::initializer_list<std::string_view> parts) {
  std::string name;
  for (const std::string_view part : parts) {
    // The name is empty only before the first part, since "__" goes in with it: "k", "end", "0"
    // grow to "__k", "__k.end", "__k.end.0". An empty part still gets its separator.
    name.append(name.empty() ? "__" : ".").append(part);
  }
  return name;
}

}  // namespace

std::string MakeLoopBoundSymbolName(std::string_view program, LoopBound bound,
                                    int32_t dimension) {
  // Indexed by the value of LoopBound, so the order here must follow the enum.
  constexpr const char* kBounds[] = {"start", "end", "step"};
  return JoinSymbolName(
      {program, kBounds[static_cast<int>(bound)], std::to_string(dimension)});
}

std::string MakeInputSymbolName(std::string_view program,
                                std::string_view buffer, std::string_view key) {
  return JoinSymbolName({program, buffer, "input", key});
}

std::string MakeOutputSymbolName(std::string_view program,
                                 std::string_view buffer,
                                 std::string_view key) {
  return JoinSymbolName({program, buffer, "output", key});
}

std::string MakePaddingSymbolName(std::string_view program,
                                  std::string_view buffer,
                                  std::string_view key) {
  return JoinSymbolName({program, buffer, "padding", key});
}

std::string MakeLineBufferSymbolName(std::string_view program,
                                     std::string_view buffer,
                                     std::string_view key) {
  return JoinSymbolName({program, buffer, key});
}

std::string MakeUpdateBoundSymbolName(std::string_view program,
                                      std::string_view buffer,
                                      std::string_view key) {
  return JoinSymbolName({program, buffer, "update_bound", key});
}

}  // namespace common::software
