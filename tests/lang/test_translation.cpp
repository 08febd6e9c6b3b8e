/*
 * Tests how marked texts are looked up in language plug-ins and put into forms. The fixture copies
 * three small plug-ins into a temporary folder and points a manager at it; a test installs that
 * manager, and the translation functions then work with whichever one is installed. Manager and
 * current language are global, so both are reset after each test. Changes to the folder come
 * before the manager is installed.
 */
#include "base/language_plugins.h"
#include "base/translation.h"

namespace
{
// A folder with the plug-ins DE, EN and FR, which hold these texts:
//   1 Abbruch, Cancel, Annuler    2 Nur hier, -, -    3 Seite, Page, -    4 Zeile, -, -, misspelled in the code
class Translation : public testing::Test
{
protected:
    void SetUp() override
    {
        for (const char *name : {"lang_de.DLL", "lang_en.DLL", "lang_fr.DLL"})
            ASSERT_TRUE(QFile::copy(QStringLiteral(BUILD_DIR "/tests/lang/plugins/") + QLatin1StringView(name),
                                    m_folder.filePath(QLatin1StringView(name))));
        m_languages.Folder = m_folder.path();
    }

    void TearDown() override
    {
        // The installed manager is a member of the fixture and dies with it, so the global pointer
        // has to go first.
        InstallLanguagePluginManager(nullptr);
        SetTranslationLanguage(u"DE"_s);
    }

    void Write(const QString &name, const QByteArray &content)
    {
        QDir(m_folder.path()).mkpath(QFileInfo(name).path());
        QFile file(m_folder.filePath(name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(content) == content.size());
    }

    QTemporaryDir m_folder;
    TCVLPluginManager m_languages;
};
} // namespace

TEST_F(Translation, FallsBackToEnglishThenToGerman)
{
    EXPECT_EQ(TranslateText(u"!!Abbruch"_s, u"EN"_s), u"Abbruch"_s) << "without plug-ins";
    InstallLanguagePluginManager(&m_languages);
    // Seite has no French text and becomes English, Nur hier has neither and stays German, and IT
    // has no plug-in at all. An empty language means the current one, DE. Zeiile becomes Zeile
    // even in German, so the German plug-in is asked too.
    struct {
        QString text, language, expected;
    } const cases[] = {
        {u"!!Abbruch"_s, u"FR"_s, u"Annuler"_s},     {u"!!Abbruch"_s, u"fr"_s, u"Annuler"_s},
        {u"!!Abbruch"_s, u"IT"_s, u"Cancel"_s},      {u"!!Abbruch"_s, u""_s, u"Abbruch"_s},
        {u"!!Seite"_s, u"FR"_s, u"Page"_s},          {u"!!Nur hier"_s, u"FR"_s, u"Nur hier"_s},
        {u"!!Nur hier"_s, u"en"_s, u"Nur hier"_s},   {u"!!Nur hier"_s, u"IT"_s, u"Nur hier"_s},
        {u"!!Unbekannt"_s, u"EN"_s, u"Unbekannt"_s}, {u"Abbruch"_s, u"EN"_s, u"Abbruch"_s},
        {u"!!Zeiile"_s, u"DE"_s, u"Zeile"_s},        {u"!!Zeiile"_s, u""_s, u"Zeile"_s},
    };
    for (const auto &[text, language, expected] : cases) {
        EXPECT_EQ(TranslateText(text, language), expected) << language.toStdString();
        // Asking for a text in another language must not switch the current one.
        EXPECT_EQ(GetTranslationLanguage(), u"DE"_s);
    }
    EXPECT_EQ(TranslateText("!!Abbruch"_ba, u"EN"_s), u"Cancel"_s);
    EXPECT_EQ(JoinTranslatedTexts({u"!!Abbruch"_s, u"x"_s}), u"Abbruch|x"_s);
    EXPECT_EQ(m_languages.GetText(u"XX"_s, 2), u"XX??"_s);
}

TEST_F(Translation, FollowsTheLanguageInWholeForms)
{
    InstallLanguagePluginManager(&m_languages);
    QDialog form;
    form.setWindowTitle(u"!!Abbruch"_s);
    QPushButton button(u"!!Abbruch"_s, &form);
    button.setToolTip(u"!!Seite"_s);
    QLabel result(u"!!Seite"_s, &form);
    QLineEdit edit(u"!!Abbruch"_s, &form);
    edit.setPlaceholderText(u"!!Seite"_s);
    QTableWidget table(0, 1, &form);
    table.setHorizontalHeaderLabels({u"!!Abbruch"_s});
    const auto texts = [&] {
        return QStringList{form.windowTitle(),
                           button.text(),
                           button.toolTip(),
                           result.text(),
                           edit.placeholderText(),
                           edit.text(),
                           table.horizontalHeaderItem(0)->text()};
    };
    const QStringList marked = texts();

    SetTranslationLanguage(u"EN"_s);
    TranslateComponentTree(&form);
    const QStringList english = {u"Cancel"_s, u"Cancel"_s,    u"Page"_s,  u"Page"_s,
                                 u"Page"_s,   u"!!Abbruch"_s, u"Cancel"_s};
    EXPECT_EQ(texts(), english);
    // The button now reads Cancel, which has no mark, so Annuler can only come from the marked
    // text kept when the form was first translated.
    SetTranslationLanguage(u"FR"_s);
    TranslateComponentTree(&form);
    EXPECT_EQ(button.text(), u"Annuler"_s);
    RestoreComponentTreeTexts(&form);
    EXPECT_EQ(texts(), marked);

    // What the program has set since then is no longer the text that was translated.
    TranslateComponentTree(&form);
    // An unmarked text must survive both translating and restoring. A new marked one replaces the
    // text kept for the button, which therefore returns to Seite and not to Abbruch.
    result.setText(u"3 Treffer"_s);
    button.setText(u"!!Seite"_s);
    SetTranslationLanguage(u"EN"_s);
    TranslateComponentTree(&form);
    EXPECT_EQ(result.text(), u"3 Treffer"_s);
    EXPECT_EQ(button.text(), u"Page"_s);
    RestoreComponentTreeTexts(&form);
    EXPECT_EQ(result.text(), u"3 Treffer"_s);
    EXPECT_EQ(button.text(), u"!!Seite"_s);
}

TEST_F(Translation, TakesTheTextsOfOverrideFilesForTheirVersion)
{
    const auto english = [&](const QByteArray &firstLine) {
        // The line with # is a comment, the later of two lines for Abbruch wins, and <empty> gives
        // a single blank: Stop, the blank and the closing dot make "Stop .".
        Write(u"TRANSLATIONS_CUSTOM/lang_en.cut"_s,
              firstLine + "# Abbruch\tcomment\r\nAbbruch\tfirst\r\nAbbruch\tStop\r\nSeite\t<empty>\r\n");
        TCVLPluginManager languages;
        languages.Folder = m_folder.path();
        InstallLanguagePluginManager(&languages);
        const QString texts = TranslateText(u"!!Abbruch"_s, u"EN"_s) + TranslateText(u"!!Seite"_s, u"EN"_s) + u'.';
        // The local manager ends with this call and must not stay installed.
        InstallLanguagePluginManager(nullptr);
        return texts;
    };
    EXPECT_EQ(english(""), u"Stop ."_s);
    EXPECT_EQ(english("#Version 1.0.0.1\r\n"), u"Stop ."_s);
    // A file for another version is left out as a whole, so the plug-in's own Cancel and Page come
    // back; one without a version line counts.
    EXPECT_EQ(english("#Version 1.0.0.2\r\n"), u"CancelPage."_s);
}

TEST_F(Translation, LeavesOutPluginsThatDoNotFit)
{
    Write(u"lang_aa.DLL"_s, "not a library");
    // Of another version than these, and so with other numbers.
    ASSERT_TRUE(QFile::remove(m_folder.filePath(u"lang_en.DLL"_s)));
    ASSERT_TRUE(QFile::copy(QStringLiteral(BUILD_DIR "/bin/lang_en.DLL"), m_folder.filePath(u"lang_en.DLL"_s)));
    testing::internal::CaptureStderr();
    InstallLanguagePluginManager(&m_languages);
    EXPECT_NE(testing::internal::GetCapturedStderr().find("Error loading Plug-In"), std::string::npos);
    // One bad file doesn't keep the others from loading.
    EXPECT_EQ(m_languages.GetLanguageCodesText(), u"DE,FR"_s);
    EXPECT_EQ(m_languages.GetLanguageList().value(1), u"FR|Sprache fr|0|lang_fr.dll"_s);
    EXPECT_THROW(m_languages.LoadPlugin(u"lang_en.DLL"_s), ELoadPluginError) << "searched outside its folder";

    EXPECT_NO_THROW(m_languages.SetExtension(u"DLL"_s));
    EXPECT_THROW(m_languages.SetExtension(u"conf"_s), CVException);
}
