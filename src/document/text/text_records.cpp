// How text objects stand in files. What is published here never changes its meaning.
#include "document/text/text_object.h"

using json::always;
using json::Member;
using json::Record;
using json::required;
using json::sparse;
using json::Tagged;

std::span<const std::string_view> names(CapsStyle) {
    static constexpr std::string_view all[] = {"normal", "all-caps", "small-caps"};
    return all;
}
std::span<const std::string_view> names(BaselinePosition) {
    static constexpr std::string_view all[] = {"normal", "superscript", "subscript"};
    return all;
}
std::span<const std::string_view> names(ParagraphAlign) {
    static constexpr std::string_view all[] = {"left", "center", "right", "justify"};
    return all;
}

const Record& CharStyle::record() {
    static constexpr Member members[] = {
        required<&CharStyle::family>("family"),
        sparse<&CharStyle::face>("face"),
        required<&CharStyle::size>("size"),
        sparse<&CharStyle::leading>("leading"),
        always<&CharStyle::tracking>("tracking"),
        always<&CharStyle::baseline_shift>("baseline_shift"),
        sparse<&CharStyle::horizontal_scale>("horizontal_scale"),
        sparse<&CharStyle::vertical_scale>("vertical_scale"),
        always<&CharStyle::caps>("caps"),
        always<&CharStyle::position>("position"),
        sparse<&CharStyle::underline>("underline"),
        sparse<&CharStyle::strikethrough>("strikethrough"),
        sparse<&CharStyle::ligatures>("ligatures"),
        sparse<&CharStyle::fill>("fill"),
        sparse<&CharStyle::named>("named")};
    static constexpr Record record{"struct CharStyle", members};
    return record;
}

const Record& ParagraphStyle::record() {
    static constexpr Member members[] = {
        always<&ParagraphStyle::align>("align"),
        always<&ParagraphStyle::indent_left>("indent_left"),
        always<&ParagraphStyle::indent_right>("indent_right"),
        always<&ParagraphStyle::indent_first>("indent_first"),
        always<&ParagraphStyle::space_before>("space_before"),
        always<&ParagraphStyle::space_after>("space_after"),
        sparse<&ParagraphStyle::hyphenate>("hyphenate"),
        sparse<&ParagraphStyle::named>("named")};
    static constexpr Record record{"struct ParagraphStyle", members};
    return record;
}

const Record& TextRun::record() {
    static constexpr Member members[] = {required<&TextRun::text>("text"), required<&TextRun::style>("style")};
    static constexpr Record record{"struct TextRun", members};
    return record;
}

const Record& Paragraph::record() {
    static constexpr Member members[] = {always<&Paragraph::style>("style"), required<&Paragraph::runs>("runs")};
    static constexpr Record record{"struct Paragraph", members};
    return record;
}

const Record& PointFrame::record() {
    static constexpr Member members[] = {required<&PointFrame::origin>("origin")};
    static constexpr Record record{"struct variant TextFrame::Point", members};
    return record;
}

const Record& AreaFrame::record() {
    static constexpr Member members[] = {
        required<&AreaFrame::rect>("rect"), always<&AreaFrame::columns>("columns"),
        always<&AreaFrame::gutter>("gutter")};
    static constexpr Record record{"struct variant TextFrame::Area", members};
    return record;
}

const Record& ShapeFrame::record() {
    static constexpr Member members[] = {required<&ShapeFrame::path>("path")};
    static constexpr Record record{"struct variant TextFrame::Shape", members};
    return record;
}

const Record& OnPathFrame::record() {
    static constexpr Member members[] = {
        required<&OnPathFrame::path>("path"), always<&OnPathFrame::start_offset>("start_offset"),
        always<&OnPathFrame::flip>("flip")};
    static constexpr Record record{"struct variant TextFrame::OnPath", members};
    return record;
}

const Tagged& TextFrame::record() {
    static constexpr auto all = json::variants<TextFrame>({"point", "area", "shape", "on-path"});
    static constexpr Tagged record = json::tagged<TextFrame>("internally tagged enum TextFrame", "frame", all);
    return record;
}

const Record& TextObject::record() {
    static constexpr Member members[] = {
        required<&TextObject::paragraphs>("paragraphs"), sparse<&TextObject::vertical>("vertical"),
        always<&TextObject::appearance>("appearance")};
    static constexpr Record record = json::inner<&TextObject::frame>({"struct TextObject", members});
    return record;
}
