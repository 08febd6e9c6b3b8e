#include "serialstart/fallback_language.h"

#include "moc_fallback_language.cpp"
