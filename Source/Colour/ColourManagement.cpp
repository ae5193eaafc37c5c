/*
 * Holds the colour engines and passes calls to the active one. GetUmbraneCMM builds its engine
 * before the module that points to it, so the engine outlives it.
 */
#include "Source/Colour/ColourManagement.h"

#include "Platform/Basics/Endian.h"
#include "Source/Colour/KodakEngine.h"
#include "Source/Workspaces/ContentsManager.h"

CUmbraneCMM& GetUmbraneCMM() {
    static CKodakCML engine;
    static CUmbraneCMM module(&engine);
    return module;
}

void CUmbraneCMM::RegisterCML(IUmbraneCML* engine) {
    if (!engine) return;
    engines.push_back(engine);
    active = engine;
}

void CUmbraneCMM::Initialize() {
    TQzStringUTF8 folder;
    ContentsManager::GetInstance()->GetUserFolder()->GetFileFullPathName(folder);
    styles = std::make_unique<CCMStyleList>(folder.UTF8() + "KodakOP.ini");
    styles->Restore();
    for (IUmbraneCML* engine : engines)
        engine->Initialize(*styles);
}

CMMResult CUmbraneCMM::SetImportProfile(std::span<const uint8_t> profile) {
    constexpr size_t kHeader = 128;
    // The first four bytes, big-endian, give the profile's own length: 200 bytes that claim 300
    // fail, while bytes to spare pass.
    if (profile.size() >= kHeader && GetBig<uint32_t>(profile.data()) <= profile.size())
        return active->SetImportProfile(profile);
    active->SetImportProfile({}); // that of the file before does not count for this one
    return CMMResult::failed;
}
