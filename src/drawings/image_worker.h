#pragma once

#include "drawings/worker_request.h"

class QLocalServer;
class QLocalSocket;
class QProcess;

enum WorkerResult {
    wrUnusable = 0, // there is no worker program, or it did not start, or the drawing is missing
    wrFailed = 1,
    wrDone = 2,
};

// A program of its own that reads and draws drawings for this one, with all the memory that a large one needs; what
// goes wrong there ends only the worker. It is started with the first job, serves twenty, and ends when it has been
// idle for a minute, or with this program. Windows stay alive meanwhile; for input they wait.
class ImageWorker : public QObject
{
public:
    // Of this program.
    static ImageWorker &Instance();

    explicit ImageWorker(QObject *parent = nullptr);
    ~ImageWorker() override;

    QString Program;       // in the program's folder
    int MinuteMs = 60'000; // the unit of the time that an answer may take; tests shorten it

    // Replaces the table. A failure is tried again with a fresh worker.
    WorkerResult CreateAndReadHotspotFile(const QString &fileName, THotSpotLinksArray &links,
                                          const TLinkSource &linkSource, const TMapStrToStr &params);
    // The size becomes that of the picture.
    WorkerResult RenderWithWorker(const QString &fileName, const QString &outFile, QSize &size);

    void CloseWorker();

    static int TimeoutMinutes(qint64 fileSize);

private:
    WorkerResult RunWithRetry(const WorkerRequest &request, WorkerAnswer &answer);
    WorkerResult Run(const QByteArray &block, qint64 fileSize, WorkerAnswer &answer);
    bool StartWorker();

    std::unique_ptr<QProcess> m_process;
    QLocalSocket *m_connection = nullptr; // null without a worker
    std::unique_ptr<QLocalServer> m_server;
    QTimer *const m_idleTimer;
    int m_jobCount = 0;
    bool m_busy = false;
};
