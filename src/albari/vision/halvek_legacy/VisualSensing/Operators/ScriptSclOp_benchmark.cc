/*
 * Times map() on a logistic formula with a changing x; parsing is included, as each call parses
 * anew.
 */
#include <benchmark/benchmark.h>

#include "albari/vision/halvek_legacy/VisualSensing/Operators/ScriptSclOp.h"

FACE_NAMESPACE_BEGIN

namespace {

void BM_EvaluateFormula(benchmark::State& state) {
  vop_ScriptSclOp op;
  op.formula = "1/(1+exp(-x))";
  float x = 0;
  for (auto _ : state) benchmark::DoNotOptimize(op.map(x += 0.001f));
}
BENCHMARK(BM_EvaluateFormula);

}  // namespace

FACE_NAMESPACE_END
