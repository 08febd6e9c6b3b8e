#pragma once

#include <QTemporaryDir>

#include <optional>

// At public terminals nobody may write in the user's own folders. What the program keeps there then lies in a temporary
// folder, which goes with this object. Where only the documents cannot be written, the program's settings stay.
class TemporaryHome
{
public:
    // Before anything asks for the user's folders.
    TemporaryHome();

    // Says that nothing will be kept, where that is so.
    void TellUser() const;

private:
    bool m_keepsSettings = true;
    std::optional<QTemporaryDir> m_folder;
};
