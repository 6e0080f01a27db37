#include "korvane/interfaces/hardware/hal_types.h"
