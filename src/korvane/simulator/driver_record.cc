#include "korvane/simulator/driver_record.h"
