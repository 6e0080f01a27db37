#include "korvane/host_sw/command/transport/command_timeouts.h"
