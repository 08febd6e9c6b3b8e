#include "ui/start_page.h"

void TFormDetailStartFormBase::GetSelectedNode(QString &node, QString &version)
{
    const Target target = GetSelectedTarget();
    node = target.node;
    version = target.version;
}

void TFormDetailStartFormBase::GetSelectedModule(QString &module, QString &version)
{
    module.clear();
    version.clear();
}
