/*
 * Two modal dialogs that edit where something in a print configuration comes from: a picture, or
 * the settings of a printer. The picture dialog shows one page per source, fills it from a copy of
 * the property and writes back into that copy what the page of the chosen source holds. The
 * printer dialog has no such copy: it hands the stored settings to the printer's own dialog
 * through a file and replaces the property's value once that dialog is confirmed.
 * RegisterSourceEditors ties both to their property classes.
 */
#include "base/file_system.h"
#include "base/translation.h"
#include "db/plugin_filter.h"
#include "print/forms/field_choice.h"
#include "print/forms/print_text_edit.h"
#include "print/forms/property_dialog.h"
#include "print/forms/property_dialogs.h"
#include "print/page_engine.h"
#include "ui/message_dialogs.h"

#include <QFormLayout>
#include <QGroupBox>
#include <QLineEdit>
#include <QStackedWidget>
#include <QTreeWidget>

namespace
{
// Chooses where a picture comes from.
class TFormDlgSelectPicture : public PropertyDialog<TPrintPropertyGraphic>
{
public:
    // The steps build on each other. AddPages fills the tree in which LoadValues looks for the
    // current field, and AddSources asks whether the tree has entries. The combo box is connected
    // last, so that filling it does not switch pages; the one call of ShowPage brings up the first
    // page.
    explicit TFormDlgSelectPicture(TPrintPropertyGraphic &property)
        : PropertyDialog(property, u"FormDlgSelectPicture"_s, u"!!Grafik auswählen"_s),
          m_source(Named(u"ComboArt"_s, new QComboBox)), m_pages(Named(u"Notebook"_s, new QStackedWidget)),
          m_file(new PrintTextEdit(u"!!Datei:"_s,
                                   {.languageGroup = u"PanelSprache"_s,
                                    .single = u"Fne1"_s,
                                    .multi = u"MultiFileName"_s,
                                    .language = u"ComboUserLanguage1"_s},
                                   PrintTextEdit::File)),
          m_controlValue(Named(u"EditSteuerFeld"_s, new QLineEdit)),
          m_pluginFields(Named(u"TreeApiSelection"_s, new QTreeWidget)),
          m_pluginField(Named(u"LabelApiFieldName"_s, new QLabel))
    {
        auto *source = new QFormLayout;
        source->addRow(u"!!Typ:"_s, m_source);
        m_layout->addLayout(source);
        m_layout->addWidget(m_pages, 1);
        AddPages();
        ResizeToText(80, 10); // for long names of files
        PrepareLayout();
        LoadValues();
        AddSources();
        ShowPage();
        connect(m_source, &QComboBox::currentIndexChanged, this, Guarded([this] { ShowPage(); }));
    }

protected:
    void TakeControls() override
    {
        // The number comes from the item's data and not from its index, as AddSources may leave
        // sources out and the two then differ.
        m_copy.SourceType = quint8(m_source->currentData().toInt());
        switch (m_copy.SourceType) {
        case TPrintPropertyGraphic::FromFile:
            // FileName is shared by the sources: it holds a path, the name of a control field or
            // "table.field" of a plug-in. For the main assembly nothing is taken and it stays as
            // it was.
            m_file->GetTexts(m_copy.UserLanguage, m_copy.FileName, m_copy.Files);
            break;
        case TPrintPropertyGraphic::FromControlFile:
            m_copy.FileName = m_controlValue->text();
            break;
        case TPrintPropertyGraphic::FromPlugin:
            m_copy.FileName = m_pluginField->text();
            break;
        }
    }

private:
    // In the order of the sources.
    void AddPages()
    {
        // ShowPage uses the number of a source as the index of its page, so each source needs a
        // page at its own place, even the main assembly, whose page stays empty.
        const auto add = [this](const QString &name) {
            auto *page = Named(name, new QWidget);
            m_pages->addWidget(page);
            auto *layout = new QFormLayout(page);
            layout->setContentsMargins({});
            return layout;
        };
        add(u"tshVorgabe"_s)->addRow(m_file);
        add(u"tshSteuerdatei"_s)->addRow(u"!!Feld:"_s, m_controlValue);
        add(u"tshRootImage"_s);
        QFormLayout *plugin = add(u"tshApiSelection"_s);
        plugin->addRow(m_pluginFields);
        plugin->addRow(m_pluginField);
        constexpr int minLines = 5;
        m_pluginFields->setHeaderHidden(true);
        m_pluginFields->setMinimumHeight(minLines * fontMetrics().lineSpacing());
        m_pluginFields->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Ignored);
        // Connected before LoadValues selects the stored field, so that the label gets its name
        // too. A table's row carries no name and empties the label.
        connect(m_pluginFields, &QTreeWidget::currentItemChanged, this, Guarded([this](QTreeWidgetItem *item) {
                    m_pluginField->setText(item ? item->data(0, Qt::UserRole).toString() : QString());
                }));
        constexpr int noTexts = 0;
        constexpr int pictures = 1;
        ForEachPluginField(m_root, noTexts, pictures, [this](const TPluginPrintFieldDef &field) {
            AddPluginField(field.table + u'.' + field.field, field.tableCaption, field.fieldCaption);
        });
        m_pluginFields->expandAll();
    }

    void LoadValues()
    {
        // FileName is a path for this source alone. With any other one the edit starts empty, or
        // it would offer the name of a field as a file.
        const bool isFile = m_copy.SourceType == TPrintPropertyGraphic::FromFile;
        m_file->SetFileFilter(TranslateText(m_copy.FileFilter));
        m_file->SetTexts(m_root, isFile ? m_copy.UserLanguage : 0, isFile ? m_copy.FileName : QString(), m_copy.Files);
        if (m_copy.SourceType == TPrintPropertyGraphic::FromControlFile)
            m_controlValue->setText(m_copy.FileName);
        if (m_copy.SourceType == TPrintPropertyGraphic::FromPlugin)
            m_pluginFields->setCurrentItem(FindPluginField(m_copy.FileName));
    }

    // Puts a field below the row of its table, which is made when the first field needs it. The
    // search covers the top level alone, so a field with the same caption is not taken for a
    // table. The full name is kept in the item's data, because captions are made for reading and
    // need not be unique.
    QTreeWidgetItem *AddPluginField(const QString &name, const QString &tableCaption, const QString &fieldCaption)
    {
        const QList<QTreeWidgetItem *> groups = m_pluginFields->findItems(tableCaption, Qt::MatchExactly);
        auto *group = groups.isEmpty() ? new QTreeWidgetItem(m_pluginFields, {tableCaption}) : groups.first();
        auto *item = new QTreeWidgetItem(group, {fieldCaption});
        item->setData(0, Qt::UserRole, name);
        return item;
    }

    // The one that is set can stay, also when nobody offers it any more.
    QTreeWidgetItem *FindPluginField(const QString &name)
    {
        for (QTreeWidgetItemIterator it(m_pluginFields); *it; ++it) {
            if ((*it)->data(0, Qt::UserRole) == name)
                return *it;
        }
        // Without a plug-in to supply captions, the name itself is split at its first dot:
        // "Parts.Image.Small" becomes the field "Image.Small" below the table "Parts".
        return AddPluginField(name, name.section(u'.', 0, 0), name.section(u'.', 1));
    }

    // What is set now is always among them, so that OK alone changes nothing.
    void AddSources()
    {
        // The control file and the main assembly are offered for this kind of configuration alone.
        const bool isCatalogue = m_root.GetConfigKind() == 0;
        const auto add = [this](quint8 source, const QString &caption, bool isOffered) {
            if (isOffered || source == m_copy.SourceType)
                m_source->addItem(TranslateText(caption), source);
        };
        add(TPrintPropertyGraphic::FromFile, u"!!Grafikdatei"_s, true);
        add(TPrintPropertyGraphic::FromControlFile, u"!!Wert aus Steuerdatei"_s, isCatalogue);
        add(TPrintPropertyGraphic::FromMainAssembly, u"!!Zeichnung der Hauptbaugruppe"_s, isCatalogue);
        add(TPrintPropertyGraphic::FromPlugin, u"!!Grafik aus Plug-in"_s, m_pluginFields->topLevelItemCount() > 0);
        // findData answers -1 for a number that none of the four sources has; the first entry is
        // selected then.
        m_source->setCurrentIndex(std::max(0, m_source->findData(m_copy.SourceType)));
    }

    void ShowPage() { m_pages->setCurrentIndex(m_source->currentData().toInt()); }

    QComboBox *const m_source;
    QStackedWidget *const m_pages;
    PrintTextEdit *const m_file;
    QLineEdit *const m_controlValue;
    QTreeWidget *const m_pluginFields;
    QLabel *const m_pluginField;
};

// Names the settings of a printer, and edits them in the dialog of the printers. That one's OK is also the one of this
// dialog.
class TFormPrintPropertyDlgSetup : public TVakForm
{
public:
    using EditedProperty = TPrintPropertySetup;

    // A setting is new when its name or its data is missing. It then gets a suggested name that
    // can be edited, while the name of an existing setting is locked. Without a device above the
    // property there are no used names, and the suggestion is the one for paper.
    explicit TFormPrintPropertyDlgSetup(TPrintPropertySetup &property)
        : TVakForm(GetMainForm()), m_property(property), m_name(Named(u"ed_SetupName"_s, new QLineEdit))
    {
        setObjectName(u"FormPrintPropertyDlgSetup"_s);
        setWindowTitle(u"!!Druckereinstellungen..."_s);
        auto *buttons = new TCVButtonPanel(dsDialog, {btAbbrechen});
        // This button stands in for OK: accept is called in EditSettings alone.
        buttons->AddCustomButton(u"Btn_Setup"_s, u"!!Einstellungen"_s, [this] { EditSettings(); })->setDefault(true);
        auto *box = new QGroupBox(u"!!Druckerauswahl"_s);
        (new QFormLayout(box))->addRow(u"!!Name:"_s, m_name);
        LayOutDialog(this, nullptr, buttons)->addWidget(box);
        PrepareLayout();

        const TPrintPaperDevice *device = property.GetOwner()->FindParentOfClass<TPrintPaperDevice>();
        if (device)
            device->GetDeviceNames(m_usedNames);
        const bool isNew = property.Value.PrinterName.isEmpty() || !HasSettings();
        const bool isForPdf = dynamic_cast<const TPrintPDFDevice *>(device);
        m_name->setText(isNew ? TranslateText(isForPdf ? u"!!PDF-Drucker1"_s : u"!!Papier-Drucker1"_s)
                              : property.Value.PrinterName);
        m_name->setEnabled(isNew);
    }

private:
    bool HasSettings() const { return !m_property.Value.DeviceModeB64.trimmed().isEmpty(); }

    void EditSettings()
    {
        // A locked name is not compared, as it is not being chosen here.
        if (m_name->isEnabled() && m_usedNames.contains(m_name->text())) {
            ShowInfoMessage(TranslateText(u"!!Einstellung bereits vorhanden!"_s) + u'\n' +
                            TranslateText(u"!!Bitte wählen Sie einen anderen Namen"_s));
            return;
        }
        // The printer dialog works on a file, so the stored text is written into one first and the
        // result is read back from it.
        const TempFile fileName(u"prs"_s);
        try {
            if (HasSettings())
                WriteBase64File(m_property.Value.DeviceModeB64, fileName);
        } catch (const CVException &) {
            // Then the dialog begins with the printer's own settings.
        }
        // Cancelling there leaves the value as it was and this dialog open.
        if (!TCVVPEngine::EditPrinterSetupFile(fileName))
            return;
        // Name and data are replaced together, and after the file was read: if reading fails, the
        // former value stays.
        m_property.Value = {.PrinterName = m_name->text(), .DeviceModeB64 = ReadFileBase64(fileName)};
        accept();
    }

    // Changed in place, not through a copy.
    TPrintPropertySetup &m_property;
    QStringList m_usedNames; // by the other settings for the same kind of device
    QLineEdit *const m_name;
};
} // namespace

void RegisterSourceEditors()
{
    RegisterPropertyDialog<TFormPrintPropertyDlgSetup>();
    // Registered by hand because a changed picture also has to call its OnChange, if one is set.
    // The cast relies on the class name: the editor must be registered for no other class. The
    // result tells the caller whether the dialog was confirmed.
    RegisterPropertyEditor(u"TPrintPropertyGraphic"_s, [](TPrintProperty &property, QPoint) {
        auto &graphic = static_cast<TPrintPropertyGraphic &>(property);
        const bool changed = TFormDlgSelectPicture(graphic).ShowModal();
        if (changed && graphic.OnChange)
            graphic.OnChange(graphic);
        return changed;
    });
}
