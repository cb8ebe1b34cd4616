// An embedded object with its storage, while it isn't a control's yet, or moves from one storage to another.
//
// A new object is made in a storage of its own, in memory. Only when it is there the old one goes, and then it moves to where the
// control keeps it. So a failure leaves everything as it was.

#pragma once

#include <string>
#include <string_view>

#include "ole/dialogs/icon_metafile.h"
#include "platform/counted.h"
#include "toolkit/embedding.h"

class KZROICONTROL;
class KZROISTORAGE;

namespace ole {

struct Content {
    platform::Counted<IOleObject> object;
    platform::Counted<IStorage> storage, controlStorage;   // the second within the first one, for a control
    bool isControl = false;
    std::string fileName;   // that it came from
    IconPicture icon;       // shown in place of the object
};

// Storages and streams of an object have these names.
inline constexpr char16_t control_storage_name[] = u"KZOCXSTORAGE";
inline constexpr char16_t control_stream_name[] = u"KZOCXSTREAM";
inline constexpr char16_t document_stream_name[] = u"\3KZActiveXDocStream";
inline constexpr uint32_t create_mode = STGM_CREATE | STGM_SHARE_EXCLUSIVE | STGM_READWRITE;
inline constexpr uint32_t open_mode = STGM_SHARE_EXCLUSIVE | STGM_READWRITE;

int32_t beginContent(KZROICONTROL& control, Content* out);   // with a new storage
// In memory, or as a member of a script's storage.
int32_t newStorage(platform::Counted<IStorage>* out, const KZROISTORAGE* place = nullptr, std::string_view member = {});
int32_t openControlStorage(IStorage* storage, platform::Counted<IStorage>* out);
int32_t createControlStorage(IStorage* storage, platform::Counted<IStorage>* out);

// Each answers 0 or a code.
int32_t loadContent(KZROICONTROL& control, platform::Counted<IStorage> storage, Content* out);
int32_t makeControl(KZROICONTROL& control, const GUID& classId, Content* content);   // into its storage
int32_t moveContent(Content& content, IStorage* target);   // writes it there, and keeps it there
uint32_t propertyFormat();                                 // of a control's properties in a stream
FORMATETC streamFormatOf(IDataObject* data,
                         uint32_t direction);   // the first one with streams; its format is 0 for none
int32_t saveProperties(IStorage* storage, IOleObject* object);
int32_t loadProperties(IStorage* storage, IStorage* controlStorage, IOleObject* object);

}   // namespace ole
