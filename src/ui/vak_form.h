#pragma once

#include "ui/cv_form.h"

#include "db/catalogue_db.h"
#include "db/model/navigation_path.h"

class QLabel;
class TBaseFilterWrapper;
class TCVLPluginManager;
class TVakFilter;
class TVakUserAdmin;
class TVisObject;

// Base of the catalogue's forms. They find the shared objects through their owners: a form made with another form, or
// anything in one, as its owner works on the same configuration and database, unless it is given its own. The program's
// main window owns them all and tells them what happened; a form overrides what concerns it.
class TVakForm : public TCVForm
{
    Q_OBJECT

public:
    explicit TVakForm(QObject *owner = nullptr);
    ~TVakForm() override;

    // The form that a component is in, or else belongs to through its owners; null when there is none. A panel counts
    // as part of its form wherever it is shown.
    static TVakForm *FindForm(const QObject *component);
    // The oldest one, which owns the others; null while there is none.
    static TVakForm *GetMainForm();

    // The form's own object or else that of its owners. Raise CVException when there is none.
    TVakConfig &GetConfig() const;
    TVakConfig &GetSecondConfig() const;
    TVakDbs &GetDbs() const;
    TVakDbs &GetSecondDbs() const;
    TVakUserAdmin &GetUserAdmin() const;
    TVisObject &GetVisObject() const;
    // From the owners, whatever the form has itself.
    TVakConfig &GetOwnerConfig() const;
    TVakDbs &GetOwnerDbs() const;
    bool HasConfig() const;
    bool HasOwnerDbs() const;
    bool HasSecondDbs() const;
    // Program-wide. The wrapper is null while there is none.
    static TCVLPluginManager &GetLanguagePluginManager();
    static TBaseFilterWrapper *GetFilterWrapper();

    // The objects stay with the caller and must live as long as the form. Null: those of the owners again.
    void SetConfig(TVakConfig *config) { m_context.config = config; }
    void SetSecondConfig(TVakConfig *config) { m_context.secondConfig = config; }
    void SetDbs(TVakDbs *dbs) { m_context.dbs = dbs; }
    void SetSecondDbs(TVakDbs *dbs) { m_context.secondDbs = dbs; }
    void SetUserAdmin(TVakUserAdmin *userAdmin) { m_context.userAdmin = userAdmin; }
    void SetVisObject(TVisObject *vis) { m_context.vis = vis; }

    // Codes in upper case. The main window asks the program that it runs in.
    virtual QString GetViewerLanguage() const;
    virtual QString GetDataBaseLanguage() const;
    virtual QString GetDokuLanguage() const;
    // "Whole catalogue", in the database language where the configuration asks for it, else in the given one.
    QString GetRootNodeCaption(const QString &language) const;

    // What happened. Override to react; the base only translates the form again.
    virtual void LanguageChanged();
    virtual void DatabaseChanged() {}
    virtual void FilterChanged(QObject *sender) {}
    // An event of the program by its name, with a record and lines where it has them.
    virtual void HandleHostEvent(int kind, const QByteArray &name, const TVakRecord *record,
                                 const QList<QByteArray> &ansiLines, const QStringList &lines)
    {
    }
    // False keeps the program open; with force it closes anyway.
    virtual bool QueryCanClose(bool force) { return true; }
    // One slice of at most 100 ms of background work; true while more is left.
    virtual bool ApplicationIdle() { return false; }

    enum Order { OldestFirst, NewestFirst };
    // Calls every form that this one owns, directly or through others, until a call returns false. Forms may open and
    // close meanwhile. What one of them raises is shown and the others are still called.
    void ForEachOwnedForm(const std::function<bool(TVakForm &)> &call, Order order = OldestFirst);

    // Moves the main panel into another window, which it fills; null takes it back. It comes back by itself when the
    // other window is deleted, and goes with the form.
    virtual void EmbedInto(QWidget *parent);
    QWidget *GetMainPanel() const { return m_mainPanel; }

    // Chapter and structure trees rebuild themselves only while updates are enabled.
    virtual void SetUpdateEnabled(bool enabled) { m_updateEnabled = enabled; }
    bool GetUpdateEnabled() const { return m_updateEnabled; }
    // In a panel of the status bar, or of that of the owner: the one asked for, else the preferred one, else the first.
    virtual void ShowStatusText(const QString &text, int panel = -1);
    void SetPreferredStatusPanel(int panel) { m_preferredStatusPanel = panel; }
    // Shows the form's TCVBiAutoProgress, or that of its owner.
    virtual void ShowBusyAnimation(bool visible);

    std::function<void(TVakForm &sender, const TRelInfoData &data)> OnRelatedInfo;
    virtual void ShowRelatedInfo(const TRelInfoData &data);

    // For long runs: minimises the form and lets other programs go first.
    void SendToBackground();
    void RestoreFromBackground();
    // What the task bar shows while the program is minimised; empty: its own title again.
    static void SetMinimizedTitle(const QString &title);

    // The label says whether a filter is active. Returns whether the filter panel is to be shown.
    bool ShowFilterState(const TVakFilter *filter, QLabel *label);
    // Lets the user set the display filter, kept in the configuration, or in the form's own when it is null. Returns
    // whether the filter is active afterwards. Never raises.
    bool EditViewerFilter(TVakFilter &filter, TVakConfig *config = nullptr, const QString &caption = {});
    // The dialog for it; the start dialog's folder provides it.
    static std::function<void(TVakForm &owner, TVakConfig &config, const QString &caption)> ViewerFilterDialog;

protected:
    // For forms that can be shown inside others: the panel that holds everything. The form lays it out.
    void SetMainPanel(QWidget *panel);

private:
    struct Context {
        TVakConfig *config = nullptr;
        TVakConfig *secondConfig = nullptr;
        TVakDbs *dbs = nullptr;
        TVakDbs *secondDbs = nullptr;
        TVakUserAdmin *userAdmin = nullptr;
        TVisObject *vis = nullptr;
    };
    template <typename Object>
    static Object *Find(const TVakForm *form, Object *Context::*object);
    TVakForm *OwnerForm() const { return FindForm(Owner()); }

    Context m_context;
    QPointer<QWidget> m_mainPanel;
    QMetaObject::Connection m_hostWindowGone;
    bool m_updateEnabled = true;
    int m_preferredStatusPanel = -1;
};

// Pages of the program's options and of wizards.

class TPelmarDataForm : public TVakForm
{
    Q_OBJECT

public:
    using TVakForm::TVakForm;

    virtual bool CanSave() { return true; }
    // Writes the settings in one go; false when they cannot be saved now.
    bool Save();

protected:
    virtual void DoSave() {}
};

class TPelmarOptForm : public TPelmarDataForm
{
    Q_OBJECT

public:
    using TPelmarDataForm::TPelmarDataForm;

    // Reads the settings into the controls.
    virtual void LoadSettings() {}
    // Every option form around this one learns of it.
    virtual void SetChanged(bool changed);
    bool GetChanged() const { return m_changed; }
    virtual void SetModified(bool modified) { m_modified = modified; }
    bool GetModified() const { return m_modified; }
    virtual void SetTitleText(const QString &text) { m_titleText = text; }
    QString GetTitleText() const { return m_titleText; }
    // False when the settings just saved make others void, such as another type of database.
    virtual bool CheckKeepSettings() { return true; }

private:
    bool m_changed = false;
    bool m_modified = false;
    QString m_titleText;
};
