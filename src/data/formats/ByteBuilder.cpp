/*
 * Writes and reads the parts of a record that are more than one number: texts, which run up to an
 * end byte, and vectors and rotations as floats in a row.
 */
#include "data/formats/ByteBuilder.h"

#include <stdexcept>

constexpr uint8_t textEnd = 1;

void ByteBuilder::ByteWriter::queue(std::string_view text) {
  // Follow-up bytes of UTF-8 are skipped, so "é" becomes one "?" and not two. The end byte inside
  // a text is replaced too, or the text would stop there when read.
  for (char c : text)
    if ((uint8_t(c) & 0xC0) != 0x80) add(uint8_t(uint8_t(c) < 0x80 && c != textEnd ? c : '?'));
  add(textEnd);
}

void ByteBuilder::ByteWriter::queue(Vector v) {
  for (float part : {v.x, v.y, v.z}) add(part);
}

void ByteBuilder::ByteWriter::queue(Rotation r) {
  for (float part : {r.x, r.y, r.z, r.w}) add(part);
}

std::string ByteBuilder::ByteReader::popString() {
  std::string text;
  for (uint8_t byte; (byte = popByte()) != textEnd;) text += char(byte);
  return text;
}

Vector ByteBuilder::ByteReader::popVector3() {
  float x = popFloat(), y = popFloat();
  return {x, y, popFloat()};
}

Rotation ByteBuilder::ByteReader::popQuaternion() {
  float x = popFloat(), y = popFloat(), z = popFloat();
  return {x, y, z, popFloat()};
}

void ByteBuilder::ByteReader::pastTheEnd() {
  throw std::runtime_error("The record has no more bytes");
}
