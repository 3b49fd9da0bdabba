// The pages of a wallet file, looked at before the database reads them: on those of some kinds that
// only a damaged file has, it crashes or never ends.
#pragma once

#include <cstddef>
#include <filesystem>
#include <string>

// What one look at all pages of a file shows. The defaults stand for one that cannot be opened.
struct PageSurvey {
    // False when there are such pages, or when the first one is lost.
    bool fKnown = true;
    // Whether changes to the file may be in the database's logs. After an orderly end none are.
    bool fLogged = true;
    // The disk has given every byte.
    bool fReadable = false;
};
PageSurvey SurveyPages(const std::filesystem::path& file);

// Whether a regular file begins like one of the wallet's, or cannot be opened: it may be that of
// another user. An archive that holds some does not.
bool BeginsLikeWallet(const std::filesystem::path& file);

// Makes a file independent of the logs. No process may have it open, and it must hold all their
// changes already. Writes only to the pages that changed since the last time. False when the disk
// fails.
bool ForgetLogs(const std::filesystem::path& file);

// A copy of a damaged file with such pages emptied. It is in memory only, since it holds keys.
class CSalvageCopy
{
public:
    explicit CSalvageCopy(const std::filesystem::path& file);
    ~CSalvageCopy();
    CSalvageCopy(const CSalvageCopy&) = delete;
    CSalvageCopy& operator=(const CSalvageCopy&) = delete;

    // For when nothing is found: puts the first page of an empty file in place of the first one,
    // which says how the others are to be read. For when the database breaks off, it also empties
    // all but the leaves, so that no page leads to another. Long records are lost then.
    void ReplaceStart(bool fLeavesOnly);

    // False when there was no memory for all of it.
    bool IsComplete() const { return fComplete; }
    // What the database can open, as long as the copy lives.
    std::string Path() const { return "/proc/self/fd/" + std::to_string(descriptor); }

private:
    // The start, when given, goes over that of the file.
    void CopyPages(const std::string& start, bool fLeavesOnly);

    const std::filesystem::path file;
    const int descriptor;
    bool fComplete = false;
};
