// Under which rules the stored blocks were connected.
//
// A chain that is older than some of its rules has heights at which they begin (deployment.h). A
// program that does not know them goes past these heights as if nothing had changed. A node that is
// updated afterwards has blocks that break the new rules, and records that were counted by the old
// ones. So the records of each block say which heights its program knew.
#pragma once

#include <optional>
#include <string>

class CBlockIndexBatch;
class uint256;

// Among the records of each block that is connected.
void NoteRules(CBlockIndexBatch& batch, const uint256& hashBlock);

// The rest is for the start.

// Whether the last stored block was connected under the rules of this program. If not, another one
// may have marked blocks as invalid that are sound. Needs no chain in memory.
bool IsStateOfThisProgram();

// The height in deployment.h that says that a rule is as old as this chain, although the chain
// began without: then the height is wrong, not the chain. Empty if there is none. Takes cs_main.
std::string FindWrongHeight();

// Takes back the blocks that this program would have connected in another way, so that the next
// activation connects them anew, as far as they are valid. Where that is not possible, or would
// take as long as a rebuild, it gives the height of the first one and changes nothing. Takes
// cs_main.
std::optional<int> AdoptChain();
