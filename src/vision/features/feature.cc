#include "vision/features/feature.h"
