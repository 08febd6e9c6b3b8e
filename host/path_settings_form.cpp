/*
 * Edits pairs of a root and a folder, and the code page for older texts, and stores them as
 * PathSettings. The constructor makes a row for each saved place and an empty one after them;
 * AddRow lets the list grow when something is typed into the last root. Save reads the rows from
 * the top and either stops at the first incomplete one, with the dialog still open, or writes
 * everything and closes.
 */
#include "host/path_settings_form.h"

#include "base/path_map.h"
#include "base/translation.h"
#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"
#include "ui/message_dialogs.h"
#include "ui/value_edits.h"

namespace
{
// The caption is translated when it is shown. The decoder becomes the data of the item in the box
// and goes into the settings unchanged.
const struct {
    QString caption;
    QByteArray decoder;
} codePages[] = {
    {u"!!Westeuropa (1252)"_s, "windows-1252"}, {u"!!Mitteleuropa (1250)"_s, "windows-1250"},
    {u"!!Kyrillisch (1251)"_s, "windows-1251"}, {u"!!Griechisch (1253)"_s, "windows-1253"},
    {u"!!Türkisch (1254)"_s, "windows-1254"},   {u"!!Baltisch (1257)"_s, "windows-1257"},
    {u"!!Japanisch (932)"_s, "windows-932"},    {u"!!Chinesisch, vereinfacht (936)"_s, "windows-936"},
    {u"!!Koreanisch (949)"_s, "windows-949"},   {u"!!Chinesisch, traditionell (950)"_s, "windows-950"},
};
const QString serverExample = u"\\\\Server\\Katalog"_s;
} // namespace

PathSettingsForm::PathSettingsForm(QObject *owner) : TCVForm(owner), m_grid(new QGridLayout), m_codePage(new QComboBox)
{
    setObjectName(u"PathSettingsForm"_s);
    setWindowTitle(u"!!Laufwerke und Server"_s);
    auto *title = new TCVTitle(u"!!Ordner für die Laufwerke und Server, die in Katalogen stehen"_s);
    title->SetSubCaption(u"!!Änderungen gelten ab dem nächsten Start des Programms."_s);
    auto *buttons = new TCVButtonPanel(dsDialog, {btOK, btAbbrechen});
    buttons->OnClickOk = [this] { Save(); };

    const PathSettings settings = PathSettings::Load();
    m_grid->addWidget(new QLabel(u"!!Laufwerk oder Server"_s), 0, 0);
    m_grid->addWidget(new QLabel(u"!!Ordner auf diesem Computer"_s), 0, 1);
    for (const PathSettings::Place &place : settings.places)
        AddRow(place);
    AddRow();

    m_codePage->setObjectName(u"CodePage"_s);
    for (const auto &page : codePages)
        m_codePage->addItem(TranslateText(page.caption), page.decoder);
    // A saved code page that is not in the table gets an item with its own name. Without it the
    // box would have no current item, and Save would overwrite the setting with an empty name.
    if (m_codePage->findData(settings.ansiCodePage) < 0)
        m_codePage->addItem(QString::fromLatin1(settings.ansiCodePage), settings.ansiCodePage);
    m_codePage->setCurrentIndex(m_codePage->findData(settings.ansiCodePage));
    auto *texts = new QFormLayout;
    texts->addRow(u"!!Schrift älterer Texte (ANSI):"_s, m_codePage);

    QVBoxLayout *layout = LayOutDialog(this, title, buttons);
    layout->addLayout(m_grid);
    layout->addStretch();
    layout->addLayout(texts);
    PrepareLayout();
}

void PathSettingsForm::AddRow(const PathSettings::Place &place)
{
    // Counts from 1, because row 0 of the grid holds the headings. With two rows present the next
    // one is number 3, with the fields Root3 and Folder3.
    const int number = int(m_rows.size()) + 1;
    const Row row{new QLineEdit(place.root), new PathEdit(PathEdit::Folder)};
    row.root->setObjectName(u"Root%1"_s.arg(number));
    row.root->setPlaceholderText(number == 1 ? u"K:  "_s + serverExample : QString());
    row.root->setMinimumWidth(TextWidth(*this, 24));
    row.folder->setObjectName(u"Folder%1"_s.arg(number));
    row.folder->setMinimumWidth(TextWidth(*this, 45));
    // The settings hold native paths and the field holds mapped ones; Save turns them back with
    // ToNative.
    row.folder->SetValue(PathMap::FromNative(place.folder));
    m_grid->addWidget(row.root, number, 0);
    m_grid->addWidget(row.folder, number, 1);
    m_rows.push_back(row);
    connect(row.root, &QLineEdit::textChanged, this, [this, number] {
        // True only for the last row. A first letter in row 3 of 3 adds row 4; from then on 3 is
        // no longer the size, and further letters add nothing.
        if (number == int(m_rows.size())) {
            AddRow();
            // The new fields were created after the other controls, so the Tab key would reach
            // them last.
            SortTabOrderByPosition(this);
        }
    });
}

void PathSettingsForm::Save()
{
    PathSettings settings{.ansiCodePage = m_codePage->currentData().toByteArray()};
    for (const Row &row : m_rows) {
        const QString folder = row.folder->GetValue();
        // Skips the spare row at the end. It also means that emptying both fields of a place
        // removes it.
        if (row.root->text().isEmpty() && folder.isEmpty())
            continue;
        const QString root = PathSettings::RootFromText(row.root->text());
        // An empty root stands for a missing text as well as for one that RootFromText does not
        // accept. When both halves are wrong, the root is reported first.
        if (root.isEmpty() || folder.isEmpty()) {
            ShowErrorMessage(root.isEmpty()
                                 ? TranslateText(u"!!Hier gehört ein Laufwerk wie K: hin, oder ein Server wie %1. Das "
                                                 "Laufwerk Z: ist immer dieser Computer."_s)
                                       .arg(serverExample)
                                 : TranslateText(u"!!Der Ordner fehlt."_s));
            FocusControlSafe(root.isEmpty() ? static_cast<QWidget *>(row.root) : row.folder);
            // Nothing has been written yet, so the saved settings stay as they were.
            return;
        }
        settings.places.append({root, PathMap::ToNative(folder)});
    }
    settings.Save();
    accept();
}

#include "moc_path_settings_form.cpp"
