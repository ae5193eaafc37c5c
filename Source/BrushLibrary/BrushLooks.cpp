#include "Source/BrushLibrary/BrushLooks.h"

#include "Platform/Basics/Text.h"
#include "Source/Workspaces/ContentsManager.h"

int16_t GetBrushLooksRsrcid() {
    ContentsManager& contents = *ContentsManager::GetInstance();
    ResourceFile& looks = *contents.GetUmbraneLooks();
    if (looks.GetFRefNum() == -1 && contents.IsInitialized()) {
        const PStr name(ContentsManager::DefaultFileName(ContentType::BrushLooks));
        looks.Open(name, ContentDomain::User, 'KVBL');
    }
    return looks.GetFRefNum();
}
