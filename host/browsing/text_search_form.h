#pragma once

#include "host/browsing/text_search.h"

#include "ui/edit_control.h"
#include "ui/vak_form.h"

class DataGrid;
class QGridLayout;
class QLabel;
class QPushButton;

// The page on which people find documents by the words in them.
class TextSearchForm : public TVakForm
{
    Q_OBJECT

public:
    explicit TextSearchForm(QObject *owner);

    // The word is one that was searched for.
    std::function<void(const LocalizedKey &document, const QString &word)> OnOpen;

    // Whenever the page is shown: the node of the structure at which the catalogue begins.
    void SetStart(const VersionedKey &node);

    void LanguageChanged() override;
    void DatabaseChanged() override;
    void FilterChanged(QObject *sender) override;

private:
    struct Row {
        FoundText text;
        QString context; // read when it is shown
    };

    void MakeEdit();
    void Search();
    void Clear();
    void ShowRows();
    void CatalogueChanged();
    void OpenSelected();
    QString GetCellText(int row, int column);

    std::unique_ptr<TextSearch> m_search;
    std::vector<Row> m_rows;
    VersionedKey m_start;
    QString m_foundWord; // the first that can be looked for as it stands
    bool m_hasSearched = false;
    bool m_isOutdated = false; // what was found
    QGridLayout *const m_fields;
    std::unique_ptr<TCVEditControl> m_words;
    QPushButton *const m_begin;
    QPushButton *const m_open;
    DataGrid *const m_grid;
    QLabel *const m_count;
    QLabel *const m_nothing;
};
