#pragma once

#include <QWidget>

#include <optional>

class QPdfDocument;
class PdfPages;

// Shows a PDF document, each page as wide as the view, and serves those who need its words without seeing it.
class TCVPdf : public QWidget
{
public:
    explicit TCVPdf(QWidget *parent = nullptr);

    // False when it cannot be shown; GetLastError then tells why.
    bool Open(const QString &fileName);
    void Zoom(double factor); // from what is seen
    void FitToWidth();
    // Read from the file when a text is searched for or selected first; before, for a file that does not stay.
    const QList<int> &GetRotations();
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
    QPdfDocument *const m_document;
    PdfPages *const m_view;
    QString m_fileName;
    std::optional<QList<int>> m_rotations;
    QString m_lastError;
};

bool IsLinearizedPdf(const QString &fileName);
