#include "vision/image/extended_row.h"
