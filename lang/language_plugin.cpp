// One language of the program. The build compiles this once for each language, with that language's texts.
#define PLUGIN_EXPORT extern "C" __attribute__((visibility("default")))

namespace
{
const char *const texts[] = {
#include LANGUAGE_TEXTS
};
#if LANGUAGE_HAS_SOURCES
const char *const sources[] = {
#include "sources.inc"
};
#endif
constexpr int textCount = sizeof texts / sizeof *texts;
// The program finds the number of a German text by reading the German plug-in's texts from here on.
constexpr int sourceOffset = textCount < 4000 ? 4000 : 8000;
static_assert(textCount < 8000, "the numbers of texts and source texts overlap");
} // namespace

PLUGIN_EXPORT const char *GetAuthor()
{
    return "";
}

PLUGIN_EXPORT const char *GetDescription()
{
    return LANGUAGE_NAME;
}

PLUGIN_EXPORT const char *GetSPK()
{
    return LANGUAGE_CODE;
}

PLUGIN_EXPORT const char *GetFullNameUTF8()
{
    return LANGUAGE_NAME;
}

// For programs that do not know the one above.
PLUGIN_EXPORT const char *GetFullName()
{
    return LANGUAGE_NAME;
}

PLUGIN_EXPORT int GetSpkId()
{
    return LANGUAGE_ID;
}

PLUGIN_EXPORT int GetMaxEntry()
{
    return textCount;
}

PLUGIN_EXPORT const char *GetFileVersion()
{
    return
#include "version.inc"
        ;
}

PLUGIN_EXPORT const char *GetEntryText(int number)
{
#if LANGUAGE_HAS_SOURCES
    if (number > sourceOffset)
        return number - sourceOffset <= textCount ? sources[number - sourceOffset - 1] : "";
#endif
    return number >= 1 && number <= textCount ? texts[number - 1] : "";
}
