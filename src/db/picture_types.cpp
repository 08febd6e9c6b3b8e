#include "db/picture_types.h"
