#include "serialstart/customer_start_form.h"

#include "moc_customer_start_form.cpp"
