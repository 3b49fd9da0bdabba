// A new database file that takes the place of an old one in one step, so that at every moment one
// of the two is there and whole. Links to the old one lead to the new one then.
#pragma once

#include <filesystem>
#include <memory>
#include <span>
#include <string>

class Db;

// Belongs to no environment: no log repeats what it holds. The caller makes sure that no thread
// uses the old file.
class CDBReplacement
{
public:
    // The records of a file are in the database of this name.
    static constexpr char DATABASE[] = "main";

    // Starts an empty file beside the old one, in the place of one that was left unfinished.
    explicit CDBReplacement(const std::filesystem::path& file);
    // Without Install the new file disappears.
    ~CDBReplacement();
    CDBReplacement(const CDBReplacement&) = delete;
    CDBReplacement& operator=(const CDBReplacement&) = delete;

    bool IsOpen() const { return db != nullptr; }
    static std::string NameFor(const std::string& file) { return file + ".rewrite"; }

    // A key that is there already keeps its value. False when the record cannot be stored.
    bool Add(std::span<const char> key, std::span<const char> value);
    // Stores the new file under the old one's name. The old one stays when that fails.
    bool Install();

private:
    const std::filesystem::path file;
    const std::filesystem::path copy;
    std::unique_ptr<Db> db;
};
