#pragma once

#include "print/viewer_print_configs.h"
#include "ui/vak_form.h"

class DataGrid;
class QPushButton;

// In which ways the viewer prints assemblies. Everything is edited in the cells of a list; OK stores it.
class TFormPrintViewerConfigDlg : public TVakForm
{
    Q_OBJECT

public:
    explicit TFormPrintViewerConfigDlg(QObject *owner);

private:
    enum Column { Description, Configuration, Languages, ControlFile, AssemblyTypes };

    void ReadPrintConfigs();
    bool Save(); // false when its user wants to go on
    QWidget *MakeButtons();
    QWidget *NewEditor(QWidget *parent, int row, int column);
    QString GetCellText(int row, int column) const;
    void TakeText(int row, int column, const QString &text);
    void ShowItems(int selected);
    void Move(int offset);
    void UpdateButtons();

    TViewerPrintConfig m_configs;
    TViewerPrintConfig m_loaded;
    QStringList m_configNames;
    QStringList m_languageOptions; // by the number of languages that can be chosen
    DataGrid *const m_grid;
    QAction *m_delete = nullptr;
    QAction *m_up = nullptr;
    QAction *m_down = nullptr;
};
