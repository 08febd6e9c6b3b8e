#pragma once

#include <QMainWindow>

class Catalogue;
class QLabel;
class QStackedWidget;

enum class Role { Viewer, Authoring };

// The host's window with its menus. Its texts are marked until SetLanguage is called.
class MainWindow : public QMainWindow
{
public:
    MainWindow(Role role, Catalogue &catalogue);

    // Raises CVException when the language is not installed.
    void SetLanguage(const QString &code);

    // What the library asks for. A command is tab-joined, its code first; the answer is whether it was, or could be,
    // carried out.
    bool RunCommand(const QString &command, bool onlyAsk);
    void StartCatalogue(const QString &node, const QString &version);
    const QStringList &ReceivedCommands() const { return m_receivedCommands; }

protected:
    bool event(QEvent *event) override;

private:
    void ShowLanguage(const QString &language);
    void AddLanguages(QMenu *menu);
    void ChooseCatalogue();
    void ShowCatalogue();
    void ShowStartDialog();

    Catalogue &m_catalogue;
    QStackedWidget *const m_pages;
    QLabel *const m_message;
    QWidget *const m_startPanel;
    QStringList m_receivedCommands;
    bool m_libraryLoaded = false;
    QActionGroup m_languages;
    QTranslator m_qtTexts; // for Qt's own dialogs
};
