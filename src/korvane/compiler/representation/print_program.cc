// Prints image processor programs as the compiler sees them:
//
//   korvane_print_program < sum.visa
//
// A text that is no program gives an error and exit status 1.

#include <iostream>
#include <iterator>
#include <string>

#include "korvane/compiler/representation/isa_parser.h"

int main() {
  const std::string text{std::istreambuf_iterator<char>(std::cin), {}};
  const auto programs = korvane::ParseProgramsFromString(text);
  if (!programs.ok()) {
    std::cerr << programs.status().message() << "\n";
    return 1;
  }
  for (const auto& program : *programs) std::cout << program->ToString();
  return 0;
}
