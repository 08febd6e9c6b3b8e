#pragma once

#include "print/print_tree.h"

#include <QWidget>

class FieldEdit;
class QComboBox;
class QGroupBox;
class TCVSprachEdit;

// Edits a fixed text, or the name of a file, as print objects keep it: one for all languages, or one for each. Where
// the configuration prints in several languages, the user chooses which of them it is in.
class PrintTextEdit : public QWidget
{
    Q_OBJECT

public:
    struct Names {
        QString languageGroup;
        QString single;
        QString multi;
        QString language = u"boxSprache"_s;
    };
    enum Kind { Text, File };
    PrintTextEdit(const QString &caption, const Names &names, Kind kind = Text, QWidget *parent = nullptr);

    void SetFileFilter(const QString &filter); // as PathEdit has it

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

    const Kind m_kind;
    QGroupBox *const m_languageGroup;
    QComboBox *const m_language;
    FieldEdit *const m_single;
    TCVSprachEdit *const m_multi;
    bool m_choosesLanguage = false;
    bool m_isSingle = false;
    bool m_loading = false;
};

// "Sprache 1", "Sprache 2" ... for the languages of a run; none where the configuration has only one.
QStringList GetPrintLanguageCaptions(const TPrintConfigBase &root);
