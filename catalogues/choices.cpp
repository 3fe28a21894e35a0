#include "catalogues/choices.h"

#include "c4d.h"

#include <algorithm>

BaseContainer choices::toContainer(Choices list) {
    BaseContainer container;
    for (const Choice& choice : list) container.SetString(choice.id, choice.text);
    return container;
}

table::Text choices::getLabel(Choices list, Int32 id) {
    const auto found = std::ranges::find(list, id, &Choice::id);
    return found == list.end() ? Text() : found->text;
}
