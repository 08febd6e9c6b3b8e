#pragma once

#include "media/updates/update_list.h"

class TVakDbs;
class TVakDataBaseTable;

// What a catalogue has of the published updates, and what follows from that. Everything else asks here.
//
// A medium tells of when each kind of its content is; older updates of that kind are in it and never come. What is
// installed later ends up as if it had come in the order of the list: behind one that comes late, the newer ones that
// bring the same come once more.
struct UpdateState {
    QString identifier;                  // its updates carry it; empty: those of all catalogues are taken
    QString part;                        // of the catalogue: data of others would spoil it
    QHash<QString, QString> contentTime; // by type of update, see ContentTime
    QStringList installed;               // the numbers of those that were installed

    bool Accepts(const TVakUpdateItem &update) const;
    bool Has(const TVakUpdateItem &update) const; // came with the medium, or was installed
};
// Whether the data lie in the folder of the catalogue. Media for an intranet show those of the authors, which lie
// elsewhere.
bool HasOwnData(TVakConfig &config);
// Of a medium. Authors' own data, in which updates would put back old ones, have all of them, also on media that only
// show them; so have the settings of authors.
UpdateState ReadUpdateState(TVakConfig &config);

// Whether both write the same, so that the newer one must come last.
bool BringTheSame(const TVakUpdateItem &a, const TVakUpdateItem &b);
// The index of the wanted update that is to be installed next; -1 when the catalogue has them all.
int FindNextUpdate(const TVakUpdates &updates, const UpdateState &state, const QStringList &wanted);
// The installed ones that have to come once more after this one.
QStringList FindReplacedUpdates(const TVakUpdates &updates, const UpdateState &state, const TVakUpdateItem &update);
// The published ones that the catalogue lacks, of those that bring the same as this one, which may be without prices.
QStringList FindMissingUpdates(const TVakUpdates &updates, const UpdateState &state, const TVakUpdateItem &update,
                               bool withPrices = true);

// Whether updates of data hold the rows of a table.
bool IsInUpdates(const TVakDataBaseTable &table, TVakConfig &config);
// Whether authors have written into their catalogue since they published the last update of data that the medium would
// take, if there is one. Rows that are only deleted leave no trace.
bool HasUnsentChanges(TVakDbs &source, TVakConfig &medium);
