#pragma once

#include "base/text_table.h"
#include "print/font_property.h"
#include "print/page_engine.h"
#include "print/printer_port.h"

// Prints a table of texts as a plain list: a title on every page, the headings on grey, the rows in framed cells, and
// page numbers. Lengths are tenths of a millimetre.
class TCVSimplePrinter
{
public:
    TCVSimplePrinter();

    QString Title;
    int LeftMargin = 200;
    int RightMargin = 200;
    int TopMargin = 200; // and at the bottom
    TCVPrintFont BodyFont;
    TCVPrintFont TitleFont;
    TCVPrintFont FooterFont;
    int LineSpacingPercent = 20; // by which a line is higher than its text
    int Orientation = Portrait;

    void SetColumnCount(int count) { m_columns.resize(count); }
    int GetColumnCount() const { return int(m_columns.size()); }
    // In any unit: the columns share the width of the page.
    void SetColumnWidth(int column, int width) { m_columns.at(column).width = width; }
    int GetColumnWidth(int column) const { return m_columns.at(column).width; }
    void SetColumnCaption(int column, const QString &text) { m_columns.at(column).caption = text; }
    QString GetColumnCaption(int column) const { return m_columns.at(column).caption; }

    // Shows the list, or prints it after the user chose how.
    void Execute(const T2DStringArray &table, bool preview);
    const TCVVPEngine &GetEngine() const { return m_engine; }

private:
    struct Column {
        int width = 0;
        QString caption;
        int pageWidth = 0;
    };

    void PreparePage(const DeviceMode &mode);
    bool DrawRows(const T2DStringArray &table);
    int MeasureCellHeight(const QString &text, int width) const;
    void SelectFont(const TCVPrintFont &font, bool bold);
    void DrawTitle();
    void DrawFooter();
    void StartNewPage();
    void DrawHeaderRow();
    void DrawColumnFrames(int height);
    void WriteCells(const QStringList &texts, int height);
    void DrawDataRow(QStringList cells);
    int TakeWhatFits(QStringList &cells, QStringList &texts) const;
    QString SplitToFit(const QString &text, int width, int room) const;
    int Bottom() const { return m_engine.PageHeight() - TopMargin; }

    TCVVPEngine m_engine;
    std::vector<Column> m_columns;
    int m_lineHeight = 0;
    int m_pageNumber = 1;
    int m_y = 0;
    int m_firstRowY = 0; // below the headings
};
