#ifndef KORVANE_COMPILER_TESTING_ARITHMETIC_CHECK_H_
#define KORVANE_COMPILER_TESTING_ARITHMETIC_CHECK_H_

#include <functional>
#include <string>

#include "gmock/gmock.h"
#include "korvane/compiler/representation/program.h"
#include "korvane/interfaces/hardware/hw_config.h"

// How passes that rewrite arithmetic are tested: with many random numbers, a
// program must compute the same before and after them.
//
//   ArithmeticCase division;
//   division.code = "def.s t0; div.s t1 <- t0, 7; dump.s t1;";
//   division.pass = [](Program* program) {
//     LowerDivision(program).Translate();
//   };
//   division.result = Not(HasSubstr("div."));
//   CheckArithmetic(division);
namespace korvane {

struct ArithmeticCase {
  // Without blocks. Each def stands for a random number, and what is dumped is
  // compared.
  std::string code;
  std::function<void(Program*)> pass;
  // The code that the pass leaves, as CodeOf() gives it.
  testing::Matcher<std::string> result = testing::_;
  int rounds = 100'000;
  // Whether the first def stands for every number that it can hold, one after
  // the other.
  bool tries_all = false;
  // How far a result may be off, as a part of the largest number that is
  // dumped.
  double tolerance = 0;
  common::hardware::IsaVersion isa_version =
      common::hardware::IsaVersion::PELMAR;
};

void CheckArithmetic(const ArithmeticCase& arithmetic_case);

}  // namespace korvane

#endif  // KORVANE_COMPILER_TESTING_ARITHMETIC_CHECK_H_
