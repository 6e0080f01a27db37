#include "research/ombrin/flow/opengl31/gl_name.h"
