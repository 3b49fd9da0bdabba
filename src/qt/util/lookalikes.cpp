#include "qt/util/lookalikes.h"

#include <algorithm>

namespace
{
struct Lookalikes {
    char32_t letter;
    std::u32string_view others;
};

// Capitals and small letters together. For most letters, and of the characters up to U+9FFF.
constexpr Lookalikes LOOKALIKES[] = {
    {U'a',
     U"ªÀÁÂÃÄÅàáâãäåĀāĂăĄąǍǎǞǟǠǡǺǻȀȁȂȃȦȧȺɅɑʌΆΑΛάαλАаӐӑӒӓᎪᗅᴀᴬᵃḀḁẠạẢảẤấẦầẨẩẪẫẬậẮắẰằẲẳẴẵ"
     U"ẶặἀἁἂἃἄἅἆἇἈἉἊἋἌἍἎἏὰάᾀᾁᾂᾃᾄᾅᾆᾇᾈᾉᾊᾋᾌᾍᾎᾏᾰᾱᾲᾳᾴᾶᾷᾸᾹᾺΆᾼÅⱥⲀⲁ"},
    {U'b', U"ƀƁƂƃƄɃɓʙΒВЬвьᏏᏴᗷᴮᵇḂḃḄḅḆḇℬⲂⲃ"},
    {U'c', U"ÇçĆćĈĉĊċČčƇƈȻȼϲϹСсᏟᑕᴄᶜḈḉℂℭⅭⅽⲤⲥ"},
    {U'd', U"ÐĎďĐđƉƊƋƌɖɗԀԁᎠᗞᴅᴰᵈḊḋḌḍḎḏḐḑḒḓⅅⅆⅮⅾ"},
    {U'e',
     U"ÈÉÊËèéêëĒēĔĕĖėĘęĚěƏȄȅȆȇȨȩɆɇəɛΈΕέεЀЁЄЕеэѐёєҽӖӗӭᎬᴇᴱᵉḔḕḖḗḘḙḚḛḜḝẸẹẺẻẼẽẾếỀềỂểỄễỆệἐἑ"
     U"ἒἓἔἕἘἙἚἛἜἝὲέῈΈ℮ℯℰⅇⲈⲉ"},
    {U'h', U"ĤĥĦħǶȞȟɦʜʰΉΗНнҺһհᎻᏂᴴḢḣḤḥḦḧḨḩḪḫẖἨἩἪἫἬἭἮἯᾘᾙᾚᾛᾜᾝᾞᾟῊΉῌℋℌℍℎⱧⱨ"},
    {U'i',
     U"ÌÍÎÏìíîïĨĩĪīĬĭĮįİıĹĺĻļĽľŁłƗƚǀǏǐȈȉȊȋȽɨɩɪʟˡΊΐΙΪίιϊІЇіїӀӏᎥᏞᴵᴸᵢḬḭḮḯḶḷḸḹḺḻḼḽỈỉỊịἰἱἲ"
     U"ἳἴἵἶἷἸἹἺἻἼἽἾἿὶίῐῑῒΐῖῗῘῙῚΊℐℑℒℓℹⅈⅠⅬⅰⅼ∣ⱠⱡⲒⲓ"},
    {U'j', U"ĴĵǰɈɉʝʲͿϳЈјᎫᴊᴶⅉⱼ"},
    {U'k', U"ĶķĸƘƙǨǩΚκЌКкќҚқᏦᴋᴷᵏḰḱḲḳḴḵKⱩⱪⲔⲕ"},
    {U'm', U"ΜМмᎷᗰᴍᴹᵐḾḿṀṁṂṃℳⅯⅿⱮⲘⲙ"},
    {U'n', U"ÑñŃńŅņŇňŋƝƞǸǹȠɲɴΝήηПпոռᴺṄṅṆṇṈṉṊṋἠἡἢἣἤἥἦἧὴήᾐᾑᾒᾓᾔᾕᾖᾗῂῃῄῆῇℕⲚⲛ"},
    {U'o',
     U"ºÒÓÔÕÖØòóôõöøŌōŎŏŐőƟƠơǑǒǪǫǬǭǾǿȌȍȎȏȪȫȬȭȮȯȰȱɵΌΘΟθοσόОоѲѳӦӧӨөӪӫՕօ०০੦૦௦౦೦൦๐໐ဝ၀ჿ០ᴏᴼ"
     U"ᵒṌṍṎṏṐṑṒṓỌọỎỏỐốỒồỔổỖỗỘộỚớỜờỞởỠỡỢợὀὁὂὃὄὅὈὉὊὋὌὍὸόῸΌℴ○〇Ⲟⲟⵔⵙ"},
    {U'p', U"ÞþƤƥΡρϱРрᏢᑭᴘᴾᵖᵽṔṕṖṗῤῥῬℙⱣⲢⲣ"},
    {U'q', U"Ԛԛգզℚ"},
    {U'r', U"ŔŕŖŗŘřƦȐȑȒȓɌɍɼʀʳгѓᎡᴦᴿᵣṘṙṚṛṜṝṞṟℛℜℝⱤ"},
    {U's', U"ŚśŜŝŞşŠšſȘșȿʂˢЅѕՏᏚṠṡṢṣṤṥṦṧṨṩẛ"},
    {U't', U"ŢţŤťŦŧƬƭƮȚțȾΤτТтᎢᴛᵀᵗṪṫṬṭṮṯṰṱẗⱦⲦⲧ"},
    {U'u',
     U"ÙÚÛÜùúûüŨũŪūŬŭŮůŰűŲųƯưƱƲǓǔǕǖǗǘǙǚǛǜȔȕȖȗɄʉʋΰμυϋύՍմսᑌᴜᵁᵘᵤṲṳṴṵṶṷṸṹṺṻỤụỦủỨứỪừỬửỮữỰự"
     U"ὐὑὒὓὔὕὖὗὺύῠῡῢΰῦῧ∪"},
    {U'v', U"νѴѵѶѷ٧۷ᏙᐯᴠᵛᵥṼṽṾṿⅤⅴ∨ⱱⱴⱽⴸ"},
    {U'w', U"ŴŵɯʷωώШшѠѡԜԝաᎳᴡᵂẀẁẂẃẄẅẆẇẈẉẘὠὡὢὣὤὥὦὧὼώᾠᾡᾢᾣᾤᾥᾦᾧῲῳῴῶῷⱲⱳ"},
    {U'x', U"×ˣΧχХхᕁẊẋẌẍⅩⅹⲬⲭ"},
    {U'y', U"ÝýÿŶŷŸƳƴȲȳɎɏʏʸΎΥΫγϓϔЎУуўҮүӮӯӰӱӲӳყᎩẎẏẙỲỳỴỵỶỷỸỹὙὛὝὟῨῩῪΎⲨⲩ"},
};

struct Range {
    char32_t first;
    char32_t last;
};

// Signs, accents, blanks and whatever is not seen.
constexpr Range LEFT_OUT[] = {
    {0x0000, 0x00BF}, {0x02B0, 0x036F}, {0x0483, 0x0489}, {0x0591, 0x05C7}, {0x0610, 0x061C},
    {0x064B, 0x065F}, {0x115F, 0x1160}, {0x1680, 0x1680}, {0x17B4, 0x17B5}, {0x180B, 0x180F},
    {0x1AB0, 0x1AFF}, {0x1DC0, 0x1DFF}, {0x2000, 0x2BFF}, {0x2CEF, 0x2CF1}, {0x2DE0, 0x2DFF},
    {0x3000, 0x3004}, {0x3008, 0x3030}, {0x3164, 0x3164}, {0xFE00, 0xFE0F}, {0xFEFF, 0xFEFF}};

// The small letters in parentheses, then all letters in circles.
constexpr Range FRAMED_LETTERS = {0x249C, 0x24E9};

bool IsIn(const Range& range, char32_t c)
{
    return c >= range.first && c <= range.last;
}

// Takes the first character off. A byte that begins none stands for itself.
char32_t NextCharacter(std::string_view& text)
{
    const auto lead = static_cast<unsigned char>(text.front());
    text.remove_prefix(1);
    const int following = lead < 0xC0 ? 0 : lead < 0xE0 ? 1 : lead < 0xF0 ? 2 : 3;
    char32_t character = following == 0 ? lead : lead & (0x3F >> following);
    for (int i = 0; i < following && !text.empty(); ++i) {
        character = character << 6 | (text.front() & 0x3F);
        text.remove_prefix(1);
    }
    return character;
}

// 0 for a character that is left out.
char32_t LetterFor(char32_t c)
{
    if (c >= U'A' && c <= U'Z') c += U'a' - U'A';
    if (c == U'0') return U'o';
    if (c == U'1' || c == U'l') return U'i';
    if ((c >= U'a' && c <= U'z') || (c >= U'2' && c <= U'9')) return c;
    if (IsIn(FRAMED_LETTERS, c)) return LetterFor(U'a' + (c - FRAMED_LETTERS.first) % 26);

    for (const auto& [letter, others] : LOOKALIKES) {
        if (others.find(c) != others.npos) return letter;
    }
    return std::ranges::any_of(LEFT_OUT, [c](const Range& range) { return IsIn(range, c); }) ? 0
                                                                                             : c;
}
}  // namespace

std::u32string AsRead(std::string_view text)
{
    std::u32string read;
    while (!text.empty()) {
        const char32_t letter = LetterFor(NextCharacter(text));
        if (letter == 0) continue;
        read += letter;
        if (read.ends_with(U"rn")) read.replace(read.size() - 2, 2, U"m");
        if (read.ends_with(U"vv")) read.replace(read.size() - 2, 2, U"w");
    }
    return read;
}
