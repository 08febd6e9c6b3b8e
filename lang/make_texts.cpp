// make_texts OUTPUT-FOLDER FILE...: turns the translation files into the tables that the language plug-ins are compiled
// from. A line holds the German text, a tab and its translation; \n, \r, \t and \\ stand for what they mean in C++.
#include <cstdint>
#include <cstdio>
#include <fstream>
#include <map>
#include <string>

namespace
{
struct Translation {
    std::string text;
    std::string place;
};

std::string Unescape(const std::string &text)
{
    static const std::map<char, char> escapes = {{'n', '\n'}, {'r', '\r'}, {'t', '\t'}, {'\\', '\\'}};
    std::string result;
    for (size_t i = 0; i < text.size(); ++i) {
        const auto escape = text[i] == '\\' && i + 1 < text.size() ? escapes.find(text[i + 1]) : escapes.end();
        result += escape == escapes.end() ? text[i] : escape->second;
        i += escape != escapes.end();
    }
    return result;
}

void WriteEntry(std::ofstream &file, const std::string &text)
{
    file << '"';
    for (const unsigned char c : text) {
        char code[5];
        snprintf(code, sizeof code, c < ' ' || c > '~' || c == '"' || c == '\\' || c == '?' ? "\\%03o" : "%c", c);
        file << code;
    }
    file << "\",\n";
}
} // namespace

int main(int argc, char **argv)
{
    // Sorted, so that the numbers of the texts do not depend on the order of files and lines.
    std::map<std::string, Translation> translations;
    std::map<std::string, Translation> corrections; // of German texts, from files in de/
    bool failed = false;
    const auto complain = [&](const std::string &place, const std::string &message) {
        fprintf(stderr, "%s: error: %s\n", place.c_str(), message.c_str());
        failed = true;
    };
    for (int i = 2; i < argc; ++i) {
        std::ifstream file(argv[i]);
        auto &texts = std::string(argv[i]).find("de/") == std::string::npos ? translations : corrections;
        std::string line;
        for (int number = 1; std::getline(file, line); ++number) {
            if (line.empty())
                continue;
            const std::string place = std::string(argv[i]) + ':' + std::to_string(number);
            const size_t tab = line.find('\t');
            if (tab == 0 || tab == std::string::npos || tab + 1 == line.size() || line.starts_with("!!")) {
                complain(place, "not a German text without \"!!\", a tab and its translation");
                continue;
            }
            const std::string text = Unescape(line.substr(tab + 1));
            const auto [known, isNew] = texts.try_emplace(Unescape(line.substr(0, tab)), Translation{text, place});
            if (!isNew && known->second.text != text)
                complain(place, "\"" + line.substr(0, tab) + "\" is translated otherwise in " + known->second.place);
        }
        if (!file.eof())
            complain(argv[i], "cannot be read");
    }
    for (const auto &[source, correction] : corrections) {
        if (!translations.contains(source))
            complain(correction.place, "no text of the program");
    }
    if (failed)
        return 1;

    const std::string folder = argv[1];
    std::ofstream german(folder + "/texts_de.inc");
    std::ofstream english(folder + "/texts_en.inc");
    std::ofstream sources(folder + "/sources.inc");
    // Plug-ins go together when they number the same German texts: these make the last two parts of the version.
    uint32_t checksum = 2166136261u;
    for (const auto &[source, translation] : translations) {
        const auto correction = corrections.find(source);
        WriteEntry(german, correction == corrections.end() ? source : correction->second.text);
        WriteEntry(sources, source);
        WriteEntry(english, translation.text);
        for (const char *c = source.c_str(); c <= source.c_str() + source.size(); ++c)
            checksum = (checksum ^ uint8_t(*c)) * 16777619u;
    }
    std::ofstream version(folder + "/version.inc");
    version << "\"1.0." << (checksum >> 16) << '.' << (checksum & 0xFFFF) << "\"\n";
    german.close();
    english.close();
    sources.close();
    version.close();
    if (!german || !english || !sources || !version)
        complain(folder, "cannot be written");
    return failed ? 1 : 0;
}
