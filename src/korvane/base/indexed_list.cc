#include "korvane/base/indexed_list.h"
