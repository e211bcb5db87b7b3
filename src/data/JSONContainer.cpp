/*
 * Holds a value; one given as text is read as JSON first and becomes an empty Value when that
 * fails.
 */
#include "data/JSONContainer.h"

#include "engine/values/Json.h"

JSONContainer::JSONContainer(const Value& json)
    : _value(json.isText() ? Json::Read(json.text()).value_or(Value()) : json) {}
