#include "llv_pipelines/alignment.h"
