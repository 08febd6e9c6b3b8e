/*
 * Swaps two editors in one place: one for a language-neutral text, one that holds a text for each
 * language. The language box decides which is seen, and its index is the language number itself: 0
 * is neutral, 1 and up are the languages of a print run, and -1 stands for no choice at all.
 * SetTexts loads everything and GetTexts reads back from the editor that counts. While m_loading
 * is set, changes made by the code are not reported as the user's.
 */
#include "print/forms/print_text_edit.h"

#include "base/translation.h"
#include "config/catalogue_texts.h"
#include "ui/guarded.h"
#include "ui/language_edits.h"

#include <QComboBox>
#include <QGroupBox>
#include <QLabel>

QStringList GetPrintLanguageCaptions(const TPrintConfigBase &root)
{
    QStringList captions;
    // Caption i lands at index i - 1; the neutral entry that SetTexts puts in front makes index
    // and language number equal.
    for (int i = 1; root.SupportsLanguages() && i <= root.GetMaxPrintLanguages(); ++i)
        captions << TranslateText(u"!!Sprache"_s) + u' ' + QString::number(i);
    return captions;
}

static FieldEdit *NewSingleEdit(PrintTextEdit::Kind kind)
{
    if (kind == PrintTextEdit::File)
        return new PathEdit(PathEdit::File);
    return new LinesEdit;
}

PrintTextEdit::PrintTextEdit(const QString &caption, const Names &names, Kind kind, QWidget *parent)
    : QWidget(parent), m_kind(kind), m_languageGroup(new QGroupBox(u"!!Sprache"_s)), m_language(new QComboBox),
      m_single(NewSingleEdit(kind)), m_multi(new TCVSprachEdit(kind == File ? FileEditCtrl : EditCtrl, kind == Text))
{
    m_languageGroup->setObjectName(names.languageGroup);
    m_language->setObjectName(names.language);
    m_single->setObjectName(names.single);
    m_multi->setObjectName(names.multi);
    (new QVBoxLayout(m_languageGroup))->addWidget(m_language);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_languageGroup);
    layout->addWidget(new QLabel(caption));
    constexpr int minLines = 5;
    for (FieldEdit *edit : std::initializer_list<FieldEdit *>{m_single, m_multi}) {
        layout->addWidget(edit, kind == Text ? 1 : 0);
        if (kind == File)
            continue;
        // The height hint is ignored, so the stretch factor shares out the space and five lines
        // remain the least.
        edit->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Ignored);
        edit->setMinimumHeight(minLines * fontMetrics().lineSpacing());
    }
    m_languageGroup->hide();
    ShowEditor(false);
    m_single->OnChange = m_multi->OnChange = [this] { Changed(); };
    connect(m_language, &QComboBox::currentIndexChanged, this, Guarded(this, &PrintTextEdit::UserLanguageChanged));
}

void PrintTextEdit::SetFileFilter(const QString &filter)
{
    // Only for the kind File: with Text, m_single is a LinesEdit and this cast would be invalid.
    static_cast<PathEdit *>(m_single)->SetDialog({.filter = filter});
    static_cast<PathEdit &>(m_multi->GetEditor()).SetDialog({.filter = filter});
}

void PrintTextEdit::SetTexts(const TPrintConfigBase &root, int userLanguage, const QString &text,
                             const TVakMultiSprache &texts)
{
    // Filling the box moves its index, and without the flag UserLanguageChanged would copy texts
    // between the editors.
    const QScopedValueRollback loading(m_loading, true);
    // A text becomes one by language where there is no choice, a file one for all.
    m_choosesLanguage = m_kind == File || (userLanguage >= 0 && root.SupportsLanguages());
    m_language->clear();
    m_language->addItems(QStringList(TranslateText(u"!!sprachneutral"_s)) + GetPrintLanguageCaptions(root));
    // A language beyond those on offer stays what it is.
    while (m_language->count() <= userLanguage)
        m_language->addItem(TranslateText(u"!!Sprache"_s) + u' ' + QString::number(m_language->count()));
    m_language->setCurrentIndex(std::max(0, userLanguage));
    // A file in a configuration with one language has the neutral entry alone, so the box stays
    // hidden and the language is 0.
    m_languageGroup->setVisible(m_choosesLanguage && m_language->count() > 1);

    TVakMultiSprache shown;
    shown.SetLanguages(GetViewerAndDataBaseLanguages(root.GetConfig()));
    shown.UpdateExistingLanguages(texts);
    // Without a choice the text becomes one by language, and must not vanish in those that nobody looks at.
    if (userLanguage == 0 && !m_choosesLanguage && !text.isEmpty()) {
        for (const QString &language : QStringList(shown.GetLanguages()))
            shown.SetText(language, text);
    }
    m_multi->AssignValue(shown);
    m_multi->SelectLanguage(root.GetConfig().GetViewerLanguage());
    m_single->SetValue(userLanguage == 0 ? text : QString());
    // Asks GetUserLanguage, not the parameter: a text that came with 0 but has no choice counts as
    // -1 and needs the editor by language.
    ShowEditor(GetUserLanguage() == 0);
}

void PrintTextEdit::GetTexts(int &userLanguage, QString &text, TVakMultiSprache &texts) const
{
    userLanguage = GetUserLanguage();
    if (userLanguage == 0)
        text = m_single->GetValue();
    else
        texts.MergeTexts(m_multi->GetMultiSprache());
}

int PrintTextEdit::GetUserLanguage() const
{
    // The box has index -1 while it is empty, which must not be mistaken for "no choice".
    return m_choosesLanguage ? std::max(0, m_language->currentIndex()) : -1;
}

// The text that is seen stays.
void PrintTextEdit::UserLanguageChanged()
{
    if (m_loading)
        return;
    const bool single = GetUserLanguage() == 0;
    // Going from language 1 to 2 keeps the editor and its texts. An empty neutral text is not
    // carried over, as it would wipe a text by language.
    if (single != m_isSingle) {
        const QScopedValueRollback loading(m_loading, true);
        if (single)
            m_single->SetValue(m_multi->GetValue());
        else if (!m_single->GetValue().isEmpty())
            m_multi->SetValue(m_single->GetValue());
        ShowEditor(single);
    }
    // The flag is back to false here, so the whole switch is reported once.
    Changed();
}

void PrintTextEdit::ShowEditor(bool single)
{
    m_isSingle = single;
    m_single->setVisible(single);
    m_multi->setVisible(!single);
}

void PrintTextEdit::Changed() const
{
    if (!m_loading && OnChange)
        OnChange();
}

#include "moc_print_text_edit.cpp"
