#include "modeling/glyph_names.h"

#include <cstring>

namespace
{

// Names of characters that follow each other.
struct NameRun {
    int first;
    const char* names;
};

const char ascii[] =
    "space exclam quotedbl numbersign dollar percent ampersand quoteright parenleft parenright asterisk plus comma "
    "hyphen period slash zero one two three four five six seven eight nine colon semicolon less equal greater question "
    "at A B C D E F G H I J K L M N O P Q R S T U V W X Y Z bracketleft backslash bracketright asciicircum underscore "
    "quoteleft a b c d e f g h i j k l m n o p q r s t u v w x y z braceleft bar braceright asciitilde";

const NameRun windows[] = {
    {32, ascii},
    {128, "Euro"},
    {130,
     "quotesinglbase florin quotedblbase ellipsis dagger daggerdbl circumflex perthousand Scaron guilsinglleft OE"},
    {142, "Zcaron"},
    {145,
     "quoteleft quoteright quotedblleft quotedblright bullet endash emdash tilde trademark scaron guilsinglright oe"},
    {158,
     "zcaron Ydieresis nbspace exclamdown cent sterling currency yen brokenbar section dieresis copyright ordfeminine "
     "guillemotleft logicalnot sfthyphen registered macron degree plusminus twosuperior threesuperior acute mu "
     "paragraph "
     "periodcentered cedilla onesuperior ordmasculine guillemotright onequarter onehalf threequarters questiondown "
     "Agrave Aacute Acircumflex Atilde Adieresis Aring AE Ccedilla Egrave Eacute Ecircumflex Edieresis Igrave Iacute "
     "Icircumflex Idieresis Eth Ntilde Ograve Oacute Ocircumflex Otilde Odieresis multiply Oslash Ugrave Uacute "
     "Ucircumflex Udieresis Yacute Thorn germandbls agrave aacute acircumflex atilde adieresis aring ae ccedilla "
     "egrave "
     "eacute ecircumflex edieresis igrave iacute icircumflex idieresis eth ntilde ograve oacute ocircumflex otilde "
     "odieresis divide oslash ugrave uacute ucircumflex udieresis yacute thorn ydieresis"},
};
const NameRun windowsSecond[] = {{39, "quotesingle"}, {96, "grave"}, {160, "space"}, {173, "hyphen"}};
const NameRun standard[] = {
    {32, ascii},
    {161, "exclamdown cent sterling fraction yen florin section currency quotesingle quotedblleft guillemotleft "
          "guilsinglleft guilsinglright fi fl"},
    {177, "endash dagger daggerdbl periodcentered"},
    {182, "paragraph bullet quotesinglbase quotedblbase quotedblright guillemotright ellipsis perthousand"},
    {191, "questiondown"},
    {193, "grave acute circumflex tilde macron breve dotaccent dieresis"},
    {202, "ring cedilla"},
    {205, "hungarumlaut ogonek caron emdash"},
    {225, "AE"},
    {227, "ordfeminine"},
    {232, "Lslash Oslash OE ordmasculine"},
    {241, "ae"},
    {245, "dotlessi"},
    {248, "lslash oslash oe germandbls"},
};

template <int n>
String nameOf(const NameRun (&runs)[n], int code)
{
    for (const NameRun& run : runs) {
        int left = code - run.first;
        const char* name = run.names;
        while (left > 0 && (name = std::strchr(name, ' '))) {
            name++;
            left--;
        }
        if (left == 0 && name)
            return String(name, static_cast<int>(std::strcspn(name, " ")));
    }
    return String();
}

}

String windowsGlyphName(int code, bool second)
{
    return second ? nameOf(windowsSecond, code) : nameOf(windows, code);
}
String standardGlyphName(int code)
{
    return nameOf(standard, code);
}
