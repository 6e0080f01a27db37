#include "vision/sfm/ransac_solver.h"
