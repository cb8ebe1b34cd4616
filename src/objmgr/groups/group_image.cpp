#include "objmgr/groups/group_image.h"

#include <utility>

#include "foundation/text/multibyte.h"
#include "objmgr/groups/group_loader.h"
#include "platform/memory.h"
#include "platform/resources.h"

namespace {

bool isTaken = false, isChanged = false;

const GroupImage* findImage() {
    static const auto* const image =
        reinterpret_cast<const GroupImage*>(platform::findResource(group_image_type, group_image_number).data());
    return image && image->address == reinterpret_cast<uintptr_t>(image) ? image : nullptr;
}

}   // namespace

bool groups::isImage(const OB_GROUP* group) {
    const GroupImage* image = findImage();
    return image && image->group == group;
}

OB_GROUP* groups::takeGroupImage(const obThis* session, const char* library, const char* entry) {
    // The functions of machine code are bound while a group is loaded.
    if (isTaken || session->runtime_kind == runtime_machine_code) return nullptr;
    if (text::compareTextNoCase(library, system_library) || text::compareTextNoCase(entry, typedef_entry))
        return nullptr;
    const GroupImage* image = findImage();
    if (!image) return nullptr;
    // Its pages are read from the file again.
    if (std::exchange(isChanged, true))
        VirtualFree(reinterpret_cast<void*>(image->address), static_cast<uint32_t>(image->size), MEM_DECOMMIT);
    isTaken = true;
    return image->group;
}

const char* groups::entriesOfImage(const char* library) {
    const GroupImage* image = findImage();
    return image && text::compareTextNoCase(library, system_library) == 0 ? image->entries : nullptr;
}

void groups::returnGroupImage(const OB_GROUP* group) {
    if (isImage(group)) isTaken = false;
}
