#include "pellux/brivane/utils/inference_engine.h"
