#include "db/field_types.h"
#include "db/record_filter.h"
#include "serialstart/customer_start_form.h"

#include "support/catalogue/test_catalogue.h"

namespace
{
class StartDialog : public testing::Test
{
protected:
    StartDialog()
    {
        owner.SetConfig(&sample.config);
        owner.SetDbs(&sample.database);
        vis.Init(&sample.config, &sample.database);
        owner.SetVisObject(&vis);
    }
    SampleCatalogue sample;
    TVisObject vis;
    TVakForm owner;
};
} // namespace

TEST_F(StartDialog, Tab)
{
    QWidget window;
    ShowStartDialog(&owner, TFormBrannokStartDlgEinstiegMain::New, {.parent = &window});
    window.resize(900, 600);
    window.show();
    QApplication::processEvents();
    const QWidget *w = &window;
    do {
        if (w->focusPolicy() & Qt::TabFocus)
            qWarning() << w->metaObject()->className() << w->objectName() << w->parentWidget()->objectName();
        w = w->nextInFocusChain();
    } while (w != &window);
}
