#include "llv_pipelines/noise_map.h"
