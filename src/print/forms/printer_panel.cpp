/*
 * Offers printers in a combo box whose rows carry their kind and raw value as item data; headings
 * carry neither, and so are told apart. The settings of a local printer live in a temporary file
 * that also names the printer it is for. Configure writes it, Select can fill it from another
 * file, and GetSelection hands it out only if that name is the selected one. The setup dialog
 * embeds this panel with local printers alone and writes the choice to its own file on OK.
 */
#include "print/forms/printer_panel.h"

#include "base/path_copy.h"
#include "base/translation.h"
#include "base/wide_text.h"
#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"

namespace
{
struct PrinterKind {
    QString key;
    QString caption;
    QString value; // of the one entry that is always there
    QString valueCaption;
};
// Indexed by Kind, so the order must be that of the enum: Common 0, System 1, User 2, Local 3. An
// empty value means that the group has no fixed entry.
const PrinterKind PrinterKinds[] = {
    {u"COMMON"_s, u"!!Allgemein"_s, u"PREVIEW"_s, u"!!Druckvorschau"_s},
    {u"SYSTEM"_s, u"!!System"_s, u"PDF"_s, u"!!PDF"_s},
    {u"USER"_s, u"!!Konfigurierte Drucker"_s, {}, {}},
    {u"LOCAL"_s, u"!!Lokale Drucker"_s, {}, {}},
};
constexpr int KindRole = Qt::UserRole;
constexpr int ValueRole = Qt::UserRole + 1;
} // namespace

TFormPanelSelectPrinter::TFormPanelSelectPrinter(QObject *owner)
    : TVakForm(owner), m_localPrinters(GetPrinterList()), m_settingsFile(MakeTempFileName(u"prs"_s)),
      m_printer(Named(u"ComboPrinter"_s, new QComboBox)),
      m_configure(Named(u"ButtonConfigure"_s, new QPushButton(u"!!Drucker einrichten..."_s)))
{
    setObjectName(u"FormPanelSelectPrinter"_s);
    m_printer->setMinimumWidth(TextWidth(*this, 40));
    // Otherwise Enter in a dialog could press this button instead of OK.
    m_configure->setAutoDefault(false);
    auto *panel = Named(u"PanelMain"_s, new QWidget);
    auto *layout = new QHBoxLayout(panel);
    layout->setContentsMargins({});
    layout->addWidget(m_printer, 1);
    layout->addWidget(m_configure);
    SetMainPanel(panel);
    connect(m_printer, &QComboBox::currentIndexChanged, this,
            [this] { m_configure->setVisible(m_printer->currentData(KindRole) == Local); });
    connect(m_configure, &QPushButton::clicked, this, Guarded(this, &TFormPanelSelectPrinter::Configure));
    Refill();
    PrepareLayout();
}

TFormPanelSelectPrinter::~TFormPanelSelectPrinter()
{
    DeleteFileQuiet(m_settingsFile);
}

void TFormPanelSelectPrinter::SetKinds(const QSet<int> &kinds)
{
    m_kinds = kinds;
    Refill();
}

void TFormPanelSelectPrinter::Refill()
{
    // Remembered before clear() so that the same entry can be selected again. With nothing
    // selected the kind is invalid, and toInt would make it 0, which is Common; hence the check of
    // isValid below.
    const QVariant kind = m_printer->currentData(KindRole);
    const QString value = m_printer->currentData(ValueRole).toString();
    m_printer->clear();
    for (int each = Common; each < KindCount; ++each) {
        const QString &fixed = PrinterKinds[each].value;
        // Local printers are those found when the form was made. System gets the one row "PDF",
        // and an empty list makes AddGroup leave out the group with its heading.
        AddGroup(each, each == Local ? m_localPrinters : fixed.isEmpty() ? QStringList() : QStringList(fixed));
    }
    // The first row is a heading.
    if (!kind.isValid() || !Select(kind.toInt(), value, {}))
        m_printer->setCurrentIndex(m_printer->count() > 1 ? 1 : -1);
    // Set directly as well, because the combo box sends no signal when its index stays the same.
    m_configure->setVisible(m_printer->currentData(KindRole) == Local);
}

void TFormPanelSelectPrinter::AddGroup(int kind, const QStringList &values)
{
    if (!m_kinds.contains(kind) || values.isEmpty())
        return;
    const PrinterKind &group = PrinterKinds[kind];
    auto *heading = new QStandardItem(TranslateText(group.caption));
    // Without flags the user cannot pick the heading.
    heading->setFlags(Qt::NoItemFlags);
    QFont font = m_printer->font();
    font.setBold(true);
    heading->setFont(font);
    // A combo box that was given no other model has a QStandardItemModel, which the cast needs.
    static_cast<QStandardItemModel *>(m_printer->model())->appendRow(heading);
    for (const QString &value : values) {
        m_printer->addItem(value == group.value ? TranslateText(group.valueCaption) : value);
        m_printer->setItemData(m_printer->count() - 1, kind, KindRole);
        // The raw value is kept beside the caption, as the caption may be translated and cannot
        // serve as a key.
        m_printer->setItemData(m_printer->count() - 1, value, ValueRole);
    }
}

QString TFormPanelSelectPrinter::GetStoredPrinter(const QString &fileName) const
{
    QString printer;
    DeviceMode mode;
    ReadPrinterSettingsFile(fileName, printer, mode);
    return printer;
}

void TFormPanelSelectPrinter::Configure()
{
    QString printer;
    DeviceMode mode;
    ReadPrinterSettingsFile(m_settingsFile, printer, mode);
    const QString selected = m_printer->currentData(ValueRole).toString();
    // Settings made for another printer do not fit this one, so editing starts from empty ones.
    if (printer != selected)
        mode = {};
    if (EditDevMode(m_configure, selected, mode))
        WritePrinterSettingsFile(selected, mode, m_settingsFile);
}

bool TFormPanelSelectPrinter::GetSelection(int &kind, QString &value, QString &settingsFile) const
{
    if (m_printer->currentIndex() < 0)
        return false;
    kind = m_printer->currentData(KindRole).toInt();
    value = m_printer->currentData(ValueRole).toString();
    // After printer A was configured and B selected, the file still names A, so B gets an empty
    // name here. Going back to A finds its settings again.
    settingsFile = kind == Local && GetStoredPrinter(m_settingsFile) == value ? m_settingsFile : QString();
    return true;
}

bool TFormPanelSelectPrinter::Select(int kind, const QString &value, const QString &settingsFile)
{
    for (int i = 0; i < m_printer->count(); ++i) {
        // Headings have no kind and are passed over. Names match regardless of case.
        if (m_printer->itemData(i, KindRole) != kind ||
            UpperCaseText(m_printer->itemData(i, ValueRole).toString()) != UpperCaseText(value))
            continue;
        m_printer->setCurrentIndex(i);
        // A missing file, or one for another printer, leaves the entry selected but the form's own
        // settings as they were.
        if (kind == Local && IsExistingFile(settingsFile) && GetStoredPrinter(settingsFile) == value)
            CopyFileWithProgress(settingsFile, m_settingsFile);
        return true;
    }
    return false;
}

TFormCVPrinterSetupFileDlg::TFormCVPrinterSetupFileDlg(QObject *owner, const QString &fileName)
    : TVakForm(owner), m_fileName(fileName), m_panel(new TFormPanelSelectPrinter(this))
{
    setObjectName(u"FormCVPrinterSetupFileDlg"_s);
    setWindowTitle(u"!!Drucker auswählen"_s);
    auto *panel = Named(u"PanelSelectPrinter"_s, new QWidget);
    LayOutDialog(this, nullptr, new TCVButtonPanel(dsDialog, {btOK, btAbbrechen}))->addWidget(panel);
    m_panel->EmbedInto(panel);
    // Must come before Select, which searches the rows that this fills.
    m_panel->SetKinds({TFormPanelSelectPrinter::Local});
    QString printer;
    DeviceMode mode;
    ReadPrinterSettingsFile(fileName, printer, mode);
    // If the printer in the file is not in the list, the default printer is proposed, without
    // settings.
    if (!m_panel->Select(TFormPanelSelectPrinter::Local, printer, fileName))
        m_panel->Select(TFormPanelSelectPrinter::Local, GetDefaultPrinterName(), {});
    PrepareLayout();
}

void TFormCVPrinterSetupFileDlg::accept()
{
    int kind = 0;
    QString printer;
    QString settingsFile;
    if (m_panel->GetSelection(kind, printer, settingsFile)) {
        // No settings of its own: the file is still rewritten with empty ones, so that it names
        // the new printer. With nothing selected the file stays untouched and the dialog closes
        // all the same.
        if (settingsFile.isEmpty())
            WritePrinterSettingsFile(printer, {}, m_fileName);
        else
            CopyFileWithProgress(settingsFile, m_fileName);
    }
    TVakForm::accept();
}

#include "moc_printer_panel.cpp"
