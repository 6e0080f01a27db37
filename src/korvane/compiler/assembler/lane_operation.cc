#include "korvane/compiler/assembler/lane_operation.h"

namespace korvane::assembler {
namespace {

bool HasPrefix(std::string_view name, std::string_view prefix) {
  return name.substr(0, prefix.size()) == prefix;
}

}  // namespace

bool IsMad(std::string_view operation) {
  return HasPrefix(operation, "mad") || HasPrefix(operation, "msub");
}

bool IsNarrowMad(std::string_view operation) {
  return HasPrefix(operation, "madn") || HasPrefix(operation, "msubn");
}

bool HasWideResult(std::string_view mad) {
  return IsMad(mad) && mad.back() == 'w';
}

bool HasDataResult(std::string_view operation) {
  return IsOneOf(operation, {"or", "add", "sub", "max", "min", "abs", "sel",
                             "clz", "shr", "avg", "shl", "and", "xor", "not",
                             "mov", "popc", "satu", "absadd"});
}

}  // namespace korvane::assembler
