// The image of the system classes (objmgr/groups/group_image.h), as a resource of the run time.

#include "objmgr/groups/group_image.h"
#include "platform/resources.h"

extern "C" const std::byte systemClasses[], systemClassesEnd[];

namespace {

const platform::BinaryResource image(group_image_type, group_image_number, {systemClasses, systemClassesEnd});

}   // namespace
