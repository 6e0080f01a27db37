#include "korvane/host_sw/command/transport/command_transport_interface.h"
