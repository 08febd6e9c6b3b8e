#pragma once

#include "host/authoring/assembly_edit.h"

class DataGrid;
class EditFieldPanel;
class TCVComboEdit;

// The sheets of the assembly, the drawing on the selected one, and its hotspots.
class SheetPage : public QWidget
{
    Q_OBJECT

public:
    SheetPage(TVakForm &form, AssemblyEdit &edit);

    // Raises CVException while something in the fields cannot be taken.
    void CheckValues();

private:
    TKnotenZeichnungen &GetSheets() const { return m_edit.GetNode().GetSheets(); }
    EditedDrawing *GetDrawing(); // of the selected sheet; null without one
    THotSpotListe *GetHotspots();
    void SheetsChanged(int selected);
    void ShowSheet();
    void ShowHotspots(int selected);
    void HotspotSelected();
    void ShowFiles();
    void ShowDrawing();
    bool ChooseFile(QString &fileName);

    void ImportSheet();
    void AddFromPool();
    void ReplaceFile();
    void AddLanguage();
    void DeleteSheet();
    void MoveSheet(int offset);
    void AddHotspot();
    void GoToNumber(int row);
    bool ChooseObject(THotSpot &hotspot);
    void EditHotspot(int row, int column, const QString &text);
    void DeleteHotspots();
    void PlaceHotspot(const QRect &place);

    TVakForm &m_form;
    AssemblyEdit &m_edit;
    DataGrid *const m_sheets;
    EditFieldPanel *const m_fields; // of the drawing
    TCVComboEdit *const m_files;    // of a drawing in several languages
    DrawingPanel *const m_drawing;
    DataGrid *const m_hotspots;
    int m_shownSheet = -1;
    int m_newHotspot = -1;            // one that nobody has placed yet
    QList<QAction *> m_sheetCommands; // that need a selected one
    QAction *m_moveUp = nullptr;
    QAction *m_moveDown = nullptr;
    QAction *m_addHotspot = nullptr;
    QAction *m_deleteHotspots = nullptr;
};
