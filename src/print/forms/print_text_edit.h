#pragma once

#include "print/print_tree.h"

#include <QWidget>

class LinesEdit;
class QComboBox;
class QGroupBox;
class TCVSprachEdit;

// Edits a fixed text as print objects keep it: one text for all languages, or one for each. Where the configuration
// prints in several languages, the user chooses which of them the text is in.
class PrintTextEdit : public QWidget
{
    Q_OBJECT

public:
    struct Names {
        QString languageGroup;
        QString single;
        QString multi;
    };
    PrintTextEdit(const QString &caption, const Names &names, QWidget *parent = nullptr);

    // userLanguage as in TPrintPropertyTextData. Only the languages of the catalogue are shown.
    void SetTexts(const TPrintConfigBase &root, int userLanguage, const QString &text, const TVakMultiSprache &texts);
    // Changes only the one of the two that counts. Languages that are not shown keep their texts.
    void GetTexts(int &userLanguage, QString &text, TVakMultiSprache &texts) const;

    std::function<void()> OnChange; // by the user

private:
    int GetUserLanguage() const;
    void UserLanguageChanged();
    void ShowEditor(bool single);
    void Changed() const;

    QGroupBox *const m_languageGroup;
    QComboBox *const m_language;
    LinesEdit *const m_single;
    TCVSprachEdit *const m_multi;
    bool m_choosesLanguage = false;
    bool m_isSingle = false;
    bool m_loading = false;
};

// "Sprache 1", "Sprache 2" ... for the languages of a run; none where the configuration has only one.
QStringList GetPrintLanguageCaptions(const TPrintConfigBase &root);
