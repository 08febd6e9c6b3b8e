/*
 * Starts the Java machine and lets the bridge fetch its globals through a temporary host, after
 * which the former host is put back.
 */
#include "support/java_test.h"

#include "base/host_services.h"
#include "base/java_bridge.h"
#include "base/java_vm.h"

namespace
{
class JavaHost : public HostServices
{
    JNIEnv *GetJniEnv() override { return JavaVm::Env(); }
};
} // namespace

void StartJava()
{
    JavaVm::Start(JavaVm::AllJars());
    // The bridge asks only once.
    auto formerHost = HostServices::Install(std::make_unique<JavaHost>());
    InitJniGlobals();
    HostServices::Install(std::move(formerHost));
}
