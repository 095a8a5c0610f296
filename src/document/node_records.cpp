// How objects and drawings stand in files. What is published here never changes its meaning.
#include "base/base64.h"
#include "document/node.h"

using json::always;
using json::Member;
using json::Record;
using json::required;
using json::sparse;
using json::Tagged;

// ---- The kinds of objects

const Record& Layer::record() {
    static constexpr Member members[] = {required<&Layer::children>("children"), required<&Layer::color>("color"),
                                         sparse<&Layer::is_template>("template")};
    static constexpr Record record{"struct Layer", members};
    return record;
}

const Record& Group::record() {
    static constexpr Member members[] = {required<&Group::children>("children"), sparse<&Group::knockout>("knockout"),
                                         sparse<&Group::isolated>("isolated")};
    static constexpr Record record{"struct Group", members};
    return record;
}

const Record& PathObject::record() {
    static constexpr Member members[] = {required<&PathObject::path>("path"),
                                         always<&PathObject::fill_rule>("fill_rule"),
                                         always<&PathObject::appearance>("appearance")};
    static constexpr Record record{"struct PathObject", members};
    return record;
}

const Record& ShapeObject::record() {
    static constexpr Member members[] = {always<&ShapeObject::appearance>("appearance")};
    static constexpr Record record = json::inner<&ShapeObject::shape>({"struct ShapeObject", members});
    return record;
}

const Record& EmbeddedSource::record() {
    static constexpr Member members[] = {required<&EmbeddedSource::asset>("asset")};
    static constexpr Record record{"struct variant ImageSource::Embedded", members};
    return record;
}

const Record& LinkedSource::record() {
    static constexpr Member members[] = {required<&LinkedSource::path>("path"),
                                         sparse<&LinkedSource::cached>("cached")};
    static constexpr Record record{"struct variant ImageSource::Linked", members};
    return record;
}

const Tagged& ImageSource::record() {
    static constexpr auto all = json::variants<ImageSource>({"embedded", "linked"});
    static constexpr Tagged record = json::tagged<ImageSource>("internally tagged enum ImageSource", "source", all);
    return record;
}

const Record& ImageObject::record() {
    static constexpr Member members[] = {required<&ImageObject::rect>("rect"),
                                         required<&ImageObject::pixel_width>("pixel_width"),
                                         required<&ImageObject::pixel_height>("pixel_height")};
    static constexpr Record record = json::inner<&ImageObject::source>({"struct ImageObject", members});
    return record;
}

const Record& ClipGroup::record() {
    static constexpr Member members[] = {required<&ClipGroup::clip>("clip"),
                                         required<&ClipGroup::children>("children")};
    static constexpr Record record{"struct ClipGroup", members};
    return record;
}

const Record& Instance::record() {
    static constexpr Member members[] = {required<&Instance::symbol>("symbol")};
    static constexpr Record record{"struct Instance", members};
    return record;
}

const Tagged& NodeKind::record() {
    static constexpr auto all =
        json::variants<NodeKind>({"layer", "group", "path", "shape", "text", "image", "clip", "instance"});
    static constexpr Tagged record = json::tagged<NodeKind>("internally tagged enum NodeKind", "type", all);
    return record;
}

// ---- Objects

const Record& OpacityMask::record() {
    static constexpr Member members[] = {required<&OpacityMask::node>("node"), sparse<&OpacityMask::invert>("invert"),
                                         always<&OpacityMask::clip>("clip")};
    static constexpr Record record{"struct OpacityMask", members};
    return record;
}

const Record& Node::record() {
    static constexpr Member members[] = {required<&Node::id>("id"),         sparse<&Node::name>("name"),
                                         sparse<&Node::note>("note"),       sparse<&Node::visible>("visible"),
                                         sparse<&Node::locked>("locked"),   sparse<&Node::transform>("transform"),
                                         sparse<&Node::opacity>("opacity"), sparse<&Node::blend>("blend"),
                                         sparse<&Node::mask>("mask"),       required<&Node::kind>("kind")};
    static constexpr Record record = json::keep<&Node::extra>({"struct Node", members});
    return record;
}

// ---- Drawings

const Record& Artboard::record() {
    static constexpr Member members[] = {required<&Artboard::name>("name"), required<&Artboard::rect>("rect"),
                                         sparse<&Artboard::background>("background")};
    static constexpr Record record{"struct Artboard", members};
    return record;
}

const Record& Symbol::record() {
    static constexpr Member members[] = {required<&Symbol::id>("id"), required<&Symbol::name>("name"),
                                         required<&Symbol::children>("children")};
    static constexpr Record record{"struct Symbol", members};
    return record;
}

const Record& PatternDef::record() {
    static constexpr Member members[] = {required<&PatternDef::id>("id"), required<&PatternDef::name>("name"),
                                         required<&PatternDef::tile>("tile"),
                                         required<&PatternDef::children>("children")};
    static constexpr Record record{"struct PatternDef", members};
    return record;
}

namespace {

bool read_base64(json::Reader& in, Shared<std::string>& bytes) {
    std::string_view text;
    if (!in.text(text)) return false;
    auto decoded = from_base64(text);
    if (!decoded) return in.fail("not base64");
    bytes = std::move(*decoded);
    return true;
}
void write_base64(json::Writer& out, const Shared<std::string>& bytes) { out.text(to_base64(*bytes)); }

}  // namespace

const Record& Asset::record() {
    static constexpr Member members[] = {
        required<&Asset::mime>("mime"),
        json::in_form<&Asset::data, read_base64, write_base64>(required<&Asset::data>("data"))};
    static constexpr Record record{"struct Asset", members};
    return record;
}

const Record& Document::record() {
    static constexpr Member members[] = {
        required<&Document::version>("version"), required<&Document::artboards>("artboards"),
        required<&Document::layers>("layers"),   sparse<&Document::symbols>("symbols"),
        sparse<&Document::patterns>("patterns"), sparse<&Document::assets>("assets"),
        required<&Document::next_id>("next_id")};
    static constexpr Record record = json::keep<&Document::extra>({"struct Document", members});
    return record;
}
