#include "llv_pipelines/pyramid.h"
