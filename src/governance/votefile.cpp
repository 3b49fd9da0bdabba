#include "governance/votefile.h"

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

    std::vector<uint256> dropped;
    size_t nOnSignal = 0;
    for (auto position = own.begin(); position != own.end();) {
        if ((*position)->GetSignal() == vote.GetSignal() && ++nOnSignal > MAX_VOTES_PER_SIGNAL) {
            dropped.push_back(Remove(*position));
            position = own.erase(position);
        } else {
            ++position;
        }
    }
    return dropped;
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
