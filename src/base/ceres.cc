#include "base/ceres.h"
