#include "appserver/component/component.h"

CorvDefinition* new_CorvComponent(const CorvComponentName*) {   // not built yet
    return nullptr;
}

void KZCorvLog(const char*, ...) {}   // not built yet
