/*
 * A modal dialog with tabs edits several groups of settings in the shared configuration.
 * LoadSettings fills all tabs and SaveSettings writes them back; Apply saves and loads again,
 * while OK saves and closes. Simple values are bound to their edits through m_settings, whereas
 * part search, structure types and plants load, save and report changes themselves. The bindings
 * and the lists behind the drop-down edits must exist before the values are loaded. Saving starts
 * with a check of the plants, which can still call it off.
 */
#include "serialstart/customer_settings.h"

#include "serialstart/fallback_language.h"
#include "serialstart/plant_variants.h"

#include "base/app_loop.h"
#include "base/translation.h"
#include "catalog/customer_structure.h"
#include "catalog/forms/documents_page.h"
#include "catalog/forms/part_search_setup.h"
#include "config/medium_identity.h"
#include "db/customer_tables.h"
#include "db/record_filter.h"
#include "ui/choice_edits.h"
#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"
#include "ui/grid_commands.h"
#include "ui/setting_edits.h"
#include "ui/value_edits.h"

#include <QListWidget>

namespace
{
const Setting<FilePath> notesFolder{u"Plugin\\BrannokStart\\DefaultNotesImportDir"_s};

// The types of parts lists down to which the navigation structure is made.
class TFormSelectPartsListTypes : public QGroupBox
{
public:
    explicit TFormSelectPartsListTypes(const QString &caption)
        : QGroupBox(caption), m_type(Named(u"ComboBoxMaschEbeneType"_s, new DropDownList)),
          m_add(Named(u"btnAdd"_s, new QPushButton(u"!!Hinzufügen"_s))),
          m_types(Named(u"lbxMaschEbeneType"_s, new QListWidget)),
          m_delete(AddListCommand(
              *m_types, u"!!Löschen"_s,
              [this] {
                  // Deleting the item also takes it out of the list, and with no current item this
                  // does nothing. If the entry field holds the same text as the deleted type, Add
                  // becomes available again.
                  delete m_types->currentItem();
                  UpdateButtons(); // only now the type is no longer there
              },
              Qt::Key_Delete))
    {
        // Types that are not among the offered names can be typed in as well.
        m_type->setEditable(true);
        auto *layout = new QGridLayout(this);
        layout->addWidget(new QLabel(u"!!Auswahl Stücklistentyp:"_s), 0, 0);
        layout->addWidget(m_type, 1, 0);
        layout->addWidget(m_add, 1, 1);
        layout->addWidget(new QLabel(u"!!Aufgenommene Stücklistentypen:"_s), 2, 0);
        layout->addWidget(m_types, 3, 0);
        layout->addWidget(NewCommandButton(u"btnDelete"_s, m_delete), 3, 1, Qt::AlignTop);
        layout->setColumnStretch(0, 1);
        // Add depends on the text and Delete on the current row, so either change has to update
        // the buttons. GetTypes relies on the state of Add being current.
        connect(m_type, &QComboBox::editTextChanged, this, [this] { UpdateButtons(); });
        connect(m_types, &QListWidget::currentRowChanged, this, [this] { UpdateButtons(); });
        connect(m_add, &QPushButton::clicked, this, [this] { Add(); });
    }

    void Load(TVakConfig &config)
    {
        m_type->clear();
        m_type->addItems(config.GetStuecklistenEbenenNames(false));
        // Filling the box puts its first name into the entry field. Left there, GetTypes would
        // take it for a type still to be added, and the dialog would report and save a change
        // nobody made.
        m_type->clearEditText();
        QStringList types = ReadEngineListTyps(config, BrannokStructureKey);
        // Dropped before m_stored is taken, so empty entries in the configuration do not count as
        // a change by the user.
        types.removeAll(QString());
        const int row = m_types->currentRow();
        m_types->clear();
        m_types->addItems(types);
        // On the first load the row is -1 and nothing is selected. The same holds for a row beyond
        // the end of a list that has become shorter.
        m_types->setCurrentRow(row);
        UpdateButtons();
        // Has to come after UpdateButtons, because GetTypes asks whether Add is enabled. From here
        // on this is the state that HasChanges compares with.
        m_stored = GetTypes();
    }

    // The order counts too: with A, B stored, deleting A and adding it again gives B, A, which is
    // a change.
    bool HasChanges() const { return GetTypes() != m_stored; }

    void Save(TVakConfig &config) const
    {
        if (HasChanges())
            config.WriteStringList(BrannokStructureKey + "\\EngineListTyps"_L1, GetTypes());
    }

private:
    // With one that was entered but not added yet.
    QStringList GetTypes() const
    {
        QStringList types;
        for (int i = 0; i < m_types->count(); ++i)
            types << m_types->item(i)->text();
        // Add is enabled only for a text that is not empty and not listed, so no duplicate can
        // arise. With A, B in the list, the text "C" gives A, B, C, while the text "B" leaves A,
        // B.
        if (m_add->isEnabled())
            types << m_type->currentText();
        return types;
    }

    void Add()
    {
        m_types->addItem(m_type->currentText());
        // Clearing the text signals a change, through which UpdateButtons disables Add again.
        m_type->clearEditText();
    }

    void UpdateButtons()
    {
        const QString type = m_type->currentText();
        // The match is exact and case-sensitive: with "Machine" in the list, "machine" can still
        // be added.
        m_add->setEnabled(!type.isEmpty() &&
                          m_types->findItems(type, Qt::MatchFixedString | Qt::MatchCaseSensitive).isEmpty());
        m_delete->setEnabled(m_types->currentItem());
    }

    // The order of these members matters: they are initialised as declared, and the initialiser of
    // m_delete dereferences m_types.
    QComboBox *const m_type;
    QPushButton *const m_add;
    QListWidget *const m_types;
    QAction *const m_delete;
    QStringList m_stored;
};

class TFormBrannokConfigure : public TVakForm
{
public:
    explicit TFormBrannokConfigure(QObject *owner)
        : TVakForm(owner), m_search(new TFormSearchPartSetup(this)),
          m_structure(new TFormSelectPartsListTypes(u"!!Kennung der Maschinenebene bis zu der Strukur erzeugt wird"_s)),
          m_machineLevel(Named(u"cbxMachineLevel"_s, new DropDownList)),
          m_fallback(Named(u"cbxFallbackLanguage"_s, new DropDownList)),
          m_picture(Named(u"edtKELDRINLogo"_s, new PathEdit(PathEdit::File))),
          m_folder(Named(u"edtNotesImportDir"_s, new PathEdit(PathEdit::Folder))), m_plants(new TBaseFormListEdit(this))
    {
        setObjectName(u"FormBrannokConfigure"_s);
        setWindowTitle(u"!!Einstellungen"_s);
        // The search key and the list of plants are set before LoadSettings below asks both forms
        // to load.
        m_search->SetSearchConfigKey(u"Plugin\\BrannokStart\\PartsSearch"_s);
        m_plants->SetList(std::make_unique<TBrannokDBConfigList>());
        m_plants->SetTitle(u"!!Konfiguration Werk"_s);

        auto *pages = Named(u"Pages"_s, new QTabWidget);
        pages->addTab(ScrollWhereTooSmall(EmbeddedPage(*m_search)), u"!!Teilesuche"_s);
        pages->addTab(ScrollWhereTooSmall(MakePage({m_structure})), u"!!Strukturerzeugung"_s);
        pages->addTab(ScrollWhereTooSmall(MakeOtherSettings()), u"!!Sonstige Einstellungen"_s);
        pages->addTab(ScrollWhereTooSmall(EmbeddedPage(*m_plants)), u"!!Datenbankkonfiguration für Werke"_s);
        auto *buttons = new TCVButtonPanel(dsDialog, {btOK, btAbbrechen, btUebernehmen});
        LayOutDialog(this, new TCVTitle(u"!!Konfiguration"_s), buttons)->addWidget(pages);
        PrepareLayout();
        ResizeToText(140, 42);
        // MakeOtherSettings must have run by now, since it binds the edits that m_settings fills
        // here.
        LoadSettings();
        AskBeforeLoss([this] {
            return m_search->HasChanges() || m_structure->HasChanges() || m_plants->HasChanges() ||
                   m_settings.HasChanges();
        });
        // Loading again after a save makes the saved state the new basis for comparison. Without
        // it m_structure would go on reporting changes, because its Save leaves m_stored as it
        // was. When saving is called off, the entries stay in the dialog.
        buttons->OnClickUebernehmen = [this] {
            if (SaveSettings())
                LoadSettings();
        };
        buttons->OnClickOk = [this] {
            if (SaveSettings())
                accept();
        };
        AppLoop::Post(this, [this] { // once the dialog is to be seen
            EnsureConfiguredFieldsNoTableDefs(GetConfig(), GetDbs(), GetCustomerFieldDefs(), GetCustomerIndexDefs());
        });
    }

private:
    static QWidget *EmbeddedPage(TVakForm &form)
    {
        auto *page = new QWidget;
        new QVBoxLayout(page);
        form.EmbedInto(page);
        return page;
    }

    static QWidget *MakePage(std::initializer_list<QWidget *> boxes)
    {
        auto *page = new QWidget;
        auto *layout = new QVBoxLayout(page);
        for (QWidget *box : boxes)
            layout->addWidget(box);
        return page;
    }

    static QGroupBox *Group(const QString &caption, QWidget *edit)
    {
        auto *group = new QGroupBox(caption);
        (new QVBoxLayout(group))->addWidget(edit);
        return group;
    }

    QWidget *MakeOtherSettings()
    {
        m_picture->SetDialog({.title = TranslateText(u"!!Bild auswählen"_s),
                              .filter = TranslateText(u"!!Dateien (*.bmp, *.jpg, *.jpeg, *.gif, *.png)|*.bmp;*.jpg;"
                                                      "*.jpeg;*.gif;*.png"_s)});
        m_settings.Add(Settings::machineLevel, m_machineLevel);
        // The box shows captions but the setting holds a filter name, so m_filter translates
        // between index and name. The entries of the box must therefore stay in the order of
        // m_filter: the third caption is stored as NameAt(2).
        m_settings.Join(
            Settings::fallbackLanguageFilter, [this] { return m_filter.NameAt(m_fallback->currentIndex()); },
            [this](const QString &name) { m_fallback->setCurrentIndex(m_filter.IndexOfName(name)); });
        m_settings.Add(Settings::trainingPicture, m_picture);
        m_settings.Add(notesFolder, m_folder);
        QWidget *page =
            MakePage({Group(u"!!Maschinenebene"_s, m_machineLevel), Group(u"!!Filter Rückfallsprache"_s, m_fallback),
                      Group(u"!!Startbild für KELDRIN"_s, m_picture),
                      Group(u"!!Standardverzeichnis Import Notizen Altsystem"_s, m_folder)});
        // The cast relies on MakePage giving its page a QVBoxLayout. The stretch keeps the groups
        // together at the top.
        static_cast<QVBoxLayout *>(page->layout())->addStretch();
        return page;
    }

    void LoadSettings()
    {
        TVakConfig &config = GetConfig();
        const ConfigCache latest(config); // also what others have saved in the last seconds
        // The filter comes first, then the entries of the box made from it, and only then
        // m_settings.Load. An index set on a box without entries would be lost, and clearing the
        // box later would drop the choice.
        m_filter.LoadFromConfig(config, nullptr);
        m_fallback->clear();
        m_fallback->addItems(m_filter.GetFilterCaptions(GetViewerLanguage()));
        m_machineLevel->clear();
        // An empty entry ahead of the levels allows for choosing none.
        m_machineLevel->addItem({});
        m_machineLevel->addItems(config.GetStuecklistenEbenenNames(false));
        m_settings.Load(config);
        m_search->LoadSettings();
        m_structure->Load(config);
        m_plants->LoadFromConfig(config, Settings::plantVariantsKey);
    }

    // False when the user cancels because of what somebody else has saved meanwhile.
    bool SaveSettings()
    {
        TVakConfig &config = GetConfig();
        // Asked before anything is written, so that cancelling leaves the other settings unsaved
        // too instead of storing half of them.
        if (!m_plants->CanSave(config, Settings::plantVariantsKey))
            return false;
        ConfigCache bracket(config);
        m_settings.Store(config);
        m_structure->Save(config);
        m_search->SaveSettings();
        m_plants->SaveToConfig(config, Settings::plantVariantsKey);
        bracket.Finish();
        return true;
    }

    TVakFilter m_filter; // for the criteria
    SettingEdits m_settings;
    TFormSearchPartSetup *const m_search;
    TFormSelectPartsListTypes *const m_structure;
    QComboBox *const m_machineLevel;
    QComboBox *const m_fallback;
    PathEdit *const m_picture;
    PathEdit *const m_folder;
    TBaseFormListEdit *const m_plants;
};
} // namespace

void ShowBrannokConfiguration(QObject *mainWindow)
{
    // The temporary form lives until the end of this statement, thus until the dialog has been
    // closed.
    TFormBrannokConfigure(mainWindow).ShowModal();
}
