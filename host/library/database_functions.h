#pragma once

#include "db/catalogue_db.h"
#include "hostlink/host_api.h"

// Lets the library work with the database, which must live as long as the record is used. One for each process.
void OfferDatabase(THostFunctionRecord &record, TVakDbs &database);
// Takes out what older programs did not offer where there is an older procedure for the same.
void RemoveNewerDatabaseFunctions(THostFunctionRecord &record);
