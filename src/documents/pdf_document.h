#pragma once

#include "base/pdf_text.h"

#include <QWidget>

#include <optional>

class QPdfDocument;
class PdfPages;
class QSplitter;
class QTreeView;

// Shows a PDF document, each page as wide as the view, and serves those who need its words without seeing it.
class TCVPdf : public QWidget
{
public:
    explicit TCVPdf(QWidget *parent = nullptr);

    // False when it cannot be shown; GetLastError then tells why.
    bool Open(const QString &fileName);
    // The same for people: comments, stamps and filled-in forms are part of the pages then, and bookmarks lead to them.
    bool OpenForReading(const QString &fileName);
    void Zoom(double factor); // from what is seen
    void FitToWidth();
    // Read from the file when a text is searched for or selected first; before, for a file that does not stay.
    const QList<int> &GetRotations();
    // Read from the file at the first click, or before. Those to pages are followed here, comments shown.
    const QList<PdfFileLink> &GetLinks();
    std::function<void(const QString &address)> OnWebLink; // http or https
    // Pages count from 0.
    int GetCurrentPage() const;
    void ShowPage(int page);
    QString GetPageLabel(int page) const; // the number that is printed on it; empty when the document does not tell
    std::function<void()> OnPageChanged;
    // See PdfPages.
    bool Find(const QString &text, bool backwards = false);
    QString GetSelectedText() const;

    const QString &GetFileName() const { return m_fileName; }
    QString GetTitle() const; // as the document itself has it
    int GetPageCount() const;
    QSizeF GetPageSize(int page) const; // points
    QImage DrawPage(int page, const QSize &size) const;

    // Writes the file anew so that browsers can show its first page before they have it all. A file that is so already
    // stays, and one that cannot be written anew too; then the result is false.
    bool SaveLinearized();
    // See ExtractPdfWords; the message is that of the exception.
    bool GetAllWords(const QString &textFile, const QString &xmlFile, QString &message) const;
    // Of the last Open; asked once, it is forgotten.
    QString GetLastError() { return std::exchange(m_lastError, {}); }

private:
    bool Load(const QString &fileName, const QString &shownFile);
    void ShowBookmarks();
    void FollowLink(int page, const QPointF &place);

    QPdfDocument *const m_document;
    PdfPages *const m_view;
    QSplitter *const m_parts;
    QString m_fileName;
    QTreeView *m_bookmarks = nullptr; // when the document has some
    std::optional<QList<int>> m_rotations;
    std::optional<QList<PdfFileLink>> m_links;
    QString m_lastError;
};

bool IsLinearizedPdf(const QString &fileName);
