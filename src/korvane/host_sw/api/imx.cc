#include "korvane/host_sw/api/imx.h"
