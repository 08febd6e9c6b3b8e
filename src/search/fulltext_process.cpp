/*
 * Writes a full-text index through a Java process that is fed over its standard input, or hands
 * out a writer that works inside this program. OpenWriter starts the process and sends the first
 * command; AddText and CloseWriter follow, and all three go through Send. No answer is read:
 * success shows in the lock file and in the process still running, and at the end EndProcess turns
 * exit code and error output into a result and m_error.
 */
#include "search/fulltext_process.h"

#include "base/app_loop.h"
#include "base/file_system.h"
#include "base/java_vm.h"
#include "base/number_date_text.h"
#include "base/path_map.h"
#include "base/program_launcher.h"
#include "base/translation.h"

#include <QProcess>

namespace
{
constexpr int openLimitMs = 60'000;
constexpr int workLimitMs = 600'000; // large indexes are merged now and then
constexpr qint64 maxWaitingBytes = 1 << 20;
} // namespace

TCVLuceneExtWorker::TCVLuceneExtWorker(const QString &folder, const QString &password)
    : TCVLuceneBase(folder, password), m_process(new QProcess)
{
    // Else Java could not find files by all names.
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(u"LC_ALL"_s, u"C.UTF-8"_s);
    m_process->setProcessEnvironment(environment);
    // Nobody reads standard output, so it would pile up in QProcess; errors stay readable for
    // EndProcess.
    m_process->setStandardOutputFile(QProcess::nullDevice());
}

TCVLuceneExtWorker::~TCVLuceneExtWorker()
{
    // Must be here: once the destructor of the base runs, m_process and the overrides of this
    // class are gone.
    WriteCancel();
}

bool TCVLuceneExtWorker::IsRunning() const
{
    return m_process->state() == QProcess::Running;
}

bool TCVLuceneExtWorker::IsWriting() const
{
    return TCVLuceneBase::IsWriting() && IsRunning();
}

int TCVLuceneExtWorker::OpenWriter(bool create)
{
    // A lock that was left over would look as if the process had opened the index.
    if (IsLocked())
        return 1;
    try {
        ProgramLauncher::Start(*m_process, GetJavaExePath(),
                               {u"-Xms%1m"_s.arg(GetJavaInitialHeapMB()), u"-Xmx%1m"_s.arg(GetJavaMaxHeapMB()),
                                u"-cp"_s, JavaVm::AllJars().join(u':'),
                                u"de.corvane.util.lucene.LuceneStreamCommands"_s},
                               {}, {.hasInput = true, .endsWithThisProgram = true});
    } catch (const EProgramStartError &e) {
        m_error = GetExceptionTextW(e);
        return e.ErrorCode();
    }
    // Lucene creates this file when a writer opens the index, so it stands for the answer to
    // writeIndexInit. The check of IsLocked above ensures that it is new.
    const QString lock = IndexPath + u"\\write.lock"_s;
    const bool isAnswered =
        Send({u"writeIndexInit"_s, QString::number(CipherMode()), m_id, PathMap::ToNative(IndexPath), CipherName(),
              Password, create ? u"true"_s : u"false"_s}) &&
        AppLoop::WaitUntil([&] { return IsExistingFile(lock) || !IsRunning(); }, openLimitMs);
    return isAnswered && IsRunning() ? 0 : EndProcess();
}

// It has ended by itself, or too much time has passed. Returns its exit code.
int TCVLuceneExtWorker::EndProcess()
{
    ProgramLauncher::Close(*m_process, 0);
    // If signal 9 ended the process, this gives 128 + 9 = 137.
    const int code = m_process->exitCode() + (m_process->exitStatus() == QProcess::CrashExit ? 128 : 0);
    m_error = QString::fromUtf8(m_process->readAllStandardError()).trimmed();
    if (m_error.isEmpty())
        m_error = TranslateText(u"!!Fehlercode:"_s) + u" 0x"_s + IntToHexText(code, 8);
    return code;
}

bool TCVLuceneExtWorker::Send(const QStringList &fields)
{
    if (!IsRunning())
        return false;
    m_process->write(fields.join(u'\n').toUtf8() + "\r\n");
    const auto isTaken = [&] {
        // Writes what the pipe takes just now, without blocking; WaitUntil asks again until at
        // most maxWaitingBytes are left.
        m_process->waitForBytesWritten(0);
        return m_process->bytesToWrite() <= maxWaitingBytes || !IsRunning();
    };
    return AppLoop::WaitUntil(isTaken, workLimitMs) && IsRunning();
}

int TCVLuceneExtWorker::CloseWriter()
{
    if (Send({u"writeIndexClose"_s, m_id})) {
        m_process->closeWriteChannel();
        AppLoop::WaitUntil([&] { return !IsRunning(); }, workLimitMs);
    }
    return EndProcess();
}

void TCVLuceneExtWorker::CancelWriter()
{
    ProgramLauncher::Close(*m_process, 0);
}

bool TCVLuceneExtWorker::AddText(const QString &key, const QString &content, qint64 modified, const QString &source)
{
    // A line feed separates the fields, so one in the key would shift all that follow. The content
    // may have some, as its length goes ahead, counted in UTF-16 units like in Java: "€" is 1,
    // though it takes 3 bytes in UTF-8.
    return !key.contains(u'\n') && Send({u"writeIndexAddTextFile"_s,
                                         m_id,
                                         key,
                                         QString::number(content.size()),
                                         content,
                                         QString::number(modified),
                                         source,
                                         {}});
}

std::unique_ptr<TCVLuceneBase> NewFulltextWriter(bool ownProcess, const QString &folder, const QString &password)
{
    if (ownProcess)
        return std::make_unique<TCVLuceneExtWorker>(folder, password);
    return std::make_unique<TCVLucene>(folder, password);
}
