/*
 * Keeps window sizes, splitter positions and column widths as texts in the registry, behind a
 * cache in memory that ReadPlace and KeepPlace share. WindowPlace sets the window's size when
 * constructed, its splitters when first shown, and stores both when the window is hidden.
 * ColumnWidths gathers widths while a mouse button is down and stores them on release.
 */
#include "ui/user_places.h"

#include "ui/form_helpers.h"

#include "base/registry.h"
#include "base/wide_text.h"
#include "config/program_settings.h"

#include <QHelpEvent>
#include <QSplitter>
#include <QToolTip>

namespace
{
const QString placesKey = Settings::registryKey + u"\\Places"_s;

// Each is read once: lists ask for all their columns whenever they show others.
QHash<QString, QString> &KnownPlaces()
{
    static QHash<QString, QString> places;
    return places;
}

QString ReadPlace(const QString &name)
{
    const auto known = KnownPlaces().constFind(name);
    if (known != KnownPlaces().cend())
        return *known;
    // When reading fails, the null text goes into the cache as well, so the warning comes once and
    // the registry is not asked again for that name.
    QString place;
    try {
        place = RegReadTextDef(RegistryStore::CurrentUser, placesKey, name);
    } catch (const std::exception &e) {
        qWarning("The place of %s is the usual one: %s", qUtf8Printable(name), qUtf8Printable(GetExceptionTextW(e)));
    }
    return *KnownPlaces().insert(name, place);
}

// Where it cannot be stored it counts until the program ends.
void KeepPlace(const QString &name, const QString &place)
{
    // An unchanged place is not written again. This matters because windows with a position come
    // here every time they are hidden.
    if (ReadPlace(name) == place)
        return;
    KnownPlaces()[name] = place;
    try {
        RegWriteText(RegistryStore::CurrentUser, placesKey, name, place);
    } catch (const std::exception &e) {
        qWarning("The place of %s is not stored: %s", qUtf8Printable(name), qUtf8Printable(GetExceptionTextW(e)));
    }
}

QString ToText(const QByteArray &state)
{
    // Base64 consists of ASCII characters, so the way through Latin-1 loses nothing.
    return QString::fromLatin1(state.toBase64());
}

QByteArray FromText(const QString &text)
{
    return QByteArray::fromBase64(text.toLatin1());
}
} // namespace

WindowPlace::WindowPlace(QWidget &window, Extent extent) : QObject(&window), m_window(window), m_extent(extent)
{
    window.installEventFilter(this);
    // The window must have its object name before this object is made, and keep it: the same name
    // is the key when storing.
    const QString place = ReadPlace(window.objectName());
    if (extent == WithPosition) {
        window.restoreGeometry(FromText(place)); // also puts it back onto the screen
        const QRect area = window.screen()->availableGeometry();
        // A window of 2400 x 1300 on an area of 1920 x 1040 does not fit and becomes 1728 x 936,
        // nine tenths of the area, in its middle.
        if (window.size().boundedTo(area.size()) != window.size() && !window.isMaximized()) { // that was a larger one
            window.resize(window.size().boundedTo(area.size() * 0.9));
            CenterWindow(window, area);
        }
        return;
    }
    // The text is width and height, as in "800 600". A missing or unreadable number gives 0, which
    // makes the size empty, and the window keeps the one it has.
    const QSize size(place.section(u' ', 0, 0).toInt(), place.section(u' ', 1).toInt());
    if (!size.isEmpty())
        window.resize(size.boundedTo(window.screen()->availableSize() * 0.9));
}

bool WindowPlace::eventFilter(QObject *, QEvent *event)
{
    // Spontaneous events come from the window system, the others from the program. Showing a
    // minimized window again thus restores nothing, and a resize by the program's own code does
    // not count as the user's. Splitters wait for the first show, so that those made after this
    // object are found too.
    if (event->type() == QEvent::Show && !event->spontaneous() && !std::exchange(m_isRestored, true))
        RestoreSplitters();
    else if (event->type() == QEvent::Resize && event->spontaneous())
        m_isResized = true;
    else if (event->type() == QEvent::Hide && !event->spontaneous())
        Store();
    return false;
}

// Who has pushed a part shut finds it again at the next start.
static bool IsPartShut(const QSplitter &splitter)
{
    const QList<int> sizes = splitter.sizes();
    for (int i = 0; i < splitter.count(); ++i) {
        // A hidden part has the size 0 as well, but was not pushed shut by anyone.
        if (sizes[i] == 0 && !splitter.widget(i)->isHidden())
            return true;
    }
    return false;
}

void WindowPlace::RestoreSplitters()
{
    const QList<QSplitter *> splitters = m_window.findChildren<QSplitter *>();
    for (qsizetype i = 0; i < splitters.size(); ++i) {
        // The number is the splitter's place among the window's children. Another splitter put
        // before it shifts the numbers, and stored states then go to the wrong ones.
        const QString name = m_window.objectName() + u"/Splitter%1"_s.arg(i);
        if (const QString place = ReadPlace(name); !place.isEmpty())
            splitters[i]->restoreState(FromText(place));
        connect(splitters[i], &QSplitter::splitterMoved, this,
                [this, name, splitter = splitters[i]] { m_movedSplitters[name] = splitter; });
    }
}

void WindowPlace::Store()
{
    if (m_extent == WithPosition)
        KeepPlace(m_window.objectName(), ToText(m_window.saveGeometry()));
    else if (std::exchange(m_isResized, false) && !m_window.isMaximized())
        KeepPlace(m_window.objectName(), u"%1 %2"_s.arg(m_window.width()).arg(m_window.height()));
    for (const auto &[name, splitter] : std::exchange(m_movedSplitters, {}).asKeyValueRange()) {
        // The splitter may have been deleted since it was moved; the pointer is then null.
        if (splitter && !IsPartShut(*splitter))
            KeepPlace(name, ToText(splitter->saveState()));
    }
}

ColumnWidths::ColumnWidths(QHeaderView &header) : QObject(&header), m_header(header)
{
    header.viewport()->installEventFilter(this);
    connect(&header, &QHeaderView::sectionResized, this, [this](int column, int, int width) {
        // The signal also comes when the program sets widths, hence the test for a pressed button.
        // A stretched last column changes with its neighbours and not by the user's choice.
        const bool isStretched = m_header.stretchLastSection() && m_header.visualIndex(column) == m_header.count() - 1;
        if (m_isPressed && !isStretched)
            m_dragged[column] = width;
    });
}

void ColumnWidths::SetNames(const QString &list, const QStringList &columns)
{
    m_list = list;
    m_columns = columns;
    Restore();
}

void ColumnWidths::Restore()
{
    for (int column = 0; column < m_columns.size() && !m_list.isEmpty(); ++column) {
        // Columns without a name or a stored width give 0 here and stay as they are.
        const int width = m_columns[column].isEmpty() ? 0 : ReadPlace(m_list + u'/' + m_columns[column]).toInt();
        if (width > 0)
            m_header.resizeSection(column, width);
    }
}

void ColumnWidths::ShowHint(const QHelpEvent &event) const
{
    // Right of the last column the index is -1. An empty text makes QToolTip hide a hint that
    // still shows, and the conversion keeps characters such as < in a heading from being read as
    // markup.
    const int column = m_header.logicalIndexAt(event.pos());
    const bool isCut = column >= 0 && m_header.sectionSizeHint(column) > m_header.sectionSize(column);
    const QString text = isCut ? m_header.model()->headerData(column, Qt::Horizontal).toString() : QString();
    QToolTip::showText(event.globalPos(), text.isEmpty() ? text : Qt::convertFromPlainText(text), m_header.viewport());
}

bool ColumnWidths::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::ToolTip) {
        ShowHint(static_cast<const QHelpEvent &>(*event));
        // Ends the event here, otherwise the header would go on to show a hint of its own.
        return true;
    }
    // Qt sends the second press of a double click as MouseButtonDblClick, and a double click can
    // resize a column too.
    if (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick)
        m_isPressed = true;
    if (event->type() != QEvent::MouseButtonRelease)
        return false;
    m_isPressed = false;
    // Dragging from 80 to 120 sends many sizes, of which the last has replaced the others, so one
    // write per column is enough. Columns beyond the list of names have an empty name and are
    // skipped.
    for (const auto &[column, width] : std::exchange(m_dragged, {}).asKeyValueRange()) {
        if (const QString name = m_columns.value(column); !name.isEmpty() && !m_list.isEmpty())
            KeepPlace(m_list + u'/' + name, QString::number(width));
    }
    return false;
}
