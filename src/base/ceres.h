#ifndef BASE_CERES_H_
#define BASE_CERES_H_

// The one way to Ceres Solver. Its headers define LOG, CHECK and more for
// another log, which would silently replace ours.

#include "base/check.h"
#include "base/log.h"
#include "base/vlog.h"

#pragma push_macro("CHECK")
#pragma push_macro("CHECK_EQ")
#pragma push_macro("CHECK_GE")
#pragma push_macro("CHECK_GT")
#pragma push_macro("CHECK_LE")
#pragma push_macro("CHECK_LT")
#pragma push_macro("CHECK_NE")
#pragma push_macro("CHECK_NOTNULL")
#pragma push_macro("LOG")
#pragma push_macro("LOG_EVERY_POW_2")
#pragma push_macro("LOG_FIRST_N")
#pragma push_macro("PLOG")
#pragma push_macro("VLOG")
#pragma push_macro("VLOG_IS_ON")

#undef CHECK
#undef CHECK_EQ
#undef CHECK_GE
#undef CHECK_GT
#undef CHECK_LE
#undef CHECK_LT
#undef CHECK_NE
#undef CHECK_NOTNULL
#undef LOG
#undef LOG_EVERY_POW_2
#undef LOG_FIRST_N
#undef PLOG
#undef VLOG
#undef VLOG_IS_ON

#include "ceres/ceres.h"
#include "ceres/gradient_problem.h"
#include "ceres/gradient_problem_solver.h"
#include "ceres/jet.h"
#include "ceres/rotation.h"

#pragma pop_macro("CHECK")
#pragma pop_macro("CHECK_EQ")
#pragma pop_macro("CHECK_GE")
#pragma pop_macro("CHECK_GT")
#pragma pop_macro("CHECK_LE")
#pragma pop_macro("CHECK_LT")
#pragma pop_macro("CHECK_NE")
#pragma pop_macro("CHECK_NOTNULL")
#pragma pop_macro("LOG")
#pragma pop_macro("LOG_EVERY_POW_2")
#pragma pop_macro("LOG_FIRST_N")
#pragma pop_macro("PLOG")
#pragma pop_macro("VLOG")
#pragma pop_macro("VLOG_IS_ON")

#endif  // BASE_CERES_H_
