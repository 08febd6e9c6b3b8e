#pragma once

#include "catalog/viewer_start.h"
#include "ui/vak_form.h"

class DataTree;
class DataTreeItem;
class QCheckBox;
class QGroupBox;
class TextFieldEdit;

// Where the documentation of each language begins, one row a language; the boxes say whether it is there at all. It is
// shown inside another form.
class TFormSelectDokuStartKnoten : public TVakForm
{
    Q_OBJECT

public:
    explicit TFormSelectDokuStartKnoten(QObject *owner = nullptr);

    void SetData(const TDokuRootKnotenData &data);
    const TDokuRootKnotenData &GetData() const { return m_data; }
    // Gives the list the focus too.
    void SelectRow(int index);

private:
    void ShowRow(int index);
    void EditStart(int index);

    TDokuRootKnotenData m_data;
    DataTree *const m_tree;
};

// Lets authors choose where the viewer opens the parts catalogue, the documentation and the circuit diagrams. It is
// shown inside another form.
class TFormSelectStartNodePanel : public TVakForm
{
    Q_OBJECT

public:
    explicit TFormSelectStartNodePanel(QObject *owner = nullptr);

    void LoadFromConfig(TVakConfig &config);
    void SaveToConfig() { GetStartPoint().SaveToConfig(GetConfig()); }
    void SetStartPoint(const TVakViewerStartPoint &start);
    TVakViewerStartPoint GetStartPoint() const;
    // False when a place does not exist: the message says so, and what has to be changed gets the focus.
    bool Validate(QString &message);

private:
    QGroupBox *NewGroup(const QString &name, const QString &caption, TextFieldEdit *edit, const QString &editName,
                        const std::function<void()> &choose);
    void ShowNodes();
    void ShowDokuPerLanguage();
    void ChooseAssembly();
    void ChooseChapter();
    void ChooseSchematic();

    TVakViewerStartPoint m_start;
    TextFieldEdit *const m_assembly;
    TextFieldEdit *const m_schematic;
    TextFieldEdit *const m_chapter;
    QGroupBox *const m_parts;
    QGroupBox *const m_schematics;
    QGroupBox *const m_documentation;
    QCheckBox *const m_perLanguage;
    QWidget *const m_languagePanel;
    TFormSelectDokuStartKnoten *const m_languages;
};
