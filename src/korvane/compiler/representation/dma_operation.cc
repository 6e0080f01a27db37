#include "korvane/compiler/representation/dma_operation.h"
