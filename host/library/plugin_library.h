#pragma once

#include "hostlink/host_api.h"

#include <QHash>
#include <QObject>
#include <QStringList>

class Catalogue;
class MainWindow;

// The library in the program's own folder, with all that it gets from the program: settings, database, menus and lists
// of values. There is one in the process, and it stays loaded until the process ends.
class PluginLibrary : public QObject
{
public:
    // older: offers no more than programs of years ago did.
    PluginLibrary(MainWindow &window, Catalogue &catalogue, bool older);
    ~PluginLibrary() override;

    // Loads the library, which reads its settings at once: a catalogue must be open. Raises CVException.
    void Load();
    void RegisterWindow(const QString &name, QWidget *window);
    bool IsLoaded() const { return m_loaded; }

    // What the library has put into its record; null before it is loaded and where it does not offer the procedure.
    template <typename Signature>
    Signature *Find(CallbackEntry<Signature> entry) const
    {
        return m_loaded ? callbacks.Get(entry) : nullptr;
    }
    // Does nothing where there is no such procedure.
    template <typename Result, typename... Parameters, typename... Arguments>
    Result Call(CallbackEntry<Result(Parameters...)> entry, Arguments... arguments) const
    {
        auto *procedure = Find(entry);
        return procedure ? procedure(arguments...) : Result();
    }

    THostFunctionRecord functions;
    THostCallbackRecord callbacks;
    QHash<QString, QString> values;         // of the program's state, such as "ActiveKatalogKVari"
    QHash<QString, QStringList> valueLists; // that both sides set, such as "PriceEnabled"
    QHash<QString, QStringList> textLists;  // such as "PARTS_LIST"

private:
    void OfferFunctions(bool older);
    void OfferCallbacks();

    bool m_loaded = false;
};
