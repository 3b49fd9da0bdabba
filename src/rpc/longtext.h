// What waits for a client that may be slow to take it, however long: the text of an answer, or a
// block for subscribers.
#pragma once

#include <cstddef>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

// Consists of pieces that stay where they are, so growing, joining and sending copy nothing. All
// texts of the program share a limited amount of memory. What comes on top is kept on the disk, in
// files of the data directory that have no name and end with their piece.
class LongText
{
public:
    struct Piece {
        std::shared_ptr<const char> bytes;
        std::size_t size;
    };

    LongText() = default;
    LongText(std::string text);
    LongText(const char* text) : LongText(std::string(text)) {}

    void Append(std::string_view more);
    void Join(const LongText& more);
    // Called before secrets come in: from now on all of it stays in memory, and so does every text
    // that it is joined to.
    void KeepSecret() { secret = true; }

    std::size_t size() const;
    std::string ToString() const;
    // The whole text; it is empty then.
    std::vector<Piece> TakePieces();

    // Whether the disk has no room for this text, and the memory should not take any more. It does
    // so all the same, but who can refuse to go on should do that.
    bool IsTooMuch() const { return tooMuch; }

private:
    void EndPiece();

    std::vector<Piece> pieces;
    std::string last;  // grows
    bool tooMuch = false;
    bool secret = false;
};
