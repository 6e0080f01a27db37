#include "base/weighted_error.h"
