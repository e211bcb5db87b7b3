/*
 * Decodes a text once, at construction, and takes other input as it is, so that every reader looks
 * into a ready value.
 */
#include "data/formats/JSONContainer.h"

#include "base/Json.h"

JSONContainer::JSONContainer(const Value& json)
    : _value(json.isText() ? Json::ReadOrNone(json.text()) : json) {}
