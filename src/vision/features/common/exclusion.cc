#include "vision/features/common/exclusion.h"
