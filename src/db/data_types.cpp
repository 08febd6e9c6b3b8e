#include "db/data_types.h"
