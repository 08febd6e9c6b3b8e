/*
 * Replaces texts marked with "!!" by their entries in the current language, singly or for whole
 * trees of components. What was translated is remembered in child objects of the component, by
 * which a later run finds the entry again after a change of language and RestoreComponentTreeTexts
 * puts the source text back. Translating and restoring are both visitors for VisitTexts, which
 * writes a property only when the visitor returns a text. The current language and the plugin
 * manager are shared without a lock, so TextForThisThread keeps other threads away from them.
 */
#include "base/translation.h"

#include "base/language_plugins.h"

#include <QAbstractItemModel>
#include <QMetaProperty>

#include <unordered_map>

const std::array<QString, 7> ShortDayNames = {u"!!So"_s, u"!!Mo"_s, u"!!Di"_s, u"!!Mi"_s,
                                              u"!!Do"_s, u"!!Fr"_s, u"!!Sa"_s};
const std::array<QString, 12> MonthNames = {u"!!Januar"_s,    u"!!Februar"_s, u"!!März"_s,     u"!!April"_s,
                                            u"!!Mai"_s,       u"!!Juni"_s,    u"!!Juli"_s,     u"!!August"_s,
                                            u"!!September"_s, u"!!Oktober"_s, u"!!November"_s, u"!!Dezember"_s};

QString (*TranslateTextProc)(const QString &) = TranslateMarkedText;
QString (*TranslatePropertyProc)(QObject *, const QString &, const QString &) = TranslateComponentProperty;

namespace
{
constexpr auto marker = "!!"_L1;

QString currentLanguage = u"DE"_s;
TCVLPluginManager *languagePluginManager = nullptr;

// What of a class can be translated, found once.
struct ClassTexts {
    std::vector<QMetaProperty> properties;
    std::vector<ComponentTexts> others;
};

std::unordered_map<const QMetaObject *, ClassTexts> knownClasses;

void VisitHeaders(QObject *component, const TextVisitor &visit)
{
    auto *model = static_cast<QAbstractItemModel *>(component);
    for (int section = 0; section < model->columnCount(); ++section) {
        const QString text = model->headerData(section, Qt::Horizontal).toString();
        if (const auto changed = visit(u"HeaderSections"_s + QString::number(section), text))
            model->setHeaderData(section, Qt::Horizontal, *changed);
    }
}

std::vector<std::pair<const QMetaObject *, ComponentTexts>> registeredTexts = {
    {&QAbstractItemModel::staticMetaObject, VisitHeaders}};

const ClassTexts &TextsOf(const QMetaObject *componentClass)
{
    // The reference stays good while other classes are added, since the map does not move its
    // entries, but not after AddComponentTexts has cleared it.
    const auto [entry, isNew] = knownClasses.try_emplace(componentClass);
    ClassTexts &texts = entry->second;
    if (!isNew)
        return texts;
    for (const char *name : {"text", "title", "windowTitle", "subTitle", "description", "labelText", "toolTip",
                             "statusTip", "placeholderText", "applicationDisplayName"}) {
        // For a class without this property the index is -1 and the property invalid, so it is not
        // writable and is passed over.
        const QMetaProperty property = componentClass->property(componentClass->indexOfProperty(name));
        // The user property of an edit control is what people enter, no text of the program.
        if (property.isWritable() && !property.isUser() && property.userType() == QMetaType::QString)
            texts.properties.push_back(property);
    }
    for (const auto &[registeredClass, function] : registeredTexts) {
        if (componentClass->inherits(registeredClass))
            texts.others.push_back(function);
    }
    return texts;
}

void VisitTexts(QObject *component, const TextVisitor &visit)
{
    const ClassTexts &texts = TextsOf(component->metaObject());
    for (const QMetaProperty &property : texts.properties) {
        if (const auto changed = visit(QString::fromLatin1(property.name()), property.read(component).toString()))
            property.write(component, *changed);
    }
    for (const ComponentTexts &function : texts.others)
        function(component, visit);
}

// Returns a list of its own, so callers can delete the objects while they go through it.
QList<TUebersetzungsobject *> Remembered(QObject *component, const QString &propertyName)
{
    QList<TUebersetzungsobject *> found;
    for (QObject *child : component->children()) {
        auto *object = qobject_cast<TUebersetzungsobject *>(child);
        if (object && object->PropertyName == propertyName)
            found << object;
    }
    return found;
}
} // namespace

QString GetTranslationLanguage()
{
    return currentLanguage;
}

void SetTranslationLanguage(const QString &code)
{
    currentLanguage = code;
}

// Cuts off two characters without looking at them, so the text must begin with the marker.
QString StripMarker(const QString &text)
{
    return text.mid(marker.size());
}

QString TranslateWideText(const QString &text, const QString &language)
{
    if (language.isEmpty())
        return TranslateTextProc(text);
    // TranslateTextProc takes no language, so the current one is changed for the call; the guard
    // sets it back even when the call throws.
    const QString remembered = std::exchange(currentLanguage, language);
    const auto restore = qScopeGuard([&] { currentLanguage = remembered; });
    return TranslateTextProc(text);
}

QString JoinTranslatedTexts(const QStringList &texts)
{
    QStringList translated;
    for (const QString &text : texts)
        translated << TranslateWideText(text);
    return translated.join(u'|');
}

QString TranslateMarkedText(const QString &text)
{
    if (!text.startsWith(marker))
        return text;
    const QString source = StripMarker(text);
    const int index = languagePluginManager ? languagePluginManager->IndexOfText(source) : -1;
    if (index < 1)
        return source;
    const QString result = languagePluginManager->GetText(currentLanguage, index);
    return IsUntranslatedMark(result, currentLanguage) ? source : result;
}

bool IsUntranslatedMark(const QString &text, const QString &language)
{
    return text.endsWith(u'?') && (SameTextNoCase(text, language + u'?') || SameTextNoCase(text, language + "??"_L1));
}

QString TranslateComponentProperty(QObject *component, const QString &text, const QString &propertyName)
{
    if (!languagePluginManager)
        return QString(text).remove(marker);
    return TranslateComponentProperty(
        component, text, propertyName, [](const QString &german) { return languagePluginManager->IndexOfText(german); },
        [](const QString &language, int id) { return languagePluginManager->GetText(language, id); });
}

QString TranslateComponentProperty(QObject *component, const QString &text, const QString &propertyName,
                                   int (*findId)(const QString &), QString (*getText)(const QString &, int))
{
    QString result = text;
    bool translated = false;
    // A remembered entry is looked up by its index, since the text shown may by now be in another
    // language. Without a translation the text in "DE" is used.
    for (const TUebersetzungsobject *object : Remembered(component, propertyName)) {
        result = getText(currentLanguage, object->EntryIndex);
        translated = !IsUntranslatedMark(result, currentLanguage);
        if (!translated)
            result = getText(u"DE"_s, object->EntryIndex).remove(marker);
    }
    if (translated || !text.startsWith(marker))
        return result;
    const int index = findId(StripMarker(text));
    if (index < 1)
        return StripMarker(text);
    // The object is not deleted here: Remembered finds it among the component's children on the
    // next run.
    new TUebersetzungsobject(component, propertyName, index, text);
    result = getText(currentLanguage, index);
    return IsUntranslatedMark(result, currentLanguage) ? StripMarker(text) : result;
}

void AddComponentTexts(const QMetaObject &componentClass, ComponentTexts texts)
{
    registeredTexts.emplace_back(&componentClass, std::move(texts));
    // Classes visited before were stored without the new function and must be looked up again.
    knownClasses.clear();
}

static QString WithoutDots(QString title)
{
    // "Drucken ..." becomes "Drucken"; dots elsewhere in the title stay.
    static const QRegularExpression dots(u"\\s*\\.\\.\\.$"_s);
    return title.remove(dots);
}

QString TranslateTitle(const QString &text)
{
    return WithoutDots(TranslateText(text));
}

void TranslateComponentProperties(QObject *component)
{
    VisitTexts(component, [component](const QString &name, const QString &text) -> std::optional<QString> {
        bool known = false;
        for (TUebersetzungsobject *object : Remembered(component, name)) {
            // When the property no longer holds the text last shown, somebody has set another one.
            // The old entry is then dropped, or it would overwrite the new text.
            if (object->ShownText == text)
                known = true;
            else
                delete object;
        }
        const bool isTranslated = known || text.contains(marker);
        const QString shown = isTranslated ? TranslatePropertyProc(component, text, name) : text;
        const QString result = name == "windowTitle"_L1 ? WithoutDots(shown) : shown;
        // Asked again, because the translation may have added an object. The text is stored as the
        // property will hold it, a window title without its dots, or the next run would take it
        // for a foreign one.
        for (TUebersetzungsobject *object : Remembered(component, name))
            object->ShownText = result;
        return result == text ? std::nullopt : std::optional(result);
    });
}

void TranslateComponentTree(QObject *component)
{
    TranslateComponentProperties(component);
    // The loop goes over a copy, so children added on the way do not disturb it.
    for (QObject *child : QObjectList(component->children()))
        TranslateComponentTree(child);
}

void RestoreComponentTreeTexts(QObject *component)
{
    VisitTexts(component, [component](const QString &name, const QString &text) -> std::optional<QString> {
        std::optional<QString> source;
        for (TUebersetzungsobject *object : Remembered(component, name)) {
            // Only a text that is still the one shown gives way to its source; a text set since
            // then stays. The object goes in both cases, so nothing is remembered afterwards.
            if (object->ShownText == text)
                source = object->SourceText;
            delete object;
        }
        return source;
    });
    for (QObject *child : QObjectList(component->children()))
        RestoreComponentTreeTexts(child);
}

void InstallLanguagePluginManager(TCVLPluginManager *manager)
{
    // The former manager is not deleted here. With null, marked texts only lose their markers.
    languagePluginManager = manager;
    if (manager)
        manager->LoadPlugins();
}

TCVLPluginManager *GetLanguagePluginManager()
{
    return languagePluginManager;
}

QStringList GetLanguageCodesW()
{
    return languagePluginManager ? languagePluginManager->GetLanguageCodes() : QStringList();
}

QString TextForThisThread(const QString &marked)
{
    const QCoreApplication *application = QCoreApplication::instance();
    // Without an application every thread may translate; otherwise threads other than the
    // application's get the source text.
    const bool canTranslate = !application || QThread::currentThread() == application->thread();
    return canTranslate ? TranslateWideText(marked) : StripMarker(marked);
}
