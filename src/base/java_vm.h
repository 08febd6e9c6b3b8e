#pragma once

#include "base/exceptions.h"

#include <jni.h>

// Starts the one Java machine of a process. Only the host and test programs call it: the library gets the environment
// from its host. No jar can be added later, so all of them are given here.
namespace JavaVm
{
// Our own jar and the system's jars that the program uses, as native paths; raises CVException when one is missing.
QStringList AllJars();
// The same jars without those that are missing.
QStringList FindJars(QStringList &missing);

// Starts the machine, headless, with these jars on its class path; does nothing when it runs already. Raises
// CVException.
void Start(const QStringList &jars, const QStringList &options = {});
// The environment of the calling thread; null while no machine runs.
JNIEnv *Env();
// Ends the machine; nothing may use Java afterwards.
void Destroy();
} // namespace JavaVm
