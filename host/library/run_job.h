#pragma once

struct AutomationJob;
class PluginLibrary;

// Raises CVException with a list of the jobs when there is none of that name.
const AutomationJob &RequireJob(const QString &name);

// Lets the library do a long job of the authoring program by itself, as batches do: first its name, then up to six
// texts. Nobody is asked. Raises CVException when it failed; its log says why.
void RunJob(const PluginLibrary &library, const QStringList &job);
