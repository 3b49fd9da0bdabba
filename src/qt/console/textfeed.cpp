#include "qt/console/textfeed.h"

#include <iterator>

TextFeed::TextFeed(LongText text) : decoder(QTextCodec::codecForName("UTF-8")->makeDecoder())
{
    std::ranges::move(text.TakePieces(), std::back_inserter(encoded));
}

QStringRef TextFeed::ahead(int characters)
{
    while (decoded.size() - taken < characters && !encoded.empty()) {
        const LongText::Piece& next = encoded.front();
        decoded =
            decoded.mid(taken) + decoder->toUnicode(next.bytes.get(), static_cast<int>(next.size));
        taken = 0;
        encoded.pop_front();
    }
    return decoded.midRef(taken);
}

void TextFeed::skip(int characters)
{
    taken += characters;
}

bool TextFeed::atEnd()
{
    return ahead(1).isEmpty();
}
