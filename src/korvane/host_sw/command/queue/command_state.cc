#include "korvane/host_sw/command/queue/command_state.h"
