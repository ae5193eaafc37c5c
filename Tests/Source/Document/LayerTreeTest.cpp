/*
 * Checks walks over the tree of groups and layers, the numbering of default names, and removal of
 * items during a visit. Grow() builds random trees, and list_items() walks them by plain recursion
 * to give the order that CruiserIterator is held to. Items hang in circular queues whose head lies
 * in the container, so a list ends where the walk comes back to the head. Names are strings with a
 * length byte in front, which Name() and NameOf() convert.
 */
#include "Support.h"

#include <cstring>

class LayerTreeTest : public DocumentTest {
protected:
    cruiser_group* AddGroup(cruiser_group* into, bool open) {
        cruiser_group* group = make_empty_cruiser_group();
        group->open = open;
        // The head's prev is the last item, so inserting after it puts the group on top.
        insqueue(into->children.prev, group);
        return group;
    }

    // A small item without pixels; groups and layers may hold more of them.
    void Grow(cruiser_group* into, int depth) {
        // Gives 1 to 4 items: a draw of 3 counts i through 3, 2, 1 and 0. At depth 6 only layers
        // without contents are added, which ends the recursion.
        for (int i = random() % 4; i >= 0; --i) {
            if (random() % 3 && depth < 6) {
                Grow(AddGroup(into, random() % 2), depth + 1);
                continue;
            }
            auto* item = new layer;
            insqueue(into->children.prev, item);
            if (random() % 4 == 0 && depth < 6) Grow(item, depth + 1);
        }
    }

    static void Name(cruiser* item, const char* name) {
        item->name[0] = static_cast<unsigned char>(std::strlen(name));
        std::memcpy(item->name + 1, name, item->name[0]);
    }
    static std::string NameOf(const unsigned char* name) { return {reinterpret_cast<const char*>(name + 1), name[0]}; }
};

// A container goes ahead of its contents in both directions; walking back reverses the siblings
// only. Without groups, a group is left out but its contents still count, while a layer with
// contents is listed either way.
void list_items(cruiser_group* group, bool forward, bool groups, std::vector<cruiser*>& out) {
    for (queue* q = forward ? group->children.next : group->children.prev; q != &group->children;
         q = forward ? q->next : q->prev) {
        auto* item = static_cast<cruiser*>(q);
        if (item->kind != CruiserKind::Group || groups) out.push_back(item);
        if (as_container(item)) list_items(as_container(item), forward, groups, out);
    }
}

TEST_F(LayerTreeTest, WalksMeetEveryItemInStackingOrder) {
    for (int i = 0; i < 50; ++i) {
        canvas* doc = Open(1, 1);
        Grow(doc, 1);
        for (const bool forward : {true, false}) {
            for (const bool groups : {true, false}) {
                std::vector<cruiser*> expected, met;
                list_items(doc, forward, groups, expected);
                CruiserIterator walk(&doc->children, groups, forward);
                while (cruiser* item = forward ? walk.next_item() : walk.prev_item()) {
                    met.push_back(item);
                    cruiser* outermost = real_find_enclosing_group(doc, item);
                    if (forward) continue;
                    // For an item that lies directly in the document the iterator has to give
                    // null, not the item itself.
                    EXPECT_EQ(walk.find_enclosing_group(nullptr), outermost == item ? nullptr : outermost);
                }
                EXPECT_EQ(met, expected);
            }
        }
    }
}

TEST_F(LayerTreeTest, DefaultNamesTakeTheNextNumber) {
    canvas* doc = Open(10, 10);
    struct {
        const char *format, *given, *expected;
    } cases[] = {{"\10Layer %d", "Layer 2", "Layer 3"},
                 {"\10Layer %d", "Layer 10", "Layer 11"},
                 {"\13Mask %d (c)", "Layer 4", "Mask 1 (c)"},
                 {"\4none", "", "as before"}};
    // The layers pile up in one document, so the second case sees Layer 2 and Layer 10 and must
    // compare them as numbers. A format without a number leaves the name as it was.
    for (const auto& c : cases) {
        Name(AddLayer({0, 0, 1, 1}, 0), c.given);
        Str31 name = "\11as before";
        set_cruiser_name_to_highest_number(doc, reinterpret_cast<const unsigned char*>(c.format), name);
        EXPECT_EQ(NameOf(name), c.expected);
    }
}

TEST_F(LayerTreeTest, ItemsMayGoWhileTheyAreVisited) {
    canvas* doc = Open(10, 10);
    for (int i = 0; i < 6; ++i)
        AddLayer({0, 0, 1, 1}, 0)->selected = i % 3 != 1;
    // Items 0, 2, 3 and 5 are selected, so two remain. The callback frees its item, hence the
    // visitor must have found the next one before the call.
    for_all_selected_floaters([](cruiser* item) {
        remqueue(item);
        dispose_cruiser(item);
    });
    EXPECT_EQ(countqueue(&doc->children), 2);
}
