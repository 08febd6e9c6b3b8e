/*
 * Looks a text up in the language plug-ins and turns to the host for what they lack. Both sources
 * share one range of numbers: FindTextId adds firstHostId to a number of the host, and GetTextById
 * takes it off again. The hooks put PluginTranslate and PluginTranslateProperty in the place of
 * the library's own procedures until they are removed.
 */
#include "hostlink/host_translation.h"

#include "base/language_plugins.h"
#include "base/translation.h"
#include "db/api_records.h"
#include "hostlink/host_link.h"

namespace
{
constexpr int firstHostId = 20000;

QString (*formerTranslate)(const QString &) = nullptr;
QString (*formerTranslateProperty)(QObject *, const QString &, const QString &) = nullptr;
} // namespace

void InstallTranslationHooks()
{
    // Has to be followed by RemoveTranslationHooks before it is called again: a second call in a
    // row would store the plug-in procedures as the former ones, and the originals would be lost.
    formerTranslate = std::exchange(TranslateTextProc, PluginTranslate);
    formerTranslateProperty = std::exchange(TranslatePropertyProc, PluginTranslateProperty);
}

void RemoveTranslationHooks()
{
    // Null means that nothing was saved, so a removal without an installation, or a second one,
    // changes nothing.
    if (formerTranslate)
        TranslateTextProc = std::exchange(formerTranslate, nullptr);
    if (formerTranslateProperty)
        TranslatePropertyProc = std::exchange(formerTranslateProperty, nullptr);
}

int FindTextId(const QString &language, const QString &germanText)
{
    TCVLPluginManager *plugins = GetLanguagePluginManager();
    const int index = plugins ? plugins->IndexOfText(germanText) : -1;
    auto *procedure = GetHostLink().procedures.Get(HostCallback::FindTextId);
    // A find in the plug-ins wins; the host is asked only after -1.
    if (index != -1 || !procedure)
        return index;
    const int id = CallHost(procedure, ApiText(language), ApiText(germanText));
    // A negative answer is passed on as it is, so it cannot turn into a valid number. The host's 7
    // becomes 20007, which GetTextById sends back as 7.
    return id < 0 ? id : id + firstHostId;
}

void GetTextById(const QString &language, int id, QString &text)
{
    auto *procedure = GetHostLink().procedures.Get(HostCallback::GetTextById);
    if (id > firstHostId && procedure) {
        const ApiChars buffer(AllocApiWideBuffer(HostTextCapacity));
        // When the host refuses, the text keeps what the caller put there; PluginTranslateProperty
        // relies on this for its mark.
        if (CallHost(procedure, ApiText(language), id - firstHostId, buffer.get()))
            text = QString::fromUtf16(buffer.get());
    } else if (const TCVLPluginManager *plugins = GetLanguagePluginManager()) {
        text = plugins->GetText(language, id);
    }
}

QString HostTranslate(const QString &markedText, const QString &language)
{
    const THostFunctionRecord *functions = GetHostLink().functions;
    if (auto *procedure = functions ? functions->Get(HostFunction::Translate) : nullptr) {
        const ApiChars buffer(AllocApiWideBuffer(HostLongTextCapacity));
        CallHost(procedure, ApiText(markedText), ApiText(language), buffer.get(), HostLongTextCapacity);
        return QString::fromUtf16(buffer.get());
    }
    // With neither Translate nor ExecTranslateW there is nobody to ask, and the text itself is the
    // result.
    if (!ExecTranslateW)
        return StripMarker(markedText);
    const ApiChars buffer(AllocApiWideBuffer(HostTextCapacity));
    const int length = CallHost(ExecTranslateW, ApiText(markedText), buffer.get());
    // The length comes from the host: a negative one gives an empty text, and one that is too
    // large cannot lead past the end of the buffer.
    return QString::fromUtf16(buffer.get(), std::clamp(length, 0, HostTextCapacity));
}

QString PluginTranslate(const QString &text)
{
    // Only texts that begin with the marker are meant for translation; others come back unchanged.
    if (!text.startsWith("!!"_L1))
        return text;
    const QString language = GetTranslationLanguage();
    TCVLPluginManager *plugins = GetLanguagePluginManager();
    const int index = plugins ? plugins->IndexOfText(StripMarker(text)) : -1;
    // Both -1 and 0 lead to the host, which gets the text with its marker.
    if (index < 1)
        return HostTranslate(text, language);
    const QString result = plugins->GetText(language, index);
    // The plug-in knows the text but has nothing for this language. The original wording is then
    // shown in place of the mark, and the host is not asked.
    return IsUntranslatedMark(result, language) ? StripMarker(text) : result;
}

QString PluginTranslateProperty(QObject *component, const QString &text, const QString &propertyName)
{
    return TranslateComponentProperty(
        component, text, propertyName, [](const QString &german) { return FindTextId(u"DE"_s, german); },
        [](const QString &language, int id) {
            // As the language plug-ins do it for a text that they lack.
            QString result = language + u'?';
            GetTextById(language, id, result);
            return result;
        });
}
