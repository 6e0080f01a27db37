#include "korvane/host_sw/api/stripe_configuration.h"
