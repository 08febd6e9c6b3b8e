#include "db/field_types.h"
