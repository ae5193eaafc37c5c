#include "Source/Selections/FloatAndDrop.h"

#include "Source/Document/Picture.h"
#include "Source/Selections/FloaterPicking.h"
#include "Source/Shell/MenuBar.h"
#include "Source/WetMedia/DigitalWet.h"

int16_t tran_xoff = 0;
int16_t tran_yoff = 0;

namespace {

void move_wet_paint(cruiser* item) {
    if (auto* p = dynamic_cast<picture*>(item); p && p->digital_wet) p->digital_wet->Translate(tran_xoff, tran_yoff);
    if (auto* group = dynamic_cast<cruiser_group*>(item))
        for (cruiser* member : listed<cruiser>(group->children))
            move_wet_paint(member);
}

} // namespace

void translate_floater(cruiser* item) {
    canvas* doc = canvas::main_buffer;
    inval_floating_selection(doc, item);
    add_delta_group(item, tran_xoff, tran_yoff);
    move_wet_paint(item);
    inval_floating_selection(doc, item);
    if (!doc || doc->dirty) return;
    doc->dirty = true;
    menu_update();
}
