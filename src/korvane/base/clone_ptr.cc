#include "korvane/base/clone_ptr.h"
