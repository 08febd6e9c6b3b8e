#pragma once

class PluginLibrary;

// Lets the library do a long job of the authoring program by itself, as batches do: first its name, then up to six
// texts. Nobody is asked. Raises CVException when it failed; its log says why.
void RunJob(const PluginLibrary &library, const QStringList &job);
