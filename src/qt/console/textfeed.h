#pragma once

#include "rpc/longtext.h"

#include <QString>
#include <QTextCodec>

#include <deque>
#include <memory>

// Decodes a long text little by little, and lets go of what was taken.
class TextFeed
{
public:
    explicit TextFeed(LongText text);

    // What comes next: at least so many characters, or all that are left.
    QStringRef ahead(int characters);
    void skip(int characters);
    bool atEnd();

private:
    std::deque<LongText::Piece> encoded;
    // A character may begin in one piece and end in the next.
    std::unique_ptr<QTextDecoder> decoder;
    QString decoded;
    int taken = 0;
};
