#include "json/schema.h"

#include <algorithm>

namespace json {

Value schema(const Record& table, const void* fresh) {
    std::string text;
    Writer out(text, compact);
    out.open('{');
    out.name("type");
    out.text("object");
    out.name("additionalProperties");
    out.boolean(false);
    if (!table.members.empty()) {
        out.name("properties");
        out.open('{');
        for (const Member& member : table.members) {
            out.name(member.name);
            out.open('{');
            member.schema(out);
            if (!member.hint.empty()) {
                out.name(member.hint_name);
                out.text(member.hint);
            }
            if (member.presence != Presence::required) {
                out.name("default");
                member.write(out, fresh);
            }
            out.close('}');
        }
        out.close('}');
    }
    if (std::ranges::find(table.members, Presence::required, &Member::presence) != table.members.end()) {
        out.name("required");
        out.open('[');
        for (const Member& member : table.members) {
            if (member.presence != Presence::required) continue;
            out.next();
            out.text(member.name);
        }
        out.close(']');
    }
    out.close('}');
    return parse(text).value();
}

}  // namespace json
