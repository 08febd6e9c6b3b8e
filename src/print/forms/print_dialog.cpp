/*
 * Asks for the printer, the pages and the copies of a print job. The constructor creates the
 * controls and fills them from the job's settings, one method for each group box. Signals then
 * lead to UpdatePrinter, which shows driver and port, and on to UpdateEnabled, which decides what
 * can be clicked. Choices stay in the controls and in a copy of the device mode until the caller
 * fetches them with GetSettings and IsForFile.
 */
#include "print/forms/print_dialog.h"

#include "print/forms/property_dialog.h"
#include "ui/form_helpers.h"

#include "base/translation.h"

namespace
{
// A click selects the number, as the Tab key does: who then types means that, not a digit more.
class NumberEdit : public QSpinBox
{
public:
    // The text field lets mouse events through to the spin box, so that mousePressEvent below also
    // gets the clicks on the number itself.
    NumberEdit() { lineEdit()->setAttribute(Qt::WA_TransparentForMouseEvents); }

protected:
    void mousePressEvent(QMouseEvent *event) override
    {
        QSpinBox::mousePressEvent(event);
        selectAll();
    }
};

// The range has to come first: setValue cuts to the range in force, by default 0 to 99, and page
// 150 of 200 would become 99. Without pages the range is 1 to 1, and a value of 0 becomes 1.
void SetPageRange(QSpinBox &edit, int maxPage, int value)
{
    edit.setRange(1, std::max(1, maxPage));
    edit.setValue(value);
}
} // namespace

TFormPrintDialog::TFormPrintDialog(QObject *owner, const PrintJobSettings &settings, int maxPage, bool allowFile)
    : TVakForm(owner), m_mode(settings.devMode), m_printer(Named(u"ComboPrinter"_s, new QComboBox)),
      m_properties(Named(u"ButtonProperties"_s, new QPushButton(u"!!Eigenschaften..."_s))),
      m_driver(Named(u"LabelDriver"_s, new QLabel)),
      m_toFile(Named(u"CheckToFile"_s, new QCheckBox(u"!!Ausgabe in eine Datei"_s))),
      m_allPages(Named(u"RadioAll"_s, new QRadioButton(u"!!Alle Seiten"_s))),
      m_thisPage(Named(u"RadioThis"_s, new QRadioButton(u"!!Diese Seite"_s))),
      m_somePages(Named(u"RadioPages"_s, new QRadioButton(u"!!Seiten von"_s))),
      m_from(Named(u"EditFrom"_s, new NumberEdit)), m_to(Named(u"EditTo"_s, new NumberEdit)),
      m_copies(Named(u"EditCopies"_s, new NumberEdit)),
      m_collate(Named(u"CheckCollate"_s, new QCheckBox(u"!!Exemplare sortieren"_s))),
      m_buttons(new TCVButtonPanel(dsDialog, {btOK, btAbbrechen}))
{
    setObjectName(u"FormPrintDialog"_s);
    setWindowTitle(u"!!Drucken"_s);
    m_printer->addItems(GetPrinterList());
    // A printer that is gone gives way to the default one, and if the list lacks that too, to the
    // first entry.
    const QString start = PrinterExists(settings.printerName) ? settings.printerName : GetDefaultPrinterName();
    m_printer->setCurrentIndex(std::max(0, m_printer->findText(start, Qt::MatchFixedString)));

    QVBoxLayout *layout = LayOutDialog(this, nullptr, m_buttons);
    layout->addWidget(MakePrinterBox(allowFile));
    auto *below = new QHBoxLayout;
    // Built even when it stays hidden, because GetSettings reads its controls in any case.
    QWidget *pages = MakePagesBox(settings, maxPage);
    below->addWidget(pages, 1);
    pages->setVisible(maxPage > 0);
    below->addWidget(MakeCopiesBox(settings), 1);
    layout->addLayout(below);
    PrepareLayout();
    // The index was chosen before MakePrinterBox connected the signal, so nothing has filled the
    // driver line yet.
    UpdatePrinter();
}

QWidget *TFormPrintDialog::MakePrinterBox(bool allowFile)
{
    auto *box = new QGroupBox(u"!!Drucker"_s);
    auto *layout = new QGridLayout(box);
    layout->addWidget(m_printer, 0, 0);
    layout->addWidget(m_properties, 0, 1);
    layout->addWidget(m_driver, 1, 0, 1, 2);
    layout->addWidget(m_toFile, 2, 0, 1, 2);
    layout->setColumnStretch(0, 1);
    m_printer->setMinimumWidth(TextWidth(*this, 45));
    m_driver->setWordWrap(true);
    m_driver->setAlignment(Qt::AlignTop);
    m_driver->setMinimumHeight(2 * m_driver->fontMetrics().lineSpacing()); // the choice changes its length
    m_toFile->setVisible(allowFile);
    // Push buttons in a Qt dialog are auto-default; Return could open the properties instead of
    // pressing OK.
    m_properties->setAutoDefault(false);
    connect(m_printer, &QComboBox::currentIndexChanged, this, Guarded(this, &TFormPrintDialog::UpdatePrinter));
    connect(m_toFile, &QCheckBox::toggled, this, Guarded(this, &TFormPrintDialog::UpdateEnabled));
    connect(m_properties, &QPushButton::clicked, this,
            Guarded([this] { EditDevMode(this, m_printer->currentText(), m_mode); }));
    return box;
}

QWidget *TFormPrintDialog::MakePagesBox(const PrintJobSettings &settings, int maxPage)
{
    auto *box = new QGroupBox(u"!!Seiten"_s);
    auto *range = new QHBoxLayout;
    range->addWidget(m_somePages);
    range->addWidget(m_from);
    range->addWidget(new QLabel(u"!!bis"_s));
    range->addWidget(m_to);
    range->addStretch();
    auto *layout = new QVBoxLayout(box);
    layout->addWidget(m_allPages);
    layout->addWidget(m_thisPage);
    m_thisPage->setVisible(settings.currentPage > 0);
    layout->addLayout(range);
    layout->addStretch();
    SetPageRange(*m_from, maxPage, settings.fromPage);
    // With all of 12 pages chosen this field starts at 12, whatever toPage holds.
    SetPageRange(*m_to, maxPage, settings.allPages ? maxPage : settings.toPage);
    (settings.allPages ? m_allPages : m_somePages)->setChecked(true);
    // It must be clicked, not toggled: typing in m_to also checks this button, and toggled would
    // then pull the focus away to m_from. The Tab reason makes the spin box select its number.
    connect(m_somePages, &QRadioButton::clicked, m_from, [this] { m_from->setFocus(Qt::TabFocusReason); });
    // Whoever enters a page wants that one.
    for (QSpinBox *edit : {m_from, m_to})
        connect(edit, &QSpinBox::valueChanged, m_somePages, [this] { m_somePages->setChecked(true); });
    return box;
}

QWidget *TFormPrintDialog::MakeCopiesBox(const PrintJobSettings &settings)
{
    constexpr int maxCopies = 999;
    auto *box = new QGroupBox(u"!!Exemplare"_s);
    auto *layout = new QFormLayout(box);
    layout->addRow(u"!!Anzahl:"_s, m_copies);
    layout->addRow(m_collate);
    m_copies->setRange(1, maxCopies);
    m_copies->setValue(settings.copies);
    m_collate->setChecked(settings.collate);
    return box;
}

void TFormPrintDialog::UpdatePrinter()
{
    QString driver;
    QString port;
    PrinterPort::Current().GetDriverAndPort(m_printer->currentText(), driver, port);
    // Empty parts are dropped, so a comma appears only between a driver and a port that are both
    // known.
    QStringList lines = {driver, port};
    lines.removeAll(QString());
    m_driver->setText(m_printer->count() > 0 ? lines.join(u", "_s)
                                             : TranslateText(u"!!Es ist kein Drucker eingerichtet"_s));
    UpdateEnabled();
}

// Files need no printer.
void TFormPrintDialog::UpdateEnabled()
{
    const bool hasPrinter = m_printer->count() > 0;
    m_printer->setEnabled(hasPrinter);
    m_properties->setEnabled(hasPrinter);
    m_buttons->GetButton(btOK)->setEnabled(hasPrinter || m_toFile->isChecked());
}

// Reads currentPage from the settings, so the caller must pass ones in which it is set.
void TFormPrintDialog::GetSettings(PrintJobSettings &settings) const
{
    settings.printerName = m_printer->currentText();
    settings.devMode = m_mode;
    settings.copies = m_copies->value();
    settings.collate = m_collate->isChecked();
    settings.allPages = m_allPages->isChecked();
    const bool isThis = m_thisPage->isChecked();
    // This page, say 7, becomes the range 7 to 7, and a range entered backwards, 9 to 4, becomes 4
    // to 9. With allPages the two fields are still copied, so a reader has to look at allPages
    // first.
    settings.fromPage = isThis ? settings.currentPage : std::min(m_from->value(), m_to->value());
    settings.toPage = isThis ? settings.currentPage : std::max(m_from->value(), m_to->value());
}

bool TFormPrintDialog::IsForFile() const
{
    return m_toFile->isChecked();
}

#include "moc_print_dialog.cpp"
