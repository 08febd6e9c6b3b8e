/*
 * Edits three groups of settings in one dialog: the columns of each parts list type, the part
 * search, and the tabs of the search window. The types are copied into m_types, and a single
 * column editor serves them all: ShowType takes its entries over into the type that is left and
 * loads the next one. OK leads to Store, which writes the changed types and lets the other two
 * pages save themselves.
 */
#include "host/authoring/list_settings_form.h"

#include "host/browsing/search_window.h"

#include "catalog/forms/column_editor.h"
#include "catalog/forms/part_search_setup.h"
#include "db/model/database_description.h"
#include "search/forms/search_page_list.h"
#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"

#include <QListWidget>

ListSettingsForm::ListSettingsForm(QObject *owner)
    : TVakForm(owner), m_names(new QListWidget), m_columns(new TFormStkListeFelderIntern(this)),
      m_search(new TFormSearchPartSetup(this)), m_searchPages(new TBaseFormListEdit(this))
{
    setObjectName(u"ListSettingsForm"_s);
    setWindowTitle(u"!!Stücklisten und Teilesuche"_s);
    auto *buttons = new TCVButtonPanel(dsDialog, {btOK, btAbbrechen});
    buttons->OnClickOk = [this] { Store(); };
    auto *pages = new QTabWidget;
    pages->setObjectName(u"Pages"_s);
    pages->addTab(MakeTypesPage(), u"!!Stücklisten"_s);
    pages->addTab(ScrollWhereTooSmall(MakeSearchPage()), u"!!Teilesuche"_s);
    pages->addTab(MakeWindowPage(), u"!!Suchfenster"_s);
    LayOutDialog(this, nullptr, buttons)->addWidget(pages);
    PrepareLayout();
    if (const QString variant = GetConfig().ReadVariant; !variant.isEmpty())
        setWindowTitle(windowTitle() + u": "_s + variant);
    ResizeToText(130, 40);
    // Fires currentRowChanged, which loads the first type into the editor through ShowType. The
    // connection made in MakeTypesPage must exist by then.
    m_names->setCurrentRow(0);
    AskBeforeLoss([this] {
        // m_changed learns of an edit only when its type is left, so the editor is asked about the
        // type it is showing.
        return m_columns->GetChanged() || std::ranges::find(m_changed, true) != m_changed.end() ||
               m_search->HasChanges() || m_searchPages->HasChanges();
    });
}

QWidget *ListSettingsForm::MakeTypesPage()
{
    TStuecklistenDescription types;
    GetConfig().AssignStuecklistenDescription(types);
    m_names->setObjectName(u"Types"_s);
    for (int i = 0; i < types.Count(); ++i) {
        const TEbenenDaten &type = types.GetEbeneByIndex(i);
        const QString name = type.Text.GetTextWithFallback(GetViewerLanguage());
        m_names->addItem(name.isEmpty() ? type.levelKey : name);
        // Rows and m_types share their index. ShowType hands out pointers to these elements, so
        // the vector must not grow once a type has been shown.
        m_types.push_back(type);
    }
    m_changed.resize(m_types.size());
    m_columns->GetMainPanel()->setEnabled(!m_types.empty());
    connect(m_names, &QListWidget::currentRowChanged, this, Guarded(this, &ListSettingsForm::ShowType));

    auto *page = new QWidget;
    auto *editor = new QWidget;
    (new QVBoxLayout(editor))->setContentsMargins({});
    m_columns->SetRows({frFeldName, frBreite, frText, frAusBaugruppe, frMussFeld, frVisible, frPosFeld, frPosFeld3D,
                        frSortFeld, frBlattIndex, frInHotSpot, frInFlyer, frColumnFilterFeld});
    m_columns->SetTitleText(GetConfig().ReadVariant); // in which it reads the fields' names
    // The mask has one bit for each field type: an enumerator with the value 3 would give 8.
    for (const DbFieldType type : {dtInteger, dtFloat, dtPrice, dtDate, dtEnum, dtPicture, dtEnumSet})
        m_columns->AddTypeMask(quint16(1 << type));
    m_columns->EmbedInto(editor);
    auto *layout = new QHBoxLayout(page);
    m_names->setMaximumWidth(TextWidth(*this, 24));
    layout->addWidget(m_names);
    layout->addWidget(editor, 1);
    return page;
}

QWidget *ListSettingsForm::MakeSearchPage()
{
    auto *page = new QWidget;
    new QVBoxLayout(page);
    m_search->EmbedInto(page);
    m_search->SetSearchConfigKey(u"Plugin\\BrannokStart\\PartsSearch"_s);
    m_search->LoadSettings();
    return page;
}

QWidget *ListSettingsForm::MakeWindowPage()
{
    auto *page = new QWidget;
    new QVBoxLayout(page);
    auto list = std::make_unique<TPageConfigurationList>();
    list->OfferedPages = SearchWindow::PageIds;
    m_searchPages->SetList(std::move(list));
    m_searchPages->SetTitle(u"!!Registerkarten des Suchfensters"_s);
    m_searchPages->EmbedInto(page);
    m_searchPages->LoadFromConfig(GetConfig(), Settings::searchPagesKey);
    return page;
}

void ListSettingsForm::ShowType(int index)
{
    if (m_type >= 0) {
        m_columns->Save();
        // The flag is kept once set, because loading resets the editor's own. A type that was
        // edited, left, and then only looked at again still has to be stored.
        m_changed[size_t(m_type)] = m_changed[size_t(m_type)] || m_columns->GetChanged();
    }
    m_type = index;
    m_columns->SetExternalColumns(index < 0 ? nullptr : &m_types[size_t(index)]);
    m_columns->LoadSettings();
    // Filling the editor does not count as a change by the user.
    m_columns->SetChanged(false);
}

void ListSettingsForm::Store()
{
    ShowType(m_type); // takes over what is being entered
    TVakConfig &config = GetConfig();
    // Asked before the first write, so that a refusal leaves the configuration as it was and the
    // dialog open.
    if (!m_searchPages->CanSave(config, Settings::searchPagesKey))
        return;
    ConfigCache bracket(config);
    for (size_t i = 0; i < m_types.size(); ++i) {
        const TEbenenDaten &type = m_types[i];
        // The level key "1" gives a key that ends in \Ebenen\K1.
        const QString key = u"DATABASE\\Stueckliste\\Ebenen\\K"_s + type.levelKey;
        if (!m_changed[i])
            continue;
        config.WriteStuecklistenFelder(key, type);
        config.WriteString(key + u"\\SortFeld"_s, type.SortFeld);
        config.WriteString(key + u"\\BlattIndexFeld"_s, type.BlattIndexFeld);
    }
    m_search->SaveSettings();
    m_searchPages->SaveToConfig(config, Settings::searchPagesKey);
    // Reached only when none of the writes has thrown; the caches are reset after it and the
    // dialog closes last.
    bracket.Finish();
    config.ResetCaches(true);
    accept();
}
