// How objects and drawings stand in files. What is published here never changes its meaning.
#include "base/base64.h"
#include "document/effects/effects.h"
#include "document/node.h"

using json::always;
using json::Member;
using json::Record;
using json::required;
using json::sparse;
using json::Tagged;

// ---- The kinds of objects

const Record& Layer::record() {
    static constexpr Member members[] = {
        required<&Layer::children>("children"), required<&Layer::color>("color"),
        sparse<&Layer::is_template>("template")};
    static constexpr Record record{"struct Layer", members};
    return record;
}

const Record& Group::record() {
    static constexpr Member members[] = {
        required<&Group::children>("children"), sparse<&Group::knockout>("knockout"),
        sparse<&Group::isolated>("isolated")};
    static constexpr Record record{"struct Group", members};
    return record;
}

const Record& PathObject::record() {
    static constexpr Member members[] = {
        required<&PathObject::path>("path"), always<&PathObject::fill_rule>("fill_rule"),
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
    static constexpr Member members[] = {
        required<&LinkedSource::path>("path"), sparse<&LinkedSource::cached>("cached")};
    static constexpr Record record{"struct variant ImageSource::Linked", members};
    return record;
}

const Tagged& ImageSource::record() {
    static constexpr auto all = json::variants<ImageSource>({"embedded", "linked"});
    static constexpr Tagged record = json::tagged<ImageSource>("internally tagged enum ImageSource", "source", all);
    return record;
}

const Record& ImageObject::record() {
    static constexpr Member members[] = {
        required<&ImageObject::rect>("rect"), required<&ImageObject::pixel_width>("pixel_width"),
        required<&ImageObject::pixel_height>("pixel_height")};
    static constexpr Record record = json::inner<&ImageObject::source>({"struct ImageObject", members});
    return record;
}

const Record& ClipGroup::record() {
    static constexpr Member members[] = {
        required<&ClipGroup::clip>("clip"), required<&ClipGroup::children>("children")};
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
    static constexpr Member members[] = {
        required<&OpacityMask::node>("node"), sparse<&OpacityMask::invert>("invert"),
        always<&OpacityMask::clip>("clip")};
    static constexpr Record record{"struct OpacityMask", members};
    return record;
}

std::span<const std::string_view> names(CodeKind) {
    static constexpr std::string_view all[] = {"Qr", "Ean13", "UpcA", "Code128"};
    return all;
}

const Record& Code::record() {
    static constexpr Member members[] = {required<&Code::kind>("kind"), required<&Code::text>("text")};
    static constexpr Record record{"struct Code", members};
    return record;
}

namespace {

// Some fields of an object stand in files among what newer programs wrote, all in the order of their names. Where a
// file says more than the field can hold, `extra` has it too, and it is written again while the field is the same.
struct Attribute {
    std::string_view name;
    void (*read)(Node& node, const json::Value& stored);
    std::optional<json::Value> (*write)(const Node& node, const json::Value* before);
};

std::optional<Code> read_code(const json::Value& stored) {
    auto code = json::from_value<Code>(stored);
    return code ? std::optional(std::move(*code)) : std::nullopt;
}

bool is_group(const Node& node) { return std::holds_alternative<Group>(node.kind); }

constexpr Attribute attributes[] = {
    {"barcode", [](Node& node, const json::Value& stored) { node.code = read_code(stored); },
     [](const Node& node, const json::Value* before) -> std::optional<json::Value> {
         if (before && read_code(*before) == node.code) return *before;
         if (!node.code) return {};
         return json::to_value(*node.code);
     }},
    {"effects", [](Node& node, const json::Value& stored) { node.effects = read_effects(stored, is_group(node)); },
     [](const Node& node, const json::Value* before) { return write_effects(node.effects, before, is_group(node)); }},
    {"livePaint", [](Node& node, const json::Value& stored) { node.live_paint = stored == json::Value(true); },
     [](const Node& node, const json::Value* before) -> std::optional<json::Value> {
         if (node.live_paint) return true;
         if (before) return *before;
         return {};
     }},
};

void keep_attributes(void* record, json::Object&& others) {
    Node& node = *static_cast<Node*>(record);
    for (auto& [name, value] : others.members) {
        if (const auto known = std::ranges::find(attributes, name, &Attribute::name); known != std::end(attributes)) {
            known->read(node, value);
            const auto written = known->write(node, nullptr);
            if (written && json::print(*written) == json::print(value)) continue;
        }
        node.extra.insert_or_assign(std::move(name), std::move(value));
    }
}

void each_attribute(const void* record, void (*take)(void* to, const std::string& name, const json::Value&), void* to) {
    const Node& node = *static_cast<const Node*>(record);
    auto next = node.extra.begin();
    const auto pass_until = [&](std::string_view name) {
        for (; next != node.extra.end() && next->first < name; ++next) take(to, next->first, next->second);
    };
    for (const Attribute& attribute : attributes) {
        pass_until(attribute.name);
        const bool has_more = next != node.extra.end() && next->first == attribute.name;
        if (const auto value = attribute.write(node, has_more ? &next->second : nullptr))
            take(to, std::string(attribute.name), *value);
        if (has_more) ++next;
    }
    for (; next != node.extra.end(); ++next) take(to, next->first, next->second);
}

}  // namespace

const Record& Node::record() {
    static constexpr Member members[] = {
        required<&Node::id>("id"),         sparse<&Node::name>("name"),     sparse<&Node::note>("note"),
        sparse<&Node::visible>("visible"), sparse<&Node::locked>("locked"), sparse<&Node::transform>("transform"),
        sparse<&Node::opacity>("opacity"), sparse<&Node::blend>("blend"),   sparse<&Node::mask>("mask"),
        required<&Node::kind>("kind")};
    static constexpr Record record{
        .expected = "struct Node", .members = members, .keep = keep_attributes, .each_kept = each_attribute};
    return record;
}

// ---- Drawings

const Record& Artboard::record() {
    static constexpr Member members[] = {
        required<&Artboard::name>("name"), required<&Artboard::rect>("rect"),
        sparse<&Artboard::background>("background")};
    static constexpr Record record{"struct Artboard", members};
    return record;
}

const Record& Symbol::record() {
    static constexpr Member members[] = {
        required<&Symbol::id>("id"), required<&Symbol::name>("name"), required<&Symbol::children>("children")};
    static constexpr Record record{"struct Symbol", members};
    return record;
}

const Record& PatternDef::record() {
    static constexpr Member members[] = {
        required<&PatternDef::id>("id"), required<&PatternDef::name>("name"), required<&PatternDef::tile>("tile"),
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
