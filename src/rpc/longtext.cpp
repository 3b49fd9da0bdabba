/*
 * Keeps a long text as a row of finished pieces and an open end. Append fills the end and EndPiece
 * closes it, into memory or, once all texts together hold much there, into a mapped file. Finished
 * pieces are shared and not changed, so Join takes them over without copying their bytes.
 */
#include "rpc/longtext.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <filesystem>
#include <system_error>
#include <utility>

#include "util/paths.h"

namespace
{
// As large as what the heap gives back to the system at once.
constexpr std::size_t PIECE = 1 << 20;
// Not worth a file.
constexpr std::size_t SMALL_PIECE = PIECE / 16;
constexpr std::size_t MAX_IN_MEMORY = 64 * PIECE;
// While the disk takes nothing.
constexpr std::size_t MAX_WITHOUT_DISK = 4 * MAX_IN_MEMORY;
// Left for the chain and the wallet.
constexpr std::uintmax_t MIN_FREE_DISK_BYTES = 1 << 29;

// Counts the pieces of all texts in the process, but not their open ends.
std::atomic<std::size_t> inMemory = 0;

LongText::Piece KeepInMemory(std::string text)
{
    text.shrink_to_fit();  // the short end of a long text has the room of a whole piece
    inMemory += text.size();
    const auto* const kept = new std::string(std::move(text));
    // Runs when the last holder lets go, so a piece shared by several texts counts once until
    // then.
    const auto release = [kept](const char*) {
        inMemory -= kept->size();
        delete kept;
    };
    return {{kept->data(), release}, kept->size()};
}

bool WriteAll(int file, std::string_view text)
{
    while (!text.empty()) {
        // A write may take less than it was given; the loop goes on with the rest.
        const ssize_t written = write(file, text.data(), text.size());
        if (written <= 0) return false;
        text.remove_prefix(written);
    }
    return true;
}

// Null when the disk cannot take it.
std::shared_ptr<const char> KeepOnDisk(std::string_view text)
{
    std::error_code error;
    const std::filesystem::path folder = GetDataDir();
    const auto space = std::filesystem::space(folder, error);
    if (error || space.available < MIN_FREE_DISK_BYTES) return nullptr;
    std::string name = folder / "answer-XXXXXX";
    const int file = mkostemp(name.data(), O_CLOEXEC);
    if (file < 0) return nullptr;
    // The file loses its name at once, so nothing is left in the folder when the mapping ends,
    // even if the program dies.
    unlink(name.c_str());
    const std::size_t size = text.size();
    void* const bytes =
        WriteAll(file, text) ? mmap(nullptr, size, PROT_READ, MAP_SHARED, file, 0) : MAP_FAILED;
    // The mapping outlives the descriptor.
    close(file);
    if (bytes == MAP_FAILED) return nullptr;
    return {static_cast<const char*>(bytes),
            [size](const char* at) { munmap(const_cast<char*>(at), size); }};
}
}  // namespace

LongText::LongText(std::string text) : last(std::move(text))
{
    // A long first text becomes one piece whole, even above PIECE. This also keeps the end short
    // enough for the subtraction in Append.
    if (last.size() >= PIECE) EndPiece();
}

void LongText::Append(std::string_view more)
{
    while (last.size() + more.size() > PIECE) {
        // With 1,000,000 bytes in the end and 100,000 more, 48,576 fill the piece and 51,424 begin
        // the next.
        const std::size_t room = PIECE - last.size();
        last += more.substr(0, room);
        more.remove_prefix(room);
        EndPiece();
        last.reserve(PIECE);
    }
    last += more;
}

void LongText::Join(const LongText& more)
{
    // Must come before EndPiece, so that this text's own end stays off the disk too.
    secret |= more.secret;
    if (!more.pieces.empty()) {
        // The open end stands before the other's pieces, so it has to be closed first to keep the
        // order.
        EndPiece();
        pieces.insert(pieces.end(), more.pieces.begin(), more.pieces.end());
        tooMuch |= more.tooMuch;
    }
    Append(more.last);
}

std::size_t LongText::size() const
{
    std::size_t bytes = last.size();
    for (const Piece& piece : pieces) bytes += piece.size;
    return bytes;
}

std::string LongText::ToString() const
{
    std::string text;
    text.reserve(size());
    for (const Piece& piece : pieces) text.append(piece.bytes.get(), piece.size);
    text += last;
    return text;
}

std::vector<LongText::Piece> LongText::TakePieces()
{
    EndPiece();
    return std::exchange(pieces, {});
}

void LongText::EndPiece()
{
    if (last.empty()) return;
    if (last.size() > SMALL_PIECE && inMemory + last.size() > MAX_IN_MEMORY) {
        if (auto bytes = secret ? nullptr : KeepOnDisk(last)) {
            pieces.push_back({std::move(bytes), last.size()});
            last.clear();
            return;
        }
        // Reached when the text is secret or the disk refused. The piece is kept in memory even
        // so.
        tooMuch = inMemory > MAX_WITHOUT_DISK;
    }
    pieces.push_back(KeepInMemory(std::exchange(last, {})));
}
