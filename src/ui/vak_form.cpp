/*
 * Gives forms their shared objects and passes texts, calls and changes along the chain of owners.
 * Each form enters one list when it is made and leaves it when it is destroyed; the main form and
 * the owned forms are found in that list. A getter looks in the form's own context, then climbs
 * from owner to owner, and raises CVException if the search ends empty. A form's main panel can be
 * shown in another window, where a property on it still leads searches back to the form.
 */
#include "ui/vak_form.h"

#include "ui/form_helpers.h"
#include "ui/progress_dialogs.h"

#include "base/html_snippets.h"
#include "base/logs.h"
#include "base/translation.h"
#include "db/plugin_filter.h"
#include "db/record_filter.h"

#include <sched.h>

std::function<void(TVakForm &, TVakConfig &, const QString &)> TVakForm::ViewerFilterDialog;

namespace
{
// In the order of their making, so that owners stand before what they own.
std::vector<TVakForm *> &AllForms()
{
    static std::vector<TVakForm *> forms;
    return forms;
}

constexpr const char *FormProperty = "formOfPanel";

constexpr auto NoConfig = u"Kann kein gültiges VakConfig-Object ermitteln";
constexpr auto NoDbs = u"Kann kein gültiges VakDbs-Object ermitteln";

template <typename Object>
Object &Existing(Object *object, const char16_t *message)
{
    if (!object)
        throw CVException(QString::fromUtf16(message));
    return *object;
}

// Lets Enter press the button that has the focus, or else the default button, of a panel that is shown outside its
// form. Within the form the dialog does it.
class PanelEnterKey : public QObject
{
public:
    // The panel is the parent, so the filter goes with it, and the form deletes the panel before
    // m_form could dangle.
    PanelEnterKey(QWidget *panel, const QWidget *form) : QObject(panel), m_panel(panel), m_form(form)
    {
        panel->installEventFilter(this);
    }

protected:
    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() != QEvent::KeyPress || m_panel->window() == m_form)
            return false;
        const int key = static_cast<QKeyEvent *>(event)->key();
        if (key != Qt::Key_Return && key != Qt::Key_Enter)
            return false;
        auto *pressed = qobject_cast<QPushButton *>(QApplication::focusWidget());
        for (QPushButton *button : m_panel->findChildren<QPushButton *>()) {
            if (!pressed && button->isDefault() && button->isVisible())
                pressed = button;
        }
        if (pressed)
            pressed->click();
        // The key is used up once a button was found, even a disabled one, on which click does
        // nothing. Otherwise it travels on.
        return pressed;
    }

private:
    QWidget *const m_panel;
    const QWidget *const m_form;
};

void SetSchedulingPolicy(int policy)
{
    // For this thread, which does the long runs. Unlike a lower priority it can be taken back by everybody.
    const sched_param none = {};
    // 0 means the calling thread. SCHED_BATCH and SCHED_OTHER both demand a priority of 0, hence
    // the zeroed parameter.
    sched_setscheduler(0, policy, &none);
}
} // namespace

TVakForm::TVakForm(QObject *owner) : TCVForm(owner)
{
    AllForms().push_back(this);
}

TVakForm::~TVakForm()
{
    std::erase(AllForms(), this);
    // A panel shown in another window is no child of the form and would outlive it. If it is gone
    // already, the QPointer is null and nothing happens.
    delete m_mainPanel;
}

TVakForm *TVakForm::FindForm(const QObject *component)
{
    while (component) {
        if (auto *form = qobject_cast<TVakForm *>(const_cast<QObject *>(component)))
            return form;
        // Asked before the parent, because the parent of a panel shown elsewhere leads into the
        // other window. From a button in such a panel the search goes to the panel and then
        // straight to its form.
        if (auto *form = component->property(FormProperty).value<TVakForm *>())
            return form;
        const auto *owned = qobject_cast<const TCVForm *>(component);
        component = owned ? owned->Owner() : component->parent();
    }
    return nullptr;
}

TVakForm *TVakForm::GetMainForm()
{
    return AllForms().empty() ? nullptr : AllForms().front();
}

// Each object is searched for by itself: a form with its own config but no dbs uses that config
// together with the dbs of the nearest owner that has one.
template <typename Object>
Object *TVakForm::Find(const TVakForm *form, Object *Context::*object)
{
    while (form && !(form->m_context.*object))
        form = form->OwnerForm();
    return form ? form->m_context.*object : nullptr;
}

TVakConfig &TVakForm::GetConfig() const
{
    return Existing(Find(this, &Context::config), NoConfig);
}

TVakConfig &TVakForm::GetSecondConfig() const
{
    return Existing(Find(this, &Context::secondConfig), NoConfig);
}

TVakDbs &TVakForm::GetDbs() const
{
    return Existing(Find(this, &Context::dbs), NoDbs);
}

TVakDbs &TVakForm::GetSecondDbs() const
{
    return Existing(Find(this, &Context::secondDbs), NoDbs);
}

TVakUserAdmin &TVakForm::GetUserAdmin() const
{
    return Existing(Find(this, &Context::userAdmin), NoDbs);
}

TVisObject &TVakForm::GetVisObject() const
{
    return Existing(Find(this, &Context::vis), u"Kein gueltiges Vis-Objekt");
}

// Starts one form higher, so a form with its own config still reaches the one around it. Without
// an owner it raises.
TVakConfig &TVakForm::GetOwnerConfig() const
{
    return Existing(Find(OwnerForm(), &Context::config), NoConfig);
}

TVakDbs &TVakForm::GetOwnerDbs() const
{
    return Existing(Find(OwnerForm(), &Context::dbs), NoDbs);
}

bool TVakForm::HasConfig() const
{
    return Find(this, &Context::config);
}

bool TVakForm::HasOwnerDbs() const
{
    return Find(OwnerForm(), &Context::dbs);
}

bool TVakForm::HasSecondDbs() const
{
    return Find(this, &Context::secondDbs);
}

TCVLPluginManager &TVakForm::GetLanguagePluginManager()
{
    return Existing(::GetLanguagePluginManager(), u"Kann kein gültiges VakCVL -Object ermitteln");
}

TBaseFilterWrapper *TVakForm::GetFilterWrapper()
{
    return ::GetFilterWrapper();
}

QString TVakForm::GetViewerLanguage() const
{
    return GetConfig().GetViewerLanguage();
}

// The owner is asked first and asks its own in turn, so the outermost form answers before the
// inner ones. This form's configuration counts only when that answer is empty.
QString TVakForm::GetDataBaseLanguage() const
{
    const TVakForm *owner = OwnerForm();
    const QString language = owner ? owner->GetDataBaseLanguage() : QString();
    return language.isEmpty() ? GetConfig().GetDataBaseLanguage() : language;
}

QString TVakForm::GetDokuLanguage() const
{
    const TVakForm *owner = OwnerForm();
    const QString language = owner ? owner->GetDokuLanguage() : QString();
    return language.isEmpty() ? GetConfig().GetDokuLanguage() : language;
}

QString TVakForm::GetRootNodeCaption(const QString &language) const
{
    TVakConfig &config = GetConfig();
    const bool inDataBaseLanguage = config.HasFiles() && config.ReadBool(u"Global\\RootNodeLanguage"_s, false);
    return TranslateText(u"!!Gesamter Katalog"_s, inDataBaseLanguage ? GetDataBaseLanguage() : language);
}

void TVakForm::LanguageChanged()
{
    TranslateComponentTree(this);
    if (m_mainPanel && !isAncestorOf(m_mainPanel))
        TranslateComponentTree(m_mainPanel);
}

void TVakForm::ForEachOwnedForm(const std::function<bool(TVakForm &)> &call, Order order)
{
    // Copied before the first call, because calls may make or delete forms and so change AllForms.
    // A form deleted meanwhile leaves a null pointer and is skipped; one made meanwhile is not
    // called.
    std::vector<QPointer<TVakForm>> owned;
    for (TVakForm *form : AllForms()) {
        const TVakForm *owner = form->OwnerForm();
        while (owner && owner != this)
            owner = owner->OwnerForm();
        if (owner)
            owned.emplace_back(form);
    }
    if (order == NewestFirst)
        std::reverse(owned.begin(), owned.end());
    for (const QPointer<TVakForm> &form : owned) {
        // The try stands inside the loop, so an exception ends one call, while a result of false
        // ends the whole round.
        try {
            if (form && !call(*form))
                return;
        } catch (const std::exception &e) {
            ReportUnhandled(e);
        }
    }
}

void TVakForm::SetMainPanel(QWidget *panel)
{
    // Stored first, because EmbedInto does nothing without it. The panel must not be null.
    m_mainPanel = panel;
    panel->setProperty(FormProperty, QVariant::fromValue(this));
    new PanelEnterKey(panel, this);
    EmbedInto(nullptr);
}

void TVakForm::EmbedInto(QWidget *parent)
{
    if (!m_mainPanel)
        return;
    if (!parent)
        parent = this;
    // Being a child is not enough: a panel made with the form as its parent still has to enter the
    // layout.
    if (m_mainPanel->parentWidget() == parent && parent->layout() && parent->layout()->indexOf(m_mainPanel) >= 0)
        return;
    // Otherwise deleting the earlier window later would pull the panel out of its new place.
    disconnect(m_hostWindowGone);
    if (!parent->layout()) {
        auto *layout = new QVBoxLayout(parent);
        layout->setContentsMargins({});
    }
    parent->layout()->addWidget(m_mainPanel);
    m_mainPanel->show();
    // Qt emits destroyed before it deletes the children, so the panel moves back in time to
    // survive its host.
    if (parent != this)
        m_hostWindowGone = connect(parent, &QObject::destroyed, this, [this] { EmbedInto(nullptr); });
}

void TVakForm::ShowStatusText(const QString &text, int panel)
{
    auto *statusBar = findChild<QStatusBar *>();
    if (!statusBar) {
        if (auto *owner = qobject_cast<TVakForm *>(Owner()))
            owner->ShowStatusText(text, panel);
        return;
    }
    const QList<QLabel *> panels = statusBar->findChildren<QLabel *>(Qt::FindDirectChildrenOnly);
    if (panels.isEmpty()) {
        statusBar->showMessage(HtmlSnippetToText(text, true));
        return;
    }
    // With three panels and a preferred one of 1, a request for 5 lands in panel 1. A preference
    // of -1 is clamped to 0, one of 4 to 2.
    if (panel < 0 || panel >= panels.size())
        panel = std::clamp(m_preferredStatusPanel, 0, int(panels.size()) - 1);
    panels.at(panel)->setText(text);
}

void TVakForm::ShowBusyAnimation(bool visible)
{
    if (auto *progress = findChild<TCVBiAutoProgress *>()) {
        progress->SetEnableAnimation(visible);
        progress->setVisible(visible);
    } else if (auto *owner = qobject_cast<TVakForm *>(Owner())) {
        owner->ShowBusyAnimation(visible);
    }
}

void TVakForm::ShowRelatedInfo(const TRelInfoData &data)
{
    if (OnRelatedInfo)
        OnRelatedInfo(*this, data);
}

void TVakForm::SendToBackground()
{
    SetSchedulingPolicy(SCHED_BATCH);
    QWidget *window = GetMainWindow() ? GetMainWindow() : this;
    if (window->isVisible())
        window->setWindowState(window->windowState() | Qt::WindowMinimized);
}

void TVakForm::RestoreFromBackground()
{
    SetSchedulingPolicy(SCHED_OTHER);
    SetMinimizedTitle({});
    QWidget *window = GetMainWindow() ? GetMainWindow() : this;
    // Clears the minimised flag alone, so a maximised window comes back maximised.
    window->setWindowState(window->windowState() & ~Qt::WindowMinimized);
    if (!QApplication::activeWindow()) {
        raise();
        activateWindow();
    }
}

void TVakForm::SetMinimizedTitle(const QString &title)
{
    UserInteraction::Current().ShowMinimizedTitle(title);
}

bool TVakForm::ShowFilterState(const TVakFilter *filter, QLabel *label)
{
    if (!filter)
        return false;
    if (label) {
        const bool active = filter->Defined && filter->HasActiveVisibleFilter();
        label->setText(active ? TranslateText(u"!!Aktiv"_s) : QString());
        label->setStyleSheet(active ? u"color: red; font-weight: bold"_s : QString());
    }
    return filter->ShowFilterPanel();
}

bool TVakForm::EditViewerFilter(TVakFilter &filter, TVakConfig *config, const QString &caption)
{
    try {
        TVakConfig &used = config ? *config : GetConfig();
        filter.LoadFromConfig(used, GetFilterWrapper());
        if (!filter.Defined) {
            ShowInfoMessage(TranslateText(u"!!Keine Filter konfiguriert"_s));
            return false;
        }
        // The dialog gets the configuration and not the filter, so its changes arrive through the
        // second load. While no dialog is set, the empty function raises, which the catch turns
        // into false.
        ViewerFilterDialog(*this, used, caption);
        filter.LoadFromConfig(used, GetFilterWrapper());
        return filter.HasActiveVisibleFilter();
    } catch (const std::exception &e) {
        ReportUnhandled(e);
        return false;
    }
}

bool TPelmarDataForm::Save()
{
    if (!CanSave())
        return false;
    // Opened before DoSave so that it spans all its writes. If DoSave raises, Finish is not
    // reached.
    ConfigCache settings(GetConfig());
    DoSave();
    settings.Finish();
    return true;
}

void TPelmarOptForm::SetChanged(bool changed)
{
    m_changed = changed;
    // False climbs too and clears the mark of the owners.
    if (auto *owner = qobject_cast<TPelmarOptForm *>(Owner()))
        owner->SetChanged(changed);
}

#include "moc_vak_form.cpp"
