#include "serialstart/start_dialog.h"

#include "moc_start_dialog.cpp"
