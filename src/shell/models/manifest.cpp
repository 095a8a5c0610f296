/*
 * Reads the list of models that the build embeds, and refuses it as a whole if one part breaks a
 * rule. The TOML text becomes JSON, is read through the record tables of the three structs, and
 * then each model is checked against the whole list. The download code builds on these checks: ids
 * are unique, `needs` goes one step deep, and names can serve as folders and files.
 * models_manifest does this once for the embedded text, while model_label supplies the wording for
 * an id.
 */
#include "shell/models/manifest.h"

#include <fmt/format.h>
#include <toml++/toml.h>

#include <algorithm>
#include <cassert>
#include <sstream>

#include "base/hash.h"

// A setting of the build.
asm(".section .rodata\nmodels_toml: .incbin \"models.toml\"\n.byte 0\n.text");
// The zero byte behind the included file makes this a C string. An empty file gives an empty
// string, which models_manifest takes as having no list.
extern "C" const char models_toml[];

namespace {

constexpr std::size_t largest_text = 262'144, most_models = 64, most_files = 16;
// 4 GiB, one more than 32 bits can hold, hence the 64-bit type.
constexpr std::uint64_t largest_file = 4'294'967'296;

constexpr const char* lower = "abcdefghijklmnopqrstuvwxyz0123456789-";
// Without a slash, a name is a single part of a path. The dot is allowed here, but is_safe refuses
// it in front, which rules out `.` and `..`.
constexpr const char* safe = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789-._";

bool is_made_of(std::string_view characters, std::size_t longest, std::string_view text) {
    // Refusing empty text first lets is_safe look at name[0]. The length is in bytes.
    return !text.empty() && text.size() <= longest && text.find_first_not_of(characters) == text.npos;
}
// They become names of folders and files.
bool is_safe(std::string_view name) { return is_made_of(safe, 96, name) && name[0] != '.'; }

std::unexpected<Error> damaged(std::string_view why) { return fail(fmt::format("the model list is damaged: {}", why)); }

bool is_fine(const ModelFile& file, const Model& model) {
    const auto is_same = [&](const ModelFile& other) {
        return other.name == file.name && other.platform == file.platform;
    };
    // The count is 1 when the file matches only itself; the same name may come again for another
    // platform. Refusing a size of 0 also keeps the total that download divides by above zero.
    return is_safe(file.name) && file.size != 0 && file.size <= largest_file && hash_from_hex(file.sha256) &&
           (!file.archive_sha256 || hash_from_hex(*file.archive_sha256)) &&
           std::ranges::count_if(model.files, is_same) == 1;
}

Result<void> check(const Model& model, const ModelsManifest& all) {
    const auto is_same = [&](const Model& other) { return other.id == model.id || other.name == model.name; };
    // `model` has to be an element of all.models, since addresses are compared. If two models
    // share an id, the first finds itself and passes, the second finds the first and is reported.
    if (&*std::ranges::find_if(all.models, is_same) != &model) return damaged(model.id + " twice");
    if (!is_made_of(lower, 48, model.id) || !is_safe(model.name) || !is_safe(model.version))
        return damaged("names of " + model.id);
    if (model.needs) {
        const Model* needed = all.find(*model.needs);
        // Refuses an unknown id, a model that needs itself, and a chain. runs_here and download
        // follow `needs` for one step only, so a longer chain would leave files out.
        if (!needed || needed == &model || needed->needs)
            return damaged(fmt::format("{} needs {}", model.id, *model.needs));
    }
    if (model.files.empty() || model.files.size() > most_files) return damaged("files of " + model.id);
    for (const ModelFile& file : model.files)
        if (!is_fine(file, model)) return damaged(fmt::format("{} in {}", file.name, model.id));
    return {};
}

Result<std::string> json_of(std::string_view toml) {
    // toml++ throws on text that it cannot parse. The error takes the line along here, as places
    // in the TOML are lost once it is JSON.
    try {
        std::ostringstream json;
        json << toml::json_formatter(toml::parse(toml));
        return json.str();
    } catch (const toml::parse_error& error) {
        return damaged(fmt::format("{} at line {}", error.description(), error.source().begin.line));
    }
}

Tr language_name(std::string_view code) {
    constexpr std::pair<std::string_view, Tr> all[] = {
        {"hu", tr("Hungarian")},
        {"ro", tr("Romanian")},
        {"de", tr("German")},
        {"fr", tr("French")},
        {"es", tr("Spanish")}};
    for (const auto& [known, name] : all)
        if (known == code) return name;
    // "en" has no entry of its own: it ends here, as does a code that is not in the table.
    return tr("English");
}

}  // namespace

std::span<const std::string_view> names(ModelKind) {
    // In the order of the enumerators of ModelKind, so a new kind belongs at the same position in
    // both.
    static constexpr std::string_view all[] = {"speech", "subject", "people", "language", "translate", "runtime"};
    return all;
}

const json::Record& ModelFile::record() {
    using F = ModelFile;
    using json::always, json::required;
    static constexpr json::Member members[] = {
        required<&F::name>("name"),
        always<&F::platform>("platform"),
        required<&F::size>("size"),
        required<&F::sha256>("sha256"),
        always<&F::upstream>("upstream"),
        always<&F::archive>("archive"),
        always<&F::archive_sha256>("archive_sha256"),
        always<&F::member>("member"),
    };
    static constexpr json::Record record{.expected = "struct ModelFile", .members = members, .strict = true};
    return record;
}
const json::Record& Model::record() {
    using M = Model;
    using json::always, json::required;
    // The key for `files` is the singular "file", as is "model" in the manifest: TOML repeats the
    // key for each table of an array.
    static constexpr json::Member members[] = {
        required<&M::id>("id"),           required<&M::name>("name"),
        required<&M::version>("version"), required<&M::kind>("kind"),
        always<&M::quality>("quality"),   always<&M::needs>("needs"),
        required<&M::licence>("licence"), required<&M::weights_licence>("weights_licence"),
        required<&M::project>("project"), required<&M::source>("source"),
        required<&M::files>("file"),
    };
    static constexpr json::Record record{.expected = "struct Model", .members = members, .strict = true};
    return record;
}
const json::Record& ModelsManifest::record() {
    using M = ModelsManifest;
    using json::required;
    static constexpr json::Member members[] = {
        required<&M::format>("format"), required<&M::base_url>("base_url"), required<&M::models>("model")};
    static constexpr json::Record record{.expected = "struct ModelsManifest", .members = members, .strict = true};
    return record;
}

const Model* ModelsManifest::find(std::string_view id) const {
    // The result points into `models`, so it holds only as long as that vector is neither changed
    // nor destroyed.
    const auto found = std::ranges::find(models, id, &Model::id);
    return found == models.end() ? nullptr : &*found;
}

Result<ModelsManifest> read_models_manifest(std::string_view text) {
    if (text.size() > largest_text) return damaged("too large");
    const auto json = json_of(text);
    if (!json) return fail(json.error());
    auto manifest = json::read<ModelsManifest>(*json);
    if (!manifest) return damaged(manifest.error().message);  // its place is that in the JSON
    if (manifest->format != 1) return damaged(fmt::format("format {}", manifest->format));
    // The closing slash is required because fetch_file puts the model's name right behind the base
    // url.
    if (!manifest->base_url.starts_with("https://") || !manifest->base_url.ends_with('/'))
        return damaged("base url " + manifest->base_url);
    if (manifest->models.empty() || manifest->models.size() > most_models) return damaged("model count");
    for (const Model& model : manifest->models)
        if (auto fine = check(model, *manifest); !fine) return fail(fine.error());
    return std::move(*manifest);
}

const ModelsManifest& models_manifest() {
    // Made at the first call, with other threads waiting for it, and kept until the program ends.
    // Pointers to its models can therefore serve as keys and be handed to threads.
    static const ModelsManifest manifest = [] {
        // Answered before reading, since a list without models would be refused as damaged.
        if (!*models_toml) return ModelsManifest();
        auto read = read_models_manifest(models_toml);
        assert(read);  // whoever builds with a list has tried it
        return std::move(*read);
    }();
    return manifest;
}

ModelLabel model_label(std::string_view id) {
    struct Known {
        std::string_view id;
        Tr title, detail;
    };
    static constexpr Known all[] = {
        {"speech-base", tr("Quick speech model"), tr("Writes down what is said, quickly. Best for clear English.")},
        {"speech-small", tr("Better speech model"),
         tr("More accurate, also for Hungarian, German and other languages.")},
        {"speech-best", tr("Best speech model"), tr("The most accurate in every language. Takes longer.")},
        {"subject", tr("Subject finder"), tr("Finds the main subject of a picture to cut it out.")},
        {"people", tr("People finder"), tr("Finds people in each frame, quickly enough for whole clips.")},
        {"assistant", tr("Document assistant"),
         tr("Summarises documents and answers questions about them, in many languages.")},
        {"", tr("Picture model runtime"), tr("Runs the picture models. Downloaded with the first one.")},
    };
    constexpr std::string_view translate = "translate-";
    if (id.starts_with(translate))
        if (const std::size_t end = id.find('-', translate.size()); end != id.npos) {
            // For "translate-de-en" the prefix takes 10 characters and the next dash is at 12, so
            // the codes are "de" and "en", and the title is "Translation German → English". An id
            // without that second dash goes on to the table.
            const Tr from = language_name(id.substr(translate.size(), end - translate.size()));
            const Tr to = language_name(id.substr(end + 1));
            return {fill(tr("Translation {from} → {to}"), {{"from", from}, {"to", to}}),
                    tr("Translates documents on this computer.")};
        }
    // The entry with the empty id matches everything, so the search always finds one and `known`
    // can be dereferenced. It has to stay last, or it would hide those behind it.
    const auto known = std::ranges::find_if(all, [id](const Known& k) { return k.id == id || k.id.empty(); });
    return {std::string(known->title), known->detail};
}
