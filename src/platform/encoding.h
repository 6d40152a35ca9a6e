// Text at the layer's edges: inside all texts are bytes in Windows-1252, the rest of the machine speaks UTF-8.
//
// The five bytes that Windows-1252 leaves open stand for the control characters of the same number, so every byte
// survives the way out and back.
#pragma once

#include <string>
#include <string_view>

namespace plat
{

char32_t unicodeOf(unsigned char byte);
int byteOf(char32_t character);    // -1 when Windows-1252 hasn't got it
int macCodeOf(unsigned char byte); // in Mac OS Roman; 0 when that hasn't got the character

void appendUtf8(std::string& out, char32_t character);
// Removes the first character from `text`, which isn't empty. Answers 0xFFFFFFFF for a byte that begins none.
char32_t takeUtf8(std::string_view& text);

std::string toUtf8(std::string_view text);
// False when a character has no byte, or the text is no UTF-8; such places hold "?" then.
bool fromUtf8(std::string_view utf8, std::string& out);

// Names may be in any script: a text that Windows-1252 cannot hold stays UTF-8 inside, too.
std::string textInside(const std::string& outside);
std::string textOutside(const std::string& inside);
bool keptAsUtf8(std::string_view inside);

// What is no valid text becomes the mark U+FFFD.
std::u16string utf16FromUtf8(std::string_view utf8);
std::string utf8FromUtf16(std::u16string_view text);

}
