#pragma once

#include "base/file_transfer.h"
#include "config/config_facade.h"

// Whether the user trusts a server that the system does not know. He is asked once: his settings keep the certificate
// for that server. Without questions only such a one will do.
bool IsTrusted(const ServerCertificate &certificate, TVakConfig &config, bool canAsk);
