// The lights of a document by light pass: its lights and skies, and the emissions of its materials. They have no values
// here: each value is read from the host's node that keeps it, and written there.
#pragma once

#include "core/nodes/linkTo.h"
#include "gui/canvas/widgetCell.h"
#include "gui/listTree.h"

struct LightItem : ListTree::Row {
    LinkTo<BaseList2D> node; // an object or a shader; null: the item is a light pass
    LightItem* parent = nullptr;
    Int32 pass = 0; // -1 environment, 0 sun, 1 to 8 as set
    Bool opened = true;
    Bool activeInHost = false;
    std::vector<LightItem*> lights; // of a pass
};

struct LightColumn {
    Int32 id;
    const char* title;
    WidgetCell::Type type;
    Lumora::Pin pin = {};    // of the row in the tables that keeps the value
    Int32 tagParameter = -1; // of light tags, where no row does
    Float minimum = 0, maximum = 0, step = 0.001;
};

// Where the value of a light is kept; null: it has no such value.
struct LightParameter {
    BaseList2D* node = nullptr;
    Int32 id = 0;
};

class LightList {
public:
    enum Column : Int32 {
        nameColumn = fourCC("tree"),
        enabledColumn = fourCC("enab"),
        powerColumn = fourCC("powr"),
        colorColumn = fourCC("colr"),
        temperatureColumn = fourCC("temp"),
        shapeColumn = fourCC("shpe"),
    };
    static std::span<const LightColumn> columns();
    static const LightColumn* findColumn(Int32 id); // null: there is none, or none with values
    static String nameOf(Int32 pass);

    static LightParameter findParameter(const LightItem& item, const LightColumn& column);
    static LightParameter findPass(const LightItem& item);
    static BaseList2D* findSettings(const LightItem& item); // the tag or shader that makes it a light of the engine

    LightList();
    void scan(BaseDocument* document, Bool markActive); // items of lights that remain stay the same
    std::vector<LightItem*> getSelected() const;

    std::vector<std::unique_ptr<LightItem>> passes, lights;
    std::vector<LinkTo<BaseTag>> objectTags; // of all objects that have one
};
