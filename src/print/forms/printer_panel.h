#pragma once

#include "print/printer_settings.h"
#include "ui/vak_form.h"

class QComboBox;

// A list of everything that can print: the preview, PDF files, configured printers and those of this computer, in
// groups. For a printer of this computer its settings can be changed; they are kept in a file that goes with the form.
class TFormPanelSelectPrinter : public TVakForm
{
    Q_OBJECT

public:
    enum Kind { Common, System, User, Local, KindCount };

    explicit TFormPanelSelectPrinter(QObject *owner);
    ~TFormPanelSelectPrinter() override;

    void SetKinds(const QSet<int> &kinds);
    // The settings file is that of the form, or empty while it belongs to another printer. False when nothing is
    // selected.
    bool GetSelection(int &kind, QString &value, QString &settingsFile) const;
    // The settings file is taken over when it is one for that printer. False when there is no such entry.
    bool Select(int kind, const QString &value, const QString &settingsFile);

private:
    void Refill();
    void AddGroup(int kind, const QStringList &values);
    void Configure();
    QString GetStoredPrinter(const QString &fileName) const;

    const QStringList m_localPrinters;
    const QString m_settingsFile;
    QSet<int> m_kinds = {Common, System, User, Local};
    QComboBox *const m_printer;
    QPushButton *const m_configure;
};

// Chooses the printer that a settings file stands for.
class TFormCVPrinterSetupFileDlg : public TVakForm
{
    Q_OBJECT

public:
    TFormCVPrinterSetupFileDlg(QObject *owner, const QString &fileName);

    void accept() override;

private:
    const QString m_fileName;
    TFormPanelSelectPrinter *const m_panel;
};
