/*
 * Takes words from an edit field, has TextSearch look for them and lists the documents found in a
 * grid. Search fills m_rows with one entry per hit, and ShowRows then brings the grid, the buttons
 * and the texts below into line with them. Changes of filter or language only mark the hits as
 * outdated, and SetStart repeats the search when it finds that mark. The edit field is made in
 * DatabaseChanged once there is a connection, so that has to come before a search.
 */
#include "host/browsing/text_search_form.h"

#include "base/app_loop.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "ui/data_grid.h"
#include "ui/form_helpers.h"
#include "ui/guarded.h"

#include <QGridLayout>
#include <QLabel>
#include <QPushButton>

namespace
{
constexpr int contextLength = 120;
} // namespace

TextSearchForm::TextSearchForm(QObject *owner)
    : TVakForm(owner), m_fields(new QGridLayout),
      m_begin(Named(u"StartTextSearch"_s, new QPushButton(u"!!Suche starten"_s))),
      m_open(Named(u"OpenFoundText"_s, new QPushButton(u"!!Öffnen"_s))), m_grid(Named(u"FoundTexts"_s, new DataGrid)),
      m_count(Named(u"FoundTextCount"_s, new QLabel)),
      m_nothing(
          Named(u"NoTextFound"_s, new QLabel(u"!!Die Suche ist abgeschlossen. Es liegen keine Ergebnisse vor."_s)))
{
    setObjectName(u"TextSearchForm"_s);
    m_begin->setDefault(true);
    m_open->setAutoDefault(false);
    connect(m_begin, &QPushButton::clicked, this, Guarded(this, &TextSearchForm::Search));
    connect(m_open, &QPushButton::clicked, this, Guarded(this, &TextSearchForm::OpenSelected));
    m_grid->SetColumns({{u"!!Dokument"_s, 36}, {u"!!Fundstelle"_s, 20}});
    m_grid->horizontalHeader()->setStretchLastSection(true);
    m_grid->SetMultiSelect(false);
    m_grid->OnCellText = [this](int row, int column) { return GetCellText(row, column); };
    m_grid->OnSelect = [this] { m_open->setEnabled(m_grid->GetSelectedRow() >= 0); };
    m_grid->OnActivate = [this](int) { OpenSelected(); };
    m_nothing->setAlignment(Qt::AlignCenter);
    m_nothing->setWordWrap(true);
    // The label shares its grid cell with the list, so it has to let clicks through to the list
    // beneath it.
    m_nothing->setAttribute(Qt::WA_TransparentForMouseEvents);

    m_fields->addWidget(new QLabel(u"!!Suchtext:"_s), 0, 0, Qt::AlignRight);
    m_fields->setColumnStretch(2, 1);
    auto *begin = new QHBoxLayout;
    begin->addWidget(m_begin);
    begin->addWidget(m_count);
    begin->addStretch();
    auto *result = new QGridLayout;
    result->addWidget(m_grid, 0, 0);
    result->addWidget(m_nothing, 0, 0);
    auto *panel = new QWidget;
    auto *content = new QVBoxLayout(panel);
    content->addLayout(m_fields);
    content->addLayout(begin);
    content->addLayout(result, 1);
    content->addWidget(m_open, 0, Qt::AlignRight);
    SetMainPanel(panel);
    PrepareLayout();
    Clear();
}

// Its help is in the language of the program.
void TextSearchForm::MakeEdit()
{
    // Read before the old field is deleted, so that words already typed outlive a change of
    // language.
    const QString words = m_words ? m_words->GetEdit()->GetValue() : QString();
    if (m_words)
        delete m_words->GetEdit();
    m_words = std::make_unique<TCVEditControl>(GetDbs(), GetVisObject(), u"DOKU"_s, u"$$FulltextField$$"_s,
                                               EditControlOptions{.mode = emSearch, .value = words}, GetMainPanel());
    FieldEdit *edit = m_words->GetEdit();
    edit->setObjectName(u"SearchedWords"_s);
    edit->setMinimumWidth(TextWidth(*edit, 50));
    edit->OnChange = [this] { m_begin->setEnabled(!m_words->GetEdit()->GetValue().trimmed().isEmpty()); };
    // Called once by hand, so that the button fits the value the field starts with: blank text
    // leaves it disabled.
    edit->OnChange();
    m_fields->addWidget(edit, 0, 1);
    SortTabOrderByPosition(GetMainPanel());
}

void TextSearchForm::SetStart(const VersionedKey &node)
{
    // A mark set earlier by CatalogueChanged has to survive here even when the node is the same.
    m_isOutdated |= node != m_start;
    m_start = node;
    if (!std::exchange(m_isOutdated, false) || !m_hasSearched)
        return;
    // The hit is remembered by its key, since the new search can move it: one selected in row 4
    // that now comes second is selected in row 1. If it is gone, the first row stays selected, as
    // ShowRows left it.
    const int row = m_grid->GetSelectedRow();
    const QString selected = row < 0 ? QString() : m_rows[size_t(row)].text.key;
    Search();
    const auto same = std::ranges::find(m_rows, selected, [](const Row &found) { return found.text.key; });
    if (same != m_rows.end())
        m_grid->SelectRow(int(same - m_rows.begin()));
}

// Drops the search with what it has read. On a visible page the posted SetStart gets the same
// node, but finds the mark and searches again; on a hidden one the mark waits until the page is
// shown.
void TextSearchForm::CatalogueChanged()
{
    m_search.reset();
    m_isOutdated = true;
    if (IsControlShowing(GetMainPanel()))
        AppLoop::Post(this, [this] { SetStart(m_start); }); // once the others know of it, too
}

void TextSearchForm::LanguageChanged()
{
    if (m_words)
        MakeEdit();
    TVakForm::LanguageChanged();
    CatalogueChanged();
}

// The hits belong to the former database, so they go at once instead of being marked. MakeEdit
// carries the old words over, hence the emptying afterwards.
void TextSearchForm::DatabaseChanged()
{
    Clear();
    m_search.reset();
    if (!GetDbs().GetConnected())
        return;
    MakeEdit();
    m_words->SetValue({});
}

void TextSearchForm::FilterChanged(QObject *)
{
    CatalogueChanged();
}

void TextSearchForm::Clear()
{
    m_hasSearched = false;
    m_rows.clear();
    ShowRows();
}

// Signs stand for letters, or exclude a word; "+" and quotes only stand beside it.
static QString FindPlainWord(const QString &words)
{
    // The first word that stands alone between blanks is taken: "-pump +valve" and "pump* valve"
    // both give "valve". Without such a word the result is empty.
    static const QRegularExpression plain(u"(?<!\\S)\\+?\"?([\\p{L}\\p{M}\\p{N}]+)\"?(?!\\S)"_s,
                                          QRegularExpression::UseUnicodePropertiesOption);
    return plain.match(words).captured(1);
}

void TextSearchForm::Search()
{
    const WaitCursor waiting;
    // If Find raises, the list stays empty and m_hasSearched false, so the page does not claim
    // that there are no results.
    Clear();
    if (!m_search)
        m_search = std::make_unique<TextSearch>(GetDbs());
    m_search->SetStart(m_start);
    const QString words = m_words->GetValue().trimmed();
    m_foundWord = FindPlainWord(words);
    for (FoundText &text : m_search->Find(words))
        m_rows.push_back({std::move(text), {}});
    m_hasSearched = true;
    ShowRows();
}

void TextSearchForm::ShowRows()
{
    const int count = int(m_rows.size());
    m_grid->SetRowCount(0); // nothing stays selected
    m_grid->SetRowCount(count);
    if (count > 0) {
        m_grid->SelectRow(0);
        m_grid->setFocus();
    }
    m_open->setEnabled(count > 0);
    m_count->setText(count > 0 ? WideFormatText(TranslateText(u"!!Gefundene Dokumente: %d"_s), {count}) : QString());
    m_nothing->setVisible(m_hasSearched && count == 0);
}

QString TextSearchForm::GetCellText(int row, int column)
{
    Row &shown = m_rows[size_t(row)];
    if (column == 0)
        return shown.text.title;
    // Null means not read yet; a context that is empty but not null is not fetched again.
    if (shown.context.isNull())
        shown.context = m_search->GetContext(shown.text, contextLength);
    return shown.context;
}

void TextSearchForm::OpenSelected()
{
    const int row = m_grid->GetSelectedRow();
    if (row >= 0)
        OnOpen(SplitDocumentKey(m_rows[size_t(row)].text.key), m_foundWord);
}

#include "moc_text_search_form.cpp"
