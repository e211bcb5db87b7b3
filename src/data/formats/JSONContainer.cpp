#include "data/formats/JSONContainer.h"

#include "base/Json.h"

JSONContainer::JSONContainer(const Value& json)
    : _value(json.isText() ? Json::Read(json.text()).value_or(Value()) : json) {}
