#pragma once

#include "ui/vak_form.h"

#include "imaging/named_pictures.h"

class QPushButton;

// A page of the viewer's start dialog: product search, part search, chapter tree, settings. The dialog asks the page
// that is shown for its selection, lets all of them add to the filter and starts what is selected.
class TFormDetailStartFormBase : public TVakForm
{
    Q_OBJECT

public:
    using TVakForm::TVakForm;

    struct Target {
        QString kind;
        VersionedKey node; // of the structure, or the name of a table such as DOKU
        QString key;
    };

    // Where the page's settings are.
    virtual void SetConfigKey(const QString &key) { m_configKey = key; }
    QString GetConfigKey() const { return m_configKey; }
    // What the host gave with the start dialog; the page reloads its lists. Repeated when the database or the language
    // changed.
    virtual void SetStartParameters(const QString &parameter1, const QString &parameter2) {}
    virtual void SetPageActive(bool active) { m_active = active; }
    bool GetPageActive() const { return m_active; }
    virtual void ResetPage() {}
    // The page lets go of the database: it was changed, or the dialog is closed.
    virtual void ReleasePage() {}
    virtual bool IsEmpty() { return false; }

    virtual bool CanStart() { return false; }
    // Opens what is selected; true when the page did it itself.
    virtual bool StartSelected() { return false; }
    virtual Target GetSelectedTarget() { return {}; }
    VersionedKey GetSelectedNode() { return GetSelectedTarget().node; }
    virtual VersionedKey GetSelectedModule() { return {}; }
    virtual TPicture GetPicture() { return {}; }

    // The page that is started sets the filter of the catalogue; the others add what is theirs.
    virtual void FillFilter(TVakFilter &filter);
    virtual void FillFilterExtra(TVakFilter &filter) {}
    // Keeps the page's filter in the configuration and tells everybody.
    virtual void ApplyStartFilter();

    std::function<void(TFormDetailStartFormBase &page)> OnSelectionChange;
    std::function<void(TFormDetailStartFormBase &page)> OnStart;
    std::function<void(TFormDetailStartFormBase &page, const TPicture &picture)> OnPicture;

protected:
    void DoSelectionChange();
    void DoStart();
    void DoShowPicture(const TPicture &picture);

private:
    QString m_configKey;
    bool m_active = false;
};
