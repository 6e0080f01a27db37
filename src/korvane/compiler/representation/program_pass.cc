#include "korvane/compiler/representation/program_pass.h"

#include <atomic>

namespace korvane {
namespace {

// Works before main, whatever registers first.
std::atomic<void (*)(Program*)>& FindPass(ProgramPass pass) {
  static std::atomic<void (*)(Program*)> passes[2];
  return passes[static_cast<int>(pass)];
}

}  // namespace

void RegisterProgramPass(ProgramPass pass, void (*run)(Program*)) {
  FindPass(pass) = run;
}

void RunProgramPass(ProgramPass pass, Program* program) {
  void (*const run)(Program*) = FindPass(pass);
  if (run != nullptr) run(program);
}

}  // namespace korvane
