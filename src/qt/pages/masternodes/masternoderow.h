// The texts in the tables of masternodes. No widgets; any thread. They take the lock of the list
// only.
#pragma once

#include "masternode/config.h"

#include <QString>

#include <cstdint>
#include <vector>

struct MasternodeCell {
    QString text;
    int64_t number = 0;   // a column is sorted by this first, so that 9 days come before 10
    QByteArray key = {};  // the exact alias, which the text may not be
};

using MasternodeRow = std::vector<MasternodeCell>;

// Address, protocol, status, time active, last seen and payee of each listed masternode whose
// texts, joined by spaces, contain the filter.
std::vector<MasternodeRow> ListedMasternodeRows(const QString& filter);

// The entries of masternode.conf whose output index is a number.
std::vector<CMasternodeConfig::CMasternodeEntry> UsableMasternodeEntries();
// The alias, and then the same six.
MasternodeRow OwnMasternodeRow(const CMasternodeConfig::CMasternodeEntry& entry);
