#pragma once

#include "base/wide_text.h"

#include <QObject>

class TCVLPluginManager;

// Texts for people stand in the code in German with "!!" in front and are translated when they are shown. A text that
// nobody translates is shown in German, never with its marker; a text without marker comes back unchanged. All of this
// runs on the user-interface thread.

// Upper case, "DE" at first.
QString GetTranslationLanguage();
void SetTranslationLanguage(const QString &code);

// Into the given language, or the current one when it is empty.
QString TranslateWideText(const QString &text, const QString &language = {});
inline QString TranslateText(const QString &text, const QString &language = {})
{
    return TranslateWideText(text, language);
}
// For 8-bit texts, which are read as Windows-1252 whatever the ANSI code page is.
inline QString TranslateText(const QByteArray &text, const QString &language = {})
{
    return TranslateWideText(Cp1252ToText(text), language);
}
// As the title of a window: the dots tell that a command opens one, and a title can be the same text.
QString TranslateTitle(const QString &text);
// Each text translated, joined with "|".
QString JoinTranslatedTexts(const QStringList &texts);
QString StripMarker(const QString &text);

// Marked; Sunday and January come first.
extern const std::array<QString, 7> ShortDayNames;
extern const std::array<QString, 12> MonthNames;

// Translates the marked texts of a component and of everything below it: captions, titles, tool tips, place holders and
// the headers of tables. Call it whenever the language may have changed: texts are remembered, and one that the program
// has set anew since then is left alone or, when marked, translated afresh.
void TranslateComponentTree(QObject *component);
// The same for one component alone.
void TranslateComponentProperties(QObject *component);
// Puts the marked texts back.
void RestoreComponentTreeTexts(QObject *component);

// For texts of a component that are no properties, such as those of tabs. The function passes each text, under a name
// that is unique in the component, to the visitor; when that returns another text, it puts it into the component.
using TextVisitor = std::function<std::optional<QString>(const QString &name, const QString &text)>;
using ComponentTexts = std::function<void(QObject *component, const TextVisitor &visit)>;
// Applies to the class and all derived from it.
void AddComponentTexts(const QMetaObject &componentClass, ComponentTexts texts);

// Where the texts come from; loads the language plug-ins. The manager stays with the caller; null takes it away.
void InstallLanguagePluginManager(TCVLPluginManager *manager);
TCVLPluginManager *GetLanguagePluginManager();
// The codes of the loaded languages.
QStringList GetLanguageCodesW();

// How a text is found. The host bridge replaces both, to ask the host as well, and puts the former ones back at the
// end. They translate into the current language.
extern QString (*TranslateTextProc)(const QString &text);
extern QString (*TranslatePropertyProc)(QObject *component, const QString &text, const QString &propertyName);
QString TranslateMarkedText(const QString &text);
QString TranslateComponentProperty(QObject *component, const QString &text, const QString &propertyName);
// The same with texts from elsewhere. findId gets a German text and returns a number below 1 when there is none.
QString TranslateComponentProperty(QObject *component, const QString &text, const QString &propertyName,
                                   int (*findId)(const QString &text),
                                   QString (*getText)(const QString &language, int id));
// What the language plug-ins answer for a text that they lack: the code with "?" or "??".
bool IsUntranslatedMark(const QString &text, const QString &language);

// Remembers a translated text of the component that owns it.
class TUebersetzungsobject : public QObject
{
    Q_OBJECT

public:
    TUebersetzungsobject(QObject *component, const QString &propertyName, int entryIndex, const QString &sourceText)
        : QObject(component), PropertyName(propertyName), EntryIndex(entryIndex), SourceText(sourceText)
    {
    }

    const QString PropertyName;
    const int EntryIndex;
    const QString SourceText;
    // What the component has shown since. When it shows something else now, the program has changed the text.
    QString ShownText;
};
// Translations belong to the user-interface thread: others get the text in German.
QString TextForThisThread(const QString &marked);
