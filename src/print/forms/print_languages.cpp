/*
 * Lets the user choose the languages in which something is printed. PrintLanguageChoice creates
 * all its lists at once, and SetCount merely shows or hides rows, so a choice survives a change of
 * the count. ChoosePrintLanguages puts it into a modal dialog and returns the codes of the visible
 * lists.
 */
#include "print/forms/print_languages.h"

#include "base/translation.h"
#include "config/language_table.h"
#include "ui/dialog_frame.h"

#include <QCollator>
#include <QComboBox>
#include <QFormLayout>
#include <QLabel>

// SetCount cuts larger counts to this: asked for eight, it shows six lists, and GetCodes returns
// six codes.
constexpr int maxPrintLanguages = 6;

PrintLanguageChoice::PrintLanguageChoice(const QStringList &codes, const QString &selected)
    : m_layout(new QFormLayout(this))
{
    std::vector<std::pair<QString, QString>> names; // with their codes
    for (const QString &code : codes) {
        const QString caption = GetLanguageCaption(code, false);
        names.emplace_back(caption.isEmpty() ? code : caption, code);
    }
    // The collator orders names by the rules of the user's locale, where a plain comparison would
    // go by character codes.
    std::ranges::sort(names, QCollator(), &std::pair<QString, QString>::first);
    for (int number = 1; number <= maxPrintLanguages; ++number) {
        auto *label = new QLabel;
        label->setObjectName(u"Lb_Sprache%1"_s.arg(number));
        auto *languages = new QComboBox;
        languages->setObjectName(u"cbSprache%1"_s.arg(number));
        for (const auto &[name, code] : names)
            languages->addItem(name, code);
        // A selected code that is not among the codes gives -1, and the first language is taken.
        languages->setCurrentIndex(std::max(0, languages->findData(selected)));
        m_layout->addRow(label, languages);
        m_languages.push_back(languages);
    }
    SetCount(1);
}

void PrintLanguageChoice::SetCount(int count)
{
    m_count = std::min(count, maxPrintLanguages);
    const QString language = TranslateText(u"!!Sprache"_s);
    for (int i = 0; i < maxPrintLanguages; ++i) {
        auto *label = static_cast<QLabel *>(m_layout->labelForField(m_languages[size_t(i)]));
        // A single list needs no number; with three they count from 1 to 3.
        label->setText(m_count < 2 ? language : language + u" %1"_s.arg(i + 1));
        m_layout->setRowVisible(i, i < m_count);
    }
}

QStringList PrintLanguageChoice::GetCodes() const
{
    QStringList codes;
    // Hidden lists keep their choice but do not count.
    for (int i = 0; i < m_count; ++i) {
        const QString code = m_languages[size_t(i)]->currentData().toString();
        codes << (code.isEmpty() ? u"DE"_s : code);
    }
    return codes;
}

std::optional<QStringList> ChoosePrintLanguages(const TVakForm &owner, int count)
{
    const QStringList codes = owner.GetConfig().GetDataBaseLanguages();
    // The result is then one code, whatever count is.
    if (codes.size() < 2)
        return QStringList(owner.GetDataBaseLanguage());
    TVakForm form(const_cast<TVakForm *>(&owner));
    form.setObjectName(u"PrintLanguagesForm"_s);
    form.setWindowTitle(u"!!Wählen Sie die gewünschte Sprache"_s);
    auto *choice = new PrintLanguageChoice(codes, owner.GetDataBaseLanguage());
    choice->SetCount(count);
    LayOutDialog(&form, nullptr, new TCVButtonPanel(dsDialog, {btOK, btAbbrechen}))->addWidget(choice);
    form.ResizeToText(50, 4 + 2 * count);
    form.PrepareLayout();
    return form.ShowModal() ? std::optional(choice->GetCodes()) : std::nullopt;
}
