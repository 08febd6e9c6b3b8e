#include "serialstart/serial_entry.h"

#include "moc_serial_entry.cpp"
