#pragma once
#include "core/ConversionHelpers.h"
#include "core/FactoryHelpers.h"
#include "core/FormatHelpers.h"
#include "core/GeometryHelpers.h"
#include "core/ImageHelpers.h"
#include "core/JsonHelpers.h"
#include "core/RandomHelpers.h"
#include "core/SceneHelpers.h"
#include "core/SettingHelpers.h"
#include "core/TextHelpers.h"
#include "core/TweenHelpers.h"
#include "server/BigData.h"
#include "server/PlatformHelpers.h"

// The small operations that every part of the game uses, gathered from their areas. Sources that need one area alone
// may include that.
class Helpers : public BigDataHelpers,
                public ConversionHelpers,
                public FactoryHelpers,
                public FormatHelpers,
                public GeometryHelpers,
                public ImageHelpers,
                public JsonHelpers,
                public PlatformHelpers,
                public RandomHelpers,
                public SceneHelpers,
                public SettingHelpers,
                public TextHelpers,
                public TweenHelpers {};
