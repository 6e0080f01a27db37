#include "korvane/host_sw/hal/hal_types.h"
