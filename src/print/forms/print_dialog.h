#pragma once

#include "print/printer_settings.h"
#include "ui/vak_form.h"

class QCheckBox;
class QComboBox;
class QLabel;
class QRadioButton;
class QSpinBox;
class TCVButtonPanel;

// Asks for the printer, its settings, the pages and the copies.
class TFormPrintDialog : public TVakForm
{
    Q_OBJECT

public:
    // Without a last page there is no choice of pages, and without allowFile none of a file.
    TFormPrintDialog(QObject *owner, const PrintJobSettings &settings, int maxPage, bool allowFile);

    void GetSettings(PrintJobSettings &settings) const;
    bool IsForFile() const;

private:
    QWidget *MakePrinterBox(bool allowFile);
    QWidget *MakePagesBox(const PrintJobSettings &settings, int maxPage);
    QWidget *MakeCopiesBox(const PrintJobSettings &settings);
    void UpdatePrinter();
    void UpdateEnabled();

    DeviceMode m_mode;
    QComboBox *const m_printer;
    QPushButton *const m_properties;
    QLabel *const m_driver;
    QCheckBox *const m_toFile;
    QRadioButton *const m_allPages;
    QRadioButton *const m_thisPage;
    QRadioButton *const m_somePages;
    QSpinBox *const m_from;
    QSpinBox *const m_to;
    QSpinBox *const m_copies;
    QCheckBox *const m_collate;
    TCVButtonPanel *const m_buttons;
};
