#include "korvane/compiler/execution/io_model.h"
