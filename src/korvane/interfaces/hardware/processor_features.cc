#include "korvane/interfaces/hardware/processor_features.h"
