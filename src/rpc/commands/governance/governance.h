// The subcommands of "gobject" that have files of their own. The first parameter is their word.
#pragma once

#include <univalue.h>

// governance_votes.cpp
UniValue GobjectVoteConf(const UniValue& params);
UniValue GobjectVoteMany(const UniValue& params);
UniValue GobjectVoteAlias(const UniValue& params);

// governance_info.cpp
UniValue GobjectList(const UniValue& params);  // and "diff"
UniValue GobjectGet(const UniValue& params);
UniValue GobjectGetVotes(const UniValue& params);
UniValue GobjectGetCurrentVotes(const UniValue& params);

// governance_objects.cpp

// Fails the command with "Correct usage is 'gobject <usage>'" unless the condition holds.
void RequireGobjectUsage(bool fCorrect, const char* usage);
