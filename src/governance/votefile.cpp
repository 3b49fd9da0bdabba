#include "governance/votefile.h"

#include <algorithm>

CGovernanceObjectVoteFile::CGovernanceObjectVoteFile(const CGovernanceObjectVoteFile& other)
    : listVotes(other.listVotes)
{
    RebuildIndex();
}

std::vector<uint256> CGovernanceObjectVoteFile::AddVote(const CGovernanceVote& vote)
{
    const auto [entry, fNew] = mapVoteIndex.try_emplace(vote.GetHash());
    if (!fNew) {
        *entry->second = vote;
        return {};
    }
    entry->second = listVotes.insert(listVotes.begin(), vote);
    std::vector<Position>& own = mapVotesByMasternode[vote.GetMasternodeOutpoint()];
    own.insert(own.begin(), entry->second);

    std::vector<std::vector<Position>::iterator> onSignal;
    for (auto position = own.begin(); position != own.end(); ++position) {
        if ((*position)->GetSignal() == vote.GetSignal()) onSignal.push_back(position);
    }
    if (onSignal.size() <= MAX_VOTES_PER_SIGNAL) return {};
    // What this one replaces goes first: the last vote of an earlier key may count again.
    const auto oldest = std::find_if(onSignal.rbegin(), onSignal.rend() - 1, [](auto position) {
        return (*position)->IsSignedByListedKey();
    });
    const auto dropped = oldest == onSignal.rend() - 1 ? onSignal.back() : *oldest;
    const uint256 hash = Remove(*dropped);
    own.erase(dropped);
    return {hash};
}

std::vector<uint256> CGovernanceObjectVoteFile::RemoveVotesFromMasternode(
    const COutPoint& masternode)
{
    std::vector<uint256> dropped;
    if (const auto own = mapVotesByMasternode.extract(masternode)) {
        for (const Position vote : own.mapped()) dropped.push_back(Remove(vote));
    }
    return dropped;
}

uint256 CGovernanceObjectVoteFile::Remove(Position vote)
{
    const uint256 hash = vote->GetHash();
    mapVoteIndex.erase(hash);
    listVotes.erase(vote);
    return hash;
}

const CGovernanceVote* CGovernanceObjectVoteFile::GetVote(const uint256& hash) const
{
    const auto entry = mapVoteIndex.find(hash);
    return entry == mapVoteIndex.end() ? nullptr : &*entry->second;
}

std::vector<const CGovernanceVote*> CGovernanceObjectVoteFile::GetVotes(
    const COutPoint& masternode) const
{
    std::vector<const CGovernanceVote*> votes;
    const auto own = mapVotesByMasternode.find(masternode);
    if (own != mapVotesByMasternode.end()) {
        for (const Position vote : own->second) votes.push_back(&*vote);
    }
    return votes;
}

void CGovernanceObjectVoteFile::RebuildIndex()
{
    mapVoteIndex.clear();
    mapVotesByMasternode.clear();
    for (Position vote = listVotes.begin(); vote != listVotes.end();) {
        if (mapVoteIndex.try_emplace(vote->GetHash(), vote).second) {
            mapVotesByMasternode[vote->GetMasternodeOutpoint()].push_back(vote);
            ++vote;
        } else {
            vote = listVotes.erase(vote);
        }
    }
}
