#include "media/updates/forms/update_status.h"

#include "base/number_date_text.h"
#include "media/updates/forms/update_log.h"

namespace
{
UpdateLogImage ImageOf(TMessageLogType type)
{
    return type == mlError ? uiError : type == mlWarning ? uiWarning : uiInformation;
}

bool IsDivider(const QString &text)
{
    return text.trimmed().isEmpty() || text.count(u'*') == text.size();
}
} // namespace

UpdateStatusTree::UpdateStatusTree(QWidget *parent) : DataTree(parent)
{
    SetColumns({{.caption = u"!!Update"_s, .width = 70},
                {.caption = u"!!Fehler"_s, .width = 10, .alignment = Qt::AlignHCenter},
                {.caption = u"!!Warnungen"_s, .width = 12, .alignment = Qt::AlignHCenter}});
}

void UpdateStatusTree::BeginUpdate(const QString &caption)
{
    m_current = Add(nullptr, caption);
    m_errors = m_warnings = 0;
    SetUpdateLogImage(*m_current, uiInformation);
    scrollToItem(m_current);
}

void UpdateStatusTree::AddMessage(const QString &text, TMessageLogType type, bool withTime)
{
    if (IsDivider(text))
        return;
    m_errors += type == mlError;
    m_warnings += type == mlWarning;
    DataTreeItem *item = Add(m_current, withTime ? AppendTimeStamp(text) : text);
    SetUpdateLogImage(*item, ImageOf(type));
    if (m_current && m_current->childCount() == 1)
        m_current->setExpanded(true);
    scrollToItem(item);
}

void UpdateStatusTree::EndUpdate()
{
    if (!m_current)
        return;
    m_current->setText(1, QString::number(m_errors));
    m_current->setText(2, QString::number(m_warnings));
    SetUpdateLogImage(*m_current, m_errors ? uiError : m_warnings ? uiWarning : uiDone);
    m_current = nullptr;
    m_errors = m_warnings = 0;
}

#include "moc_update_status.cpp"
