#include "korvane/interfaces/hardware/hw_config.h"
