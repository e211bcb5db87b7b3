#pragma once
#include "core/assets/FactoryHelpers.h"
#include "core/assets/ImageHelpers.h"
#include "core/helpers/ConversionHelpers.h"
#include "core/helpers/FormatHelpers.h"
#include "core/helpers/GeometryHelpers.h"
#include "core/helpers/JsonHelpers.h"
#include "core/helpers/RandomHelpers.h"
#include "core/helpers/SceneHelpers.h"
#include "core/helpers/SettingHelpers.h"
#include "core/helpers/TextHelpers.h"
#include "core/helpers/TweenHelpers.h"
#include "server/platform/PlatformHelpers.h"
#include "server/reports/BigData.h"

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
