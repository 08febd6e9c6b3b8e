#pragma once

#include "drawings/drawing_view.h"

// What the program and its worker for drawings send each other. Numbers are little endian, texts UTF-16 with a zero
// behind them, each in a field of its own.
struct WorkerRequest {
    enum Command : qint32 { Hotspots = 0, Picture = 1 };

    Command command = Hotspots;
    QString viewerVersions; // see BuildViewerVersionsText
    QString fileName;
    // For hotspots
    TLinkSource linkSource;
    TMapStrToStr params; // of the viewer
    QString resultFile;  // for WriteXmlHotspots
    // For pictures
    QString outFile;
    QSize size;

    static constexpr qsizetype BlockSize = 32034;
    // Empty when a text is longer than its field.
    QByteArray ToBlock() const;
    static WorkerRequest FromBlock(const QByteArray &block);
};

struct WorkerAnswer {
    qint32 done = 0; // 1 for a success
    qint32 width = 0;
    qint32 height = 0;
};
