#include "keys/networktexts.h"

#include <algorithm>
#include <regex>

namespace
{
// How the records of each kind begin, with a "#" for a hash and a "@" for a network address. Where
// an ordinary text may begin like that, the form goes to the end.
constexpr const char* FORMS[] = {
    "@[0-9]+(?:-[0-9]+)?#",                      // announcements and verifications of masternodes
    "CTxIn\\(COutPoint\\(#, ",                   // their pings, and mixing queues
    "#-[0-9]+-?[0-9]*OP_DUP ",                   // votes for a payee
    "#-[0-9]+\\|#\\|",                           // votes on governance objects
    "#\\|-?[0-9]+\\|-?[0-9]+\\|",                // governance objects
    "##-[0-9]",                                  // votes for transaction locks
    "#[0-9]{10,20}$",                            // mixing transactions
    "jpos block #$",                             // blocks
    "[\\s\\S]{4}jpos[\\s\\S]{22}$",              // the producers' records in their blocks
    "10[01][0-9]{2}-?[0-9]{1,19}[12][0-9]{9}$",  // sporks
};

// More than any form needs. It bounds the work, and the depth of the search.
constexpr size_t LONGEST_BEGINNING = 400;

std::regex AllForms()
{
    std::string all;
    for (const char* form : FORMS) {
        if (!all.empty()) all += '|';
        for (const char* c = form; *c; ++c) {
            if (*c == '#') {
                all += "[0-9a-f]{64}";
            } else if (*c == '@') {
                all += "(?:[0-9.]{7,15}|\\[[0-9a-f:]+\\]|[a-z2-7]{16}\\.onion):";
            } else {
                all += *c;
            }
        }
    }
    return std::regex(all);
}
}  // namespace

bool IsNetworkText(const std::string& text)
{
    static const std::regex forms = AllForms();
    const auto end = text.begin() + std::min(text.size(), LONGEST_BEGINNING);
    return std::regex_search(text.begin(), end, forms, std::regex_constants::match_continuous);
}
