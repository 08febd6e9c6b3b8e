#pragma once

#include "ui/vak_form.h"

class QComboBox;
class QFormLayout;

// In which of the catalogue's languages something is printed: one list for each language that a layout has.
class PrintLanguageChoice : public QWidget
{
public:
    // Each begins with the selected language.
    PrintLanguageChoice(const QStringList &codes, const QString &selected);

    void SetCount(int count);
    QStringList GetCodes() const;

private:
    QFormLayout *m_layout = nullptr;
    std::vector<QComboBox *> m_languages;
    int m_count = 0;
};

// Asks for so many languages; nothing when the user cancels. A catalogue in one language has no choice.
std::optional<QStringList> ChoosePrintLanguages(const TVakForm &owner, int count);
