#ifndef KORVANE_APPS_HALIDE_STAND_IN_PIPELINES_H_
#define KORVANE_APPS_HALIDE_STAND_IN_PIPELINES_H_

#include "ipu_runtime/fake_imx.h"

namespace korvane::halide {

// Lets the fake run simple forms of all pipelines in ipu_pipelines.h: pyramids
// are right, filters and searches take it that nothing has moved.
void AddStandInPipelines(ipu_runtime::FakeImx* fake);

}  // namespace korvane::halide

#endif  // KORVANE_APPS_HALIDE_STAND_IN_PIPELINES_H_
