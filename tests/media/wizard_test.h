/*
 * Drives a wizard through its own widgets: tests click buttons and fill fields by object name, and
 * the name of the notebook's current page tells how far they got.
 */
#pragma once

#include "media_test.h"

#include "support/modal_window.h"
#include "support/sample_forms.h"
#include "support/scripted_user.h"

#include <QAbstractButton>
#include <QLineEdit>
#include <QStackedWidget>

// Goes through a wizard as people do.
class WizardTest : public SampleForms
{
protected:
    static void Click(const QWidget &wizard, const QString &name) { Find<QAbstractButton>(wizard, name).click(); }
    static void Type(const QWidget &wizard, const QString &edit, const QString &text)
    {
        Find<QWidget>(wizard, edit).findChild<QLineEdit *>()->setText(text);
    }
    static QString Page(const QWidget &wizard)
    {
        return Find<QStackedWidget>(wizard, u"Notebook"_s).currentWidget()->objectName();
    }
    // From the first page to the one with this name.
    static void GoTo(const QWidget &wizard, const QString &page)
    {
        // Eight clicks at most, so a page that refuses to be left ends in a failed check and not
        // in an endless loop.
        for (int i = 0; i < 8 && Page(wizard) != page; ++i)
            Click(wizard, u"btnWeiter"_s);
        EXPECT_EQ(Page(wizard), page);
    }

    StoredTempDir folder;
};
