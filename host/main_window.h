#pragma once

#include <QMainWindow>

enum class Role { Viewer, Authoring };

// The host's window with its menus. Its texts are marked until SetLanguage is called.
class MainWindow : public QMainWindow
{
public:
    explicit MainWindow(Role role);

    // Raises CVException when the language is not installed.
    void SetLanguage(const QString &code);

private:
    void AddLanguages(QMenu *menu);

    QActionGroup m_languages;
    QTranslator m_qtTexts; // for Qt's own dialogs
};
