#pragma once

#include "governance/vote.h"

#include <cstddef>
#include <list>
#include <map>
#include <vector>

// The votes that one object has accepted, in memory; those that were changed later too. Guarded
// like its object.
class CGovernanceObjectVoteFile
{
public:
    // Of one masternode on one signal.
    static constexpr size_t MAX_VOTES_PER_SIGNAL = 10;

    CGovernanceObjectVoteFile() = default;
    CGovernanceObjectVoteFile(const CGovernanceObjectVoteFile& other);
    CGovernanceObjectVoteFile(CGovernanceObjectVoteFile&&) = default;
    CGovernanceObjectVoteFile& operator=(CGovernanceObjectVoteFile&&) = default;

    // Both give the hashes of the votes that left. A vote that is there gets the new signature.
    std::vector<uint256> AddVote(const CGovernanceVote& vote);
    std::vector<uint256> RemoveVotesFromMasternode(const COutPoint& masternode);

    // Null when it is not there.
    const CGovernanceVote* GetVote(const uint256& hash) const;
    // Of one masternode, newest first.
    std::vector<const CGovernanceVote*> GetVotes(const COutPoint& masternode) const;
    // Newest first.
    const std::list<CGovernanceVote>& GetVotes() const { return listVotes; }
    int32_t GetVoteCount() const { return static_cast<int32_t>(listVotes.size()); }

    SERIALIZATION_OP
    {
        int32_t nMemoryVotes = self.GetVoteCount();
        READ_WRITE(nMemoryVotes, self.listVotes);
        if constexpr (action.ForRead()) self.RebuildIndex();
    }

private:
    using Position = std::list<CGovernanceVote>::iterator;

    // Of the copies of a vote the newest stays.
    void RebuildIndex();
    uint256 Remove(Position vote);

    std::list<CGovernanceVote> listVotes;
    std::map<uint256, Position> mapVoteIndex;
    std::map<COutPoint, std::vector<Position>> mapVotesByMasternode;  // newest first
};
