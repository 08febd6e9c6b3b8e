/*
 * Turns string maps into separated or null-based texts, reads the separated form back, and passes
 * the program's events to handlers. Each TObjectMethodeHandler enters itself in one shared list
 * when it is made and leaves it when it ends; a single event filter walks that list until a
 * handler sets handled. A QCoreApplication must exist before the first handler is made.
 */
#include "base/containers.h"

QString TMapStrToStr::GetDelimitedText(const QString &sep) const
{
    QString text;
    for (const QString &key : Keys()) {
        text += ReplaceAllText(key, sep, u"_"_s) + sep;
        text += ReplaceAllText(*Find(key), sep, u"_"_s) + sep;
    }
    return text;
}

void TMapStrToStr::SetDelimitedText(const QString &sep, const QString &text)
{
    Clear();
    const QStringList items = SplitText(text, sep);
    // Stops before an item without a partner: a, 1, b sets a to 1 and drops b. A repeated key
    // keeps its last value.
    for (qsizetype i = 0; i + 1 < items.size(); i += 2)
        SetValue(items.at(i), items.at(i + 1));
}

char16_t *MapToNullBasedStringW(const TMapStrToStr &map)
{
    QStringList items;
    for (const QString &key : map.Keys())
        items << key << *map.Find(key);
    return WideStringsToNullBasedStringW(items);
}

namespace
{
// One event filter for all handlers, so that they are asked in the order in which they were made; the program itself
// asks its filters newest first.
class TObjectMethodeManager : public QObject
{
public:
    static TObjectMethodeManager &Instance()
    {
        // The application owns the manager and deletes it; the QPointer then turns null, so a
        // later application gets a new one.
        static QPointer<TObjectMethodeManager> manager;
        if (!manager) {
            manager = new TObjectMethodeManager;
            manager->setParent(QCoreApplication::instance());
            QCoreApplication::instance()->installEventFilter(manager);
        }
        return *manager;
    }

    QList<QPointer<TObjectMethodeHandler>> handlers;

private:
    bool eventFilter(QObject *receiver, QEvent *event) override
    {
        bool handled = false;
        // A handler may end others, or itself.
        const auto asked = handlers;
        for (const auto &handler : asked) {
            if (handler && handler->OnMessage)
                handler->OnMessage(receiver, event, handled);
            if (handled)
                return true;
        }
        return false;
    }
};
} // namespace

TObjectMethodeHandler::TObjectMethodeHandler(QObject *owner) : QObject(owner)
{
    TObjectMethodeManager::Instance().handlers.append(this);
}

TObjectMethodeHandler::~TObjectMethodeHandler()
{
    // Without an application, Instance() would have nothing to install its filter on.
    if (QCoreApplication::instance())
        TObjectMethodeManager::Instance().handlers.removeAll(this);
}
