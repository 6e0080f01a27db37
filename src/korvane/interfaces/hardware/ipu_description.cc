#include "korvane/interfaces/hardware/ipu_description.h"
