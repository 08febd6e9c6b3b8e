#include "ui/form_helpers.h"
#include "ui/message_dialogs.h"
#include "ui/progress_dialogs.h"
#include "ui/small_dialogs.h"

#include "base/error_cascade.h"
#include "base/installation_keys.h"
#include "base/path_map.h"
#include "config/login_infos.h"
#include "support/modal_window.h"
#include "support/scripted_user.h"
#include "support/stored_temp_dir.h"

#include <QtTest/QTest>
#include <gtest/gtest.h>

namespace
{
class Dialogs : public testing::Test
{
protected:
    Dialogs() { InstallUserWindows(nullptr); }
    ~Dialogs() override { UserInteraction::Install(nullptr); }
};

void Click(const QWidget &window, const QString &name)
{
    Find<QAbstractButton>(window, name).click();
}
} // namespace

TEST_F(Dialogs, AnswerToEscapeAndEnter)
{
    const struct {
        TMsgDlgButtons buttons;
        TMsgDlgBtn defaultButton, escape, enter;
    } cases[] = {
        {{mbOK}, mbOK, mbOK, mbOK},
        {{mbOK, mbCancel}, mbCancel, mbCancel, mbCancel},
        {{mbYes, mbNo}, mbOK, mbNo, mbYes},
        {{mbYes, mbNo, mbCancel}, mbNo, mbCancel, mbNo},
        {{mbAbort, mbRetry, mbIgnore}, mbRetry, mbAbort, mbRetry},
    };
    for (const auto &test : cases) {
        PressWhenModal(Qt::Key_Escape);
        EXPECT_EQ(MessageDialogOwned(u"Fertig?"_s, mtConfirmation, test.buttons, test.defaultButton), test.escape);
        PressWhenModal(Qt::Key_Return);
        EXPECT_EQ(MessageDialogOwned(u"Fertig?"_s, mtConfirmation, test.buttons, test.defaultButton), test.enter);
    }
}

TEST_F(Dialogs, ShowAndCopyMessagesAsTheyAre)
{
    SetApplicationTitle(u"Katalog"_s);
    WhenModal([](QDialog &window) {
        EXPECT_EQ(Find<QLabel>(window, u"LabelInstruction"_s).text(), u"<b>A & B</b>!!\nzwei"_s);
        QTest::keyClick(&window, Qt::Key_C, Qt::ControlModifier);
        Click(window, u"btnYes"_s);
    });
    EXPECT_EQ(AskYesNo(u"<b>A & B</b>!!\r\nzwei\r\n"_s), mbYes);
    EXPECT_EQ(QApplication::clipboard()->text(), u"[Window Title]\r\nKatalog\r\n\r\n[Content]\r\n<b>A & B</b>!!\r\n"
                                                 "zwei\r\n\r\n[Nein] [Ja] "_s);
    SetApplicationTitle({});
}

TEST_F(Dialogs, StayOnTheScreenWithAnyNumberOfLines)
{
    WhenModal([](QDialog &window) {
        EXPECT_LE(window.height(), window.screen()->availableSize().height());
        Click(window, u"btnOk"_s);
    });
    ShowMessageWithList(u"Nicht gefunden:"_s, QStringList(1000, u"C:\\Bild.tif"_s));
}

// Nothing is cut, and the window stays on the screen.
static void ExpectWholeTexts(const QWidget &window)
{
    const QRect screen = window.screen()->availableGeometry();
    EXPECT_TRUE(screen.contains(window.geometry())) << window.width() << 'x' << window.height();
    for (const QLabel *label : window.findChildren<QLabel *>()) {
        if (!label->isVisible() || label->text().isEmpty())
            continue;
        const QRect needed = label->fontMetrics().boundingRect(QRect(0, 0, label->width(), 100000),
                                                               label->wordWrap() ? Qt::TextWordWrap : 0, label->text());
        EXPECT_LE(needed.height(), label->height()) << label->objectName().toStdString();
        EXPECT_LE(needed.width(), label->width()) << label->objectName().toStdString();
    }
}

TEST_F(Dialogs, HaveRoomForLongTexts)
{
    const QString sentence = u"Die Datenbank wird gerade von einem anderen Benutzer benutzt. "_s;
    const QString path = u"C:\\"_s + u"Maschinenkataloge_des_Jahres\\"_s.repeated(10);
    WhenModal([](QDialog &window) {
        ExpectWholeTexts(window);
        Click(window, u"btnOk"_s);
    });
    ShowErrorMessage(sentence.repeated(4) + "\n\n"_L1 + sentence.repeated(9) + u'\n' + path);

    WhenModal([](QDialog &window) {
        ExpectWholeTexts(window);
        Click(window, u"CommandLink29"_s);
    });
    EXPECT_EQ(ChooseCommandLink(sentence.repeated(3), QStringList(30, sentence.repeated(3))), 29);

    TCVTimeoutDLG wait;
    wait.SetMessage(sentence.repeated(5) + u'\n' + path);
    wait.Start(sentence.repeated(2), 0);
    ExpectWholeTexts(wait);
    TCVFortDLG progress;
    progress.Start(sentence.repeated(2), true, true, false);
    for (const QString &text : {path, sentence.repeated(6), u"Fertig"_s}) {
        progress.SetText(text);
        QApplication::processEvents();
        ExpectWholeTexts(progress);
    }
}

TEST_F(Dialogs, ChooseOneOfSeveral)
{
    const QStringList items = {u"Motor\nDiesel"_s, u"Getriebe"_s, u"Kabine"_s};
    WhenModal([](QDialog &window) {
        EXPECT_FALSE(Find<QCommandLinkButton>(window, u"CommandLink0"_s).isEnabled());
        Click(window, u"CommandLink2"_s);
    });
    EXPECT_EQ(ChooseCommandLink(u"Was?"_s, items, {false}), 2);
    PressWhenModal(Qt::Key_Escape);
    EXPECT_EQ(ChooseCommandLink(u"Was?"_s, items), -1);

    PressWhenModal(Qt::Key_Return);
    EXPECT_EQ(ChooseFromList(u"Teile"_s, u"Was?"_s, items, u"Getriebe"_s), 1);
    PressWhenModal(Qt::Key_Return);
    EXPECT_EQ(ChooseFromList(u"Teile"_s, u"Was?"_s, items, u"Achse"_s), 0);
    PressWhenModal(Qt::Key_Escape);
    EXPECT_EQ(ChooseFromList(u"Teile"_s, u"Was?"_s, items), -1);
}

TEST_F(Dialogs, EnterTexts)
{
    QString text = u"alt"_s;
    WhenModal([](QDialog &window) {
        QTest::keyClicks(QApplication::focusWidget(), u"neu"_s); // over the selected old one
        QTest::keyClick(&window, Qt::Key_Return);
    });
    EXPECT_TRUE(ExecuteInputQuery(u"Name"_s, u"Name:"_s, text));
    EXPECT_EQ(text, u"neu"_s);
    WhenModal([](QDialog &window) {
        QTest::keyClicks(QApplication::focusWidget(), u"anders"_s);
        QTest::keyClick(&window, Qt::Key_Escape);
    });
    EXPECT_FALSE(ExecuteInputQuery(u"Name"_s, u"Name:"_s, text));
    EXPECT_EQ(text, u"neu"_s);

    QString lines = u"eins\r\nzwei"_s;
    WhenModal([](QDialog &window) {
        EXPECT_EQ(Find<QLabel>(window, u"stbMain"_s).text(), u"2 Zeilen"_s);
        Find<QPlainTextEdit>(window, u"edit"_s).appendPlainText(u"drei"_s);
        Click(window, u"btnOk"_s);
    });
    EXPECT_TRUE(EditMultiLineText({}, lines));
    EXPECT_EQ(lines, u"eins\r\nzwei\r\ndrei"_s);
    PressWhenModal(Qt::Key_Escape);
    EXPECT_FALSE(EditMultiLineText({}, lines, true, true));
}

TEST_F(Dialogs, ChooseFilesByTheirStoredNames)
{
    const StoredTempDir folder;
    QString fileName = folder.Write(u"Katalog.CVK"_s);
    const QString filter = u"Kataloge (*.cvk)|*.cvk;*.cvx|Alle Dateien(*.*)|*.*"_s;
    WhenModal([&](QDialog &window) {
        auto &dialog = dynamic_cast<QFileDialog &>(window);
        EXPECT_EQ(dialog.nameFilters(), (QStringList{u"Kataloge (*.cvk *.cvx)"_s, u"Alle Dateien (*)"_s}));
        EXPECT_EQ(dialog.selectedFiles(), QStringList(folder.Native(u"Katalog.CVK"_s)));
        Find<QLineEdit>(window, u"fileNameEdit"_s).setText(u"neu"_s);
        window.accept();
    });
    EXPECT_TRUE(ExecuteSaveFileDialog(u".cvk"_s, filter, {}, {}, fileName));
    EXPECT_EQ(fileName, folder.Path(u"neu.cvk"_s));

    // A dot in the name begins no extension.
    WhenModal([&](QDialog &window) {
        Find<QLineEdit>(window, u"fileNameEdit"_s).setText(u"Motor 2.5"_s);
        window.accept();
    });
    EXPECT_TRUE(ExecuteSaveFileDialog(u"png"_s, u"PNG|*.png|JPEG|*.jpg"_s, {}, {}, fileName));
    EXPECT_EQ(fileName, folder.Path(u"Motor 2.5.png"_s));
}

TEST_F(Dialogs, OpenAndSaveTheDetailsOfErrors)
{
    const StoredTempDir folder;
    TCVErrorCascade errors;
    errors.AddErrorText(u"Teil 4711 – Größe Ж"_s);
    // Escape on the message opens them.
    PressWhenModal(Qt::Key_Escape);
    QTimer::singleShot(100, [&] {
        WhenModal([&](QDialog &details) {
            WhenModal([&](QDialog &dialog) { dialog.accept(); });
            Click(details, u"btnSave"_s);
            QTest::keyClick(&details, Qt::Key_Escape);
        });
    });
    TVakConfigExe config;
    config.SetMainConfigFile(folder.Path(u"catalogue.cvk"_s), true);
    TVakForm main;
    main.SetConfig(&config);
    errors.ShowCascade(u"Es gab Fehler"_s, nullptr, mtError, folder.Path(), u"errors.log"_s);
    const QByteArray log = folder.Read(u"errors.log"_s);
    EXPECT_TRUE(log.startsWith("\xEF\xBB\xBF[Fehler] ")) << log.constData();
    EXPECT_TRUE(log.contains("Teil 4711 – Größe Ж")) << log.constData();
}

TEST_F(Dialogs, KeepTheStoredLogin)
{
    const StoredTempDir folder;
    TVakConfigExe config;
    config.SetMainConfigFile(folder.Path(u"catalogue.cvk"_s), true);
    WhenModal([](QDialog &window) {
        auto *automatic = &Find<QGroupBox>(window, u"gbxAuto"_s);
        EXPECT_FALSE(automatic->isChecked());
        automatic->setChecked(true);
        Find<QLineEdit>(window, u"EditUser"_s).setText(u"sa"_s);
        Find<QLineEdit>(window, u"EditPassword"_s).setText(u"geheim"_s);
        Click(window, u"btnOk"_s);
    });
    EditLoginInfos(u"MSSQL"_s, true, config);
    QString user;
    QString password;
    bool useNTSecurity = true;
    InstallationKeys::SetFolder(folder.Native(u"colleague"_s)); // who has other keys
    const auto restore = qScopeGuard([] { InstallationKeys::SetFolder(PathMap::DataFolder()); });
    EXPECT_TRUE(ReadLoginInfos(config, u"MSSQL"_s, user, password, useNTSecurity));
    EXPECT_EQ(user + u'/' + password, u"sa/geheim"_s);
    EXPECT_FALSE(useNTSecurity);
    EXPECT_FALSE(folder.Read(u"catalogue.cvk"_s).contains("geheim"));

    WhenModal([](QDialog &window) {
        Find<QCheckBox>(window, u"cbxUseNTSecurity"_s).setChecked(true);
        EXPECT_FALSE(Find<QLineEdit>(window, u"EditUser"_s).isEnabled());
        Find<QGroupBox>(window, u"gbxAuto"_s).setChecked(false);
        Click(window, u"btnOk"_s);
    });
    EditLoginInfos(u"MSSQL"_s, true, config);
    EXPECT_TRUE(config.KeyExists(u"DATABASE\\MSSQL\\LoginInfo\\Auto"_s));
    EXPECT_FALSE(config.KeyExists(u"DATABASE\\MSSQL\\LoginInfo\\Password"_s));
    EXPECT_FALSE(config.KeyExists(u"DATABASE\\MSSQL\\LoginInfo\\Key"_s));
}

TEST_F(Dialogs, ShowProgressAndStopTheWork)
{
    const std::unique_ptr<RunReport> report = UserInteraction::Current().StartProgress(u"Kopieren"_s, true, false);
    auto &window = dynamic_cast<TCVFortDLG &>(*report);
    EXPECT_TRUE(window.isVisible());
    auto *bar = &Find<TCVProgressBar>(window, u"ProgressBar"_s);
    EXPECT_EQ(bar->text(), u"0 %"_s);
    constexpr qint64 size = 20'000'000'000;
    report->Step(u"Datei 1"_s, size);
    EXPECT_EQ(Find<QLabel>(window, u"LabelText"_s).text(), u"Datei 1"_s);
    QThread::msleep(110);
    report->Position(size * 91 / 200);
    EXPECT_EQ(bar->text(), u"46 %"_s);
    report->Position(size);
    EXPECT_EQ(bar->text(), u"100 %"_s);
    EXPECT_FALSE(report->Cancelled());
    QTest::keyClick(&window, Qt::Key_Escape);
    EXPECT_TRUE(report->Cancelled());
    EXPECT_TRUE(window.isVisible());

    window.Start(u"Speichern"_s, false, true, false); // this must not be stopped
    QTest::keyClick(&window, Qt::Key_Escape);
    EXPECT_FALSE(report->Cancelled());
}

TEST_F(Dialogs, DoNotShowShortWork)
{
    TCVFortDLG progress;
    progress.Start(u"Kopieren"_s, true, true, true);
    EXPECT_FALSE(progress.ProcessAndCheckAborted());
    EXPECT_FALSE(progress.isVisible());
}

TEST_F(Dialogs, WaitForALockAsLongAsTheUserWants)
{
    TCVTimeoutDLG dialog;
    dialog.Start(u"Gesperrt"_s, 0);
    EXPECT_FALSE(dialog.ProcessAndCheckExit());
    QTest::keyClick(&dialog, Qt::Key_Escape);
    EXPECT_TRUE(dialog.ContinuePressed());
    EXPECT_FALSE(dialog.ProcessAndCheckExit());
    Click(dialog, u"ButtonExit"_s);
    EXPECT_TRUE(dialog.ProcessAndCheckExit());
}
