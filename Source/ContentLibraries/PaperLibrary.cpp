#include "Source/ContentLibraries/PaperLibrary.h"

#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Source/ContentLibraries/PaperGrain.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Shell/ChangedSettings.h"
#include "Source/Workspaces/ContentsManager.h"

std::string grain_file_name;
bool grain_old_style = false;
bool grain_modified = false;

namespace {

constexpr ResType kPaper = 'KVPG', kColouredPaper = 'KVFP', kIcon = 'KVPI', kModified = 'MODI';

ResourceFile& library() { return *ContentsManager::GetInstance()->GetPaperTextures(); }

bool holds(int16_t file, ResType type) {
    const ResFileScope papers(file);
    return Count1Resources(type) > 0;
}

bool refuse(int16_t message, const std::string& name) {
    ParamText(nullptr, nullptr, nullptr, PStr(name));
    stop_alert(message);
    return false;
}

} // namespace

int16_t GetGrainRsrcid() { return library().GetFRefNum(); }

bool open_grain_file(const std::string& name, int16_t vRefNum, int32_t dirID) {
    enum : int16_t { kNotOpened = 14, kNoPapers = 143 };
    const std::string standard = ContentsManager::DefaultFileName(ContentType::Papers);
    const bool own = vRefNum == library().GetVolRefNum() && dirID == library().GetDirID() && name == standard;
    const int16_t previous = GetGrainRsrcid();
    const int16_t file = own ? previous : open_resource_file(vRefNum, dirID, PStr(name), fsRdPerm, true, true);
    if (file == -1) return refuse(kNotOpened, name);
    const bool in_grey = holds(file, kPaper);
    const bool usable = in_grey || holds(file, kColouredPaper);
    if (file != previous) CloseResFile(file);
    if (!usable) return refuse(kNoPapers, name);

    if (file != previous) {
        const std::string chosen = PathFromParts(vRefNum, dirID, PStr(name));
        const std::string target = PathFromRef(ContentsManager::GetInstance()->GetFSRef(ContentDomain::User)) + '/' +
                                   FileNameFromMacRoman(standard);
        library().Close();
        if (chosen != target) {
            DeleteFile(target);
            if (CopyFile(chosen, target) != noErr) return refuse(kNotOpened, name);
        }
        if (library().Open(PStr(standard), ContentDomain::User) != noErr) return false;
    }
    grain_old_style = !in_grey;
    grain_modified = holds(GetGrainRsrcid(), kModified);
    grain_file_name = name;
    changed_mask |= ChangedSetting::Paper;
    return true;
}

bool init_papers() {
    const std::string name = ContentsManager::DefaultFileName(ContentType::Papers);
    if (library().Open(PStr(name), ContentDomain::User) != noErr ||
        !open_grain_file(name, library().GetVolRefNum(), library().GetDirID()))
        return false;
    CPaperSelector::getInstance()->ResetData();
    CPaperSelector::getInstance()->OnSelectionChanged();
    return true;
}

bool paper_library_default_proc() {
    const ContentsManager& contents = *ContentsManager::GetInstance();
    const bool opened =
        open_grain_file(ContentsManager::DefaultFileName(ContentType::Papers),
                        contents.GetVolRefNum(ContentDomain::Resources), contents.GetDirID(ContentDomain::Resources));
    update_paper_selector();
    return opened;
}

CPaperSelector* CPaperSelector::getInstance() {
    static CPaperSelector selector;
    return &selector;
}

void CPaperSelector::ResetData() {
    const ResFileScope papers(GetGrainRsrcid());
    const ResLoadScope names_only(false);
    std::vector<Cell> cells;
    for (int16_t i = 1; i <= Count1Resources(kIcon); ++i) {
        Str255 name = {};
        if (const Handle icon = Get1IndResource(kIcon, i)) GetResInfo(icon, nullptr, nullptr, name);
        if (name[0]) cells.push_back({std::string(TextOf(name)), {}, {}});
    }
    SetCells(std::move(cells));
}

void CPaperSelector::OnSelectionChanged() {
    if (GetCellCount() == 0) return;
    set_paper(GetSelectedKey());
    update_short_dispatcher(UpdateCategory::CurrentPaper, 1, false);
}

void update_paper_selector() {
    CPaperSelector& papers = *CPaperSelector::getInstance();
    const std::string selected = papers.GetSelectedKey();
    papers.ResetData();
    papers.SelectByKey(selected);
    papers.OnSelectionChanged();
}

void goto_texture_by_key(const std::string& paper) {
    if (paper.empty()) return;
    CPaperSelector::getInstance()->SelectByKey(paper);
    CPaperSelector::getInstance()->OnSelectionChanged();
}
