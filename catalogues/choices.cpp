#include "catalogues/choices.h"

#include "c4d/container.h"

BaseContainer choices::toContainer(Choices list) {
    BaseContainer container;
    for (const Choice& choice : list) container.SetString(choice.id, choice.text);
    return container;
}
