// Asks Fontconfig which font answers a request. The only file that knows it.
#include "text/fonts.h"

#include <fmt/format.h>
#include <fontconfig/fontconfig.h>
#include <hb.h>
#include <unicode/uloc.h>
#include <unicode/uscript.h>

#include <algorithm>
#include <set>
#include <span>
#include <unordered_map>

#include "text/characters.h"

namespace {

// Null needs no care here, since a unique_ptr calls its deleter only for a pointer that it has.
struct Destroy {
    void operator()(FcPattern* pattern) const { FcPatternDestroy(pattern); }
    void operator()(FcFontSet* set) const { FcFontSetDestroy(set); }
    void operator()(FcObjectSet* set) const { FcObjectSetDestroy(set); }
};
using Pattern = std::unique_ptr<FcPattern, Destroy>;
using FontSet = std::unique_ptr<FcFontSet, Destroy>;
using ObjectSet = std::unique_ptr<FcObjectSet, Destroy>;

// Whether there are outlines, and not only pixels, in a format that we read.
bool can_open(const FcPattern* font) {
    const auto text = [&](const char* property) -> std::string_view {
        FcChar8* found = nullptr;
        // FcResultMatch is zero, so a true answer from a Fontconfig getter means that the property
        // is missing. The conditions below read the same way.
        return FcPatternGetString(font, property, 0, &found) ? "" : reinterpret_cast<char*>(found);
    };
    // Stays true for a font that doesn't say.
    FcBool outlines = FcTrue;
    FcPatternGetBool(font, FC_OUTLINE, 0, &outlines);
    const bool is_packed = text(FC_FILE).ends_with(".woff") || text(FC_FILE).ends_with(".woff2");  // for websites
    return outlines && !is_packed && text(FC_FONTFORMAT) != "Type 1";
}

}  // namespace

// Fonts that can't be opened are left out: they would stand in the way of the same ones in another format.
class FontCollection {
public:
    // Takes over one reference to the configuration, which the destructor drops.
    explicit FontCollection(FcConfig* taken) : config(taken), set_(FcFontSetCreate()) {
        for (const FcSetName which : {FcSetSystem, FcSetApplication}) {
            const FcFontSet* all = FcConfigGetFonts(config, which);
            for (int i = 0; all && i < all->nfont; ++i)
                if (can_open(all->fonts[i])) {
                    // The set drops a reference to each of its patterns when it goes. Without one
                    // of its own, it would release fonts that the configuration still uses.
                    FcPatternReference(all->fonts[i]);
                    FcFontSetAdd(set_.get(), all->fonts[i]);
                }
        }
    }
    ~FontCollection() { FcConfigDestroy(config); }
    FontCollection(const FontCollection&) = delete;

    std::span<const FcPattern* const> fonts() const { return {set_->fonts, static_cast<std::size_t>(set_->nfont)}; }
    // The pattern must come from request(), which completes it. The answer is already prepared for
    // rendering and can go straight to open().
    Pattern match(const Pattern& wanted) const {
        FcFontSet* from = set_.get();
        FcResult result;
        return Pattern(FcFontSetMatch(config, &from, 1, wanted.get(), &result));
    }
    FontSet sorted(const Pattern& wanted) const {  // the best answer first
        FcFontSet* from = set_.get();
        FcResult result;
        // FcFalse keeps fonts that add no new characters to those before them, so that
        // Sorted::first can go on to them when a better one won't open. These are the plain
        // patterns of the set, not yet prepared.
        return FontSet(FcFontSetSort(config, &from, 1, wanted.get(), FcFalse, nullptr, &result));
    }
    // Counts files and not faces: only the file is asked for, and equal answers are listed once.
    int count(const Pattern& wanted) const {
        FcFontSet* from = set_.get();
        const ObjectSet files(FcObjectSetBuild(FC_FILE, nullptr));
        const FontSet alike(FcFontSetList(config, &from, 1, wanted.get(), files.get()));
        return alike ? alike->nfont : 0;
    }

    FcConfig* const config;

private:
    // Outlives the destructor's call on the configuration, which is fine as its patterns have
    // references of their own.
    const FontSet set_;
};

std::shared_ptr<const FontCollection> installed_fonts() {
    // Null stands for the current configuration; the call adds the reference that the collection
    // will drop.
    static const auto fonts = std::make_shared<const FontCollection>(FcConfigReference(nullptr));
    return fonts;
}

std::shared_ptr<const FontCollection> fonts_in_folder(const std::filesystem::path& folder) {
    // A new configuration has no fonts and no rules, so only the files of the folder can answer. A
    // folder that can't be opened leaves the collection empty instead of throwing.
    FcConfig* config = FcConfigCreate();
    std::error_code error;
    for (const auto& entry : std::filesystem::directory_iterator(folder, error))
        FcConfigAppFontAddFile(config, reinterpret_cast<const FcChar8*>(entry.path().c_str()));
    return std::make_shared<const FontCollection>(config);
}

namespace {

const FcChar8* fc(const std::string& text) { return reinterpret_cast<const FcChar8*>(text.c_str()); }

// Families count in their order, the most wanted first; empty names are skipped.
Pattern request(const FontCollection& fonts, const FontKey& key, const std::vector<std::string>& families,
                const std::string& language = {}) {
    Pattern pattern(FcPatternCreate());
    for (const std::string& family : families)
        if (!family.empty()) FcPatternAddString(pattern.get(), FC_FAMILY, fc(family));
    // Keys have the weights of OpenType, and Fontconfig has its own scale: 400 becomes 80, and 700
    // becomes 200.
    FcPatternAddDouble(pattern.get(), FC_WEIGHT, FcWeightFromOpenTypeDouble(std::clamp<int>(key.weight, 1, 1000)));
    FcPatternAddDouble(pattern.get(), FC_WIDTH, std::clamp<int>(key.width, 50, 200));
    FcPatternAddInteger(pattern.get(), FC_SLANT, key.italic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
    FcPatternAddBool(pattern.get(), FC_SCALABLE, FcTrue);
    // Lets fixed and variable fonts compete; otherwise one kind would be shut out.
    FcPatternAddBool(pattern.get(), FC_VARIABLE, FcDontCare);
    if (!language.empty()) FcPatternAddString(pattern.get(), FC_LANG, fc(language));
    // Matching needs both steps in this order: the rules of the configuration see what was asked
    // for, then defaults fill what is still open.
    FcConfigSubstitute(fonts.config, pattern.get(), FcMatchPattern);
    FcDefaultSubstitute(pattern.get());
    return pattern;
}

std::vector<FontAxis> parse_axes(std::string_view settings) {  // such as "wght=600,wdth=90"
    std::vector<FontAxis> axes;
    while (!settings.empty()) {
        // The last setting has no comma and ends with the text. In the example the first ends at
        // 8, and 9 characters are removed with the comma. A setting that can't be parsed is
        // skipped.
        std::size_t end = std::min(settings.find(','), settings.size());
        hb_variation_t axis;
        // Fontconfig takes all text for 12 points large: letters keep the font's usual shapes instead.
        if (hb_variation_from_string(settings.data(), static_cast<int>(end), &axis) && axis.tag != font_tag("opsz"))
            axes.push_back({axis.tag, axis.value});
        settings.remove_prefix(std::min(end + 1, settings.size()));
    }
    return axes;
}

// The font of a prepared pattern. None when it can't be used.
Font open(const FcPattern* match) {
    // These strings belong to the pattern, so what is needed has to be copied before it goes.
    FcChar8 *file = nullptr, *family = nullptr, *axes = nullptr;
    if (FcPatternGetString(match, FC_FILE, 0, &file)) return nullptr;

    FontSource source{.file = reinterpret_cast<const char*>(file)};
    int index = 0;
    FcPatternGetInteger(match, FC_INDEX, 0, &index);
    // One number holds both: 0x20001 is face 1 in the file and named instance 2. Instance 0 means
    // none, as open_font expects.
    source.face = index & 0xffff;
    source.named_instance = index >> 16 & 0x7fff;
    if (!FcPatternGetString(match, FC_FONT_VARIATIONS, 0, &axes))
        source.axes = parse_axes(reinterpret_cast<char*>(axes));
    FcBool bold = FcFalse;
    source.bold = !FcPatternGetBool(match, FC_EMBOLDEN, 0, &bold) && bold;
    FcMatrix* matrix = nullptr;  // also scales bitmap fonts: only its slant is for us
    // Dividing takes the scale out again: with xy 0.4 and yy 2 the slant is 0.2. A yy of zero
    // would have no answer.
    if (!FcPatternGetMatrix(match, FC_MATRIX, 0, &matrix) && matrix->yy)
        source.slant = static_cast<float>(matrix->xy / matrix->yy);
    FcPatternGetString(match, FC_FAMILY, 0, &family);
    return open_font(source, family ? reinterpret_cast<const char*>(family) : "");
}

// All fonts, the best answer first.
struct Sorted {
    // Must stand before the set, which is sorted by this member after the parameter has been moved
    // into it.
    Pattern wanted;
    FontSet set;

    Sorted(const FontCollection& fonts, Pattern pattern) : wanted(std::move(pattern)), set(fonts.sorted(wanted)) {}

    // The fonts must be the collection that the list was sorted from. Accept sees the plain
    // pattern, so only accepted fonts cost the work of preparing and opening; one that fails to
    // open makes way for the next.
    template <class Accept>
    Font first(const FontCollection& fonts, Accept&& accept) const {
        for (int i = 0; set && i < set->nfont; ++i) {
            if (!accept(set->fonts[i])) continue;
            Pattern prepared(FcFontRenderPrepare(fonts.config, wanted.get(), set->fonts[i]));
            if (Font font = prepared ? open(prepared.get()) : nullptr) return font;
        }
        return nullptr;
    }
};

// For missing families. Named outright, since Fontconfig alone answers with whatever it likes best.
const char* stand_in(std::string_view family) {
    const std::string kind = lower_case(family);
    if (kind == "monospace") return "Liberation Mono";
    if (kind == "serif") return "Liberation Serif";
    return "Liberation Sans";
}

std::string face_name(const FontKey& key) {
    constexpr const char* weights[] = {
        "Thin", "ExtraLight", "Light", "Regular", "Medium", "SemiBold", "Bold", "ExtraBold", "Black"};
    // Rounds to the nearest hundred: 449 is Regular and 450 is Medium. The clamp keeps the ends in
    // the table, so 1 is Thin and 1000 is Black.
    const std::string weight = weights[std::clamp((key.weight + 50) / 100, 1, 9) - 1];
    if (!key.italic) return weight;
    return weight == "Regular" ? "Italic" : weight + " Italic";
}

bool covers(const FcPattern* font, char32_t character) {
    FcCharSet* characters = nullptr;
    return !FcPatternGetCharSet(font, FC_CHARSET, 0, &characters) && FcCharSetHasChar(characters, character);
}

// Common and inherited are the two lowest codes, and errors are negative, so one comparison
// excludes them all.
bool is_real(UScriptCode script) { return script > USCRIPT_INHERITED && script != USCRIPT_UNKNOWN; }

// The language that decides which font shows a script best, such as "zh-CN": the text's own where it is written so.
std::string language_for(UScriptCode script, const std::string& language) {
    UErrorCode error = U_ZERO_ERROR;
    UScriptCode written[8];
    // A language may have several scripts: "ja" has Han beside its two kana, so Han in Japanese
    // text keeps Japanese shapes.
    int count = language.empty() ? 0 : uscript_getCode(language.c_str(), written, 8, &error);
    bool own = U_SUCCESS(error) && std::find(written, written + count, script) != written + count;
    if (!own && !is_real(script)) return {};
    // Without a fitting language the script has to suggest one: Han in English text asks for
    // "und_Hani", and its likely country makes that "zh-CN".
    std::string name = own ? language : std::string("und_") + uscript_getShortName(script);

    char likely[ULOC_FULLNAME_CAPACITY], code[ULOC_LANG_CAPACITY], country[ULOC_COUNTRY_CAPACITY];
    // A failure above must not linger: ICU functions do nothing once an error is set. That also
    // lets one check at the end cover all three calls.
    error = U_ZERO_ERROR;
    uloc_addLikelySubtags(name.c_str(), likely, sizeof likely, &error);
    uloc_getLanguage(likely, code, sizeof code, &error);
    uloc_getCountry(likely, country, sizeof country, &error);
    return U_SUCCESS(error) ? fmt::format("{}-{}", code, country) : "";
}

// Families that are made for one script are named after it, and look better than those that have it too.
std::string family_for(UScriptCode script) {
    if (!is_real(script)) return {};
    std::string family = std::string("Noto Sans ") + uscript_getName(script);
    // ICU writes names such as "Old_Italic", while families have spaces.
    std::ranges::replace(family, '_', ' ');
    return family;
}

// Multiplying before each addition makes the order count, so that swapped weight and width give
// different sums.
template <class... Parts>
std::size_t hash_of(const Parts&... parts) {
    std::size_t hash = 0;
    ((hash = hash * 0x9e3779b97f4a7c15 + std::hash<Parts>()(parts)), ...);
    return hash;
}

// The family of the FontKey is missing because font_covering doesn't use it: the answer depends on
// the character's script, the language and the style.
struct CharFontKey {
    std::string language;
    char32_t character;
    std::uint16_t weight, width;
    bool emoji, italic;

    bool operator==(const CharFontKey&) const = default;
};

struct Hash {
    std::size_t operator()(const FontKey& key) const { return hash_of(key.family, key.weight, key.width, key.italic); }
    std::size_t operator()(const CharFontKey& key) const {
        return hash_of(key.language, key.character, key.weight, key.width, key.emoji, key.italic);
    }
};

}  // namespace

// Has no lock. text_layout_context() gives each thread a context of its own.
struct TextLayoutContext::Memory {
    std::shared_ptr<const FontCollection> fonts;
    // Null answers are kept too, here and in the next map, so a failed search isn't repeated.
    std::unordered_map<FontKey, Font, Hash> font_cache;
    std::unordered_map<CharFontKey, Font, Hash> char_font_cache;
    // Sorting all fonts is the costly part, so characters that lead to the same request share a
    // list.
    std::unordered_map<std::string, Sorted> fallback_lists;
};

TextLayoutContext::TextLayoutContext(std::shared_ptr<const FontCollection> fonts)
    : memory_(new Memory{std::move(fonts), {}, {}, {}}) {}
TextLayoutContext::~TextLayoutContext() = default;

TextLayoutContext& text_layout_context() {
    thread_local TextLayoutContext context;
    return context;
}

Font TextLayoutContext::font_for(const FontKey& key) {
    // Puts null in first and fills it in at the end. The iterator stays valid since nothing else
    // is inserted into this map meanwhile.
    auto [known, is_new] = memory_->font_cache.try_emplace(key);
    if (!is_new) return known->second;

    const FontCollection& fonts = *memory_->fonts;
    Pattern wanted = request(fonts, key, {key.family, stand_in(key.family)});
    const Pattern match = fonts.match(wanted);
    Font font = match ? open(match.get()) : nullptr;
    // When the best answer won't open, the whole collection is tried in order. Null remains only
    // if none opens.
    if (!font) font = Sorted(fonts, request(fonts, key, {"Liberation Sans"})).first(fonts, [](auto) { return true; });
    return known->second = font;
}

Font TextLayoutContext::font_covering(const FontKey& key, std::string_view language, char32_t character, bool emoji) {
    CharFontKey wanted{std::string(language), character, key.weight, key.width, emoji, key.italic};
    auto [known, is_new] = memory_->char_font_cache.try_emplace(wanted);
    if (!is_new) return known->second;

    UErrorCode error = U_ZERO_ERROR;
    // Emoji have no script to go by; their families are named outright instead.
    UScriptCode script = emoji ? USCRIPT_COMMON : uscript_getScript(character, &error);
    const FontCollection& fonts = *memory_->fonts;
    // These draw emoji with outlines.
    std::vector<std::string> families{"Noto Emoji", "Symbola"};
    if (!emoji) families = {family_for(script), "Liberation Sans"};
    std::string spoken = emoji ? "" : language_for(script, wanted.language);
    // Has to name all that shapes the request, or different requests would share a list. A Greek
    // letter in English text gives "Noto Sans Greek/el-GR/400/100/false". The second family
    // follows from the first and can stay out.
    std::string list_name = fmt::format("{}/{}/{}/{}/{}", families[0], spoken, key.weight, key.width, key.italic);
    auto list = memory_->fallback_lists.find(list_name);
    if (list == memory_->fallback_lists.end())
        list = memory_->fallback_lists.emplace(list_name, Sorted(fonts, request(fonts, key, families, spoken))).first;
    // The list is only sorted by language and style, so each font still has to prove that it has
    // the character.
    return known->second = list->second.first(fonts, [&](const FcPattern* font) { return covers(font, character); });
}

std::optional<FontName> font_of_postscript_name(const std::string& name) {
    // Built once for the process. The patterns stay valid because installed_fonts() keeps its
    // collection.
    static const auto known = [] {
        std::unordered_map<std::string, const FcPattern*> fonts;
        for (const FcPattern* font : installed_fonts()->fonts()) {
            FcChar8* own_name = nullptr;
            if (!FcPatternGetString(font, FC_POSTSCRIPT_NAME, 0, &own_name))
                fonts.try_emplace(reinterpret_cast<char*>(own_name), font);
        }
        // Office programs take the full name of an OpenType font and drop its spaces: "InterSemiBold".
        for (const FcPattern* font : installed_fonts()->fonts()) {
            FcChar8* full_name = nullptr;
            for (int i = 0; !FcPatternGetString(font, FC_FULLNAME, i, &full_name); ++i) {
                std::string joined = reinterpret_cast<char*>(full_name);
                std::erase(joined, ' ');
                fonts.try_emplace(std::move(joined), font);
            }
        }
        return fonts;
    }();
    const auto found = known.find(name);
    if (found == known.end()) return {};
    const FcPattern* font = found->second;
    FcChar8 *file = nullptr, *family = nullptr;
    // The getters leave these as they are when a property is missing.
    int slant = FC_SLANT_ROMAN;
    double weight = FC_WEIGHT_REGULAR, width = FC_WIDTH_NORMAL;
    FcPatternGetString(font, FC_FILE, 0, &file);
    FcPatternGetInteger(font, FC_SLANT, 0, &slant);
    FcPatternGetDouble(font, FC_WEIGHT, 0, &weight);
    FcPatternGetDouble(font, FC_WIDTH, 0, &width);
    // Back to the scale of OpenType, where 200 becomes 700; adding a half rounds instead of
    // cutting off.
    FontKey key{.weight = static_cast<std::uint16_t>(FcWeightToOpenTypeDouble(weight) + 0.5),
                .italic = slant != FC_SLANT_ROMAN};
    // The first of its families may have such a face for each size.
    for (int i = 0; !FcPatternGetString(font, FC_FAMILY, i, &family); ++i) {
        const Pattern wanted(FcPatternBuild(
            nullptr, FC_FAMILY, FcTypeString, family, FC_WEIGHT, FcTypeDouble, weight, FC_SLANT, FcTypeInteger, slant,
            FC_WIDTH, FcTypeDouble, width, nullptr));
        // Several files with the same family, weight, slant and width can't be told apart by a
        // key, so the next family name is tried.
        if (installed_fonts()->count(wanted) > 1) continue;
        key.family = reinterpret_cast<char*>(family);
        const Font answer = text_layout_context().font_for(key);
        if (answer && answer->source.file == reinterpret_cast<char*>(file)) return FontName{key.family, face_name(key)};
    }
    return {};
}

bool has_font_family(const std::string& family) {
    constexpr std::string_view kinds[] = {
        "sans-serif", "serif", "monospace", "cursive", "fantasy", "system-ui", "sans"};
    if (std::ranges::count(kinds, lower_case(family))) return true;  // any font of that kind will do
    thread_local std::unordered_map<std::string, bool> answers;
    const auto [known, is_new] = answers.try_emplace(family);
    if (!is_new) return known->second;
    // Others stand in for what is missing: each time the one that is named last.
    const auto answer = [&](const char* otherwise) {
        const FontCollection& fonts = *installed_fonts();
        const Pattern wanted = request(fonts, {}, {family, otherwise});
        const Pattern match = fonts.match(wanted);
        FcChar8* file = nullptr;
        if (match) FcPatternGetString(match.get(), FC_FILE, 0, &file);
        return std::string(file ? reinterpret_cast<char*>(file) : "");
    };
    return known->second = answer(stand_in("serif")) == answer(stand_in("monospace"));
}

std::vector<std::string> font_family_names(const FontCollection& fonts) {
    // The many faces of a family give its name once.
    std::set<std::string> names;
    for (const FcPattern* font : fonts.fonts()) {
        // Faces beside Regular and Bold have a second one, such as "Inter Black"; others are translations.
        FcChar8 *family = nullptr, *language = nullptr;
        for (int i = 0; !FcPatternGetString(font, FC_FAMILY, i, &family); ++i)
            if (i == 0 || (!FcPatternGetString(font, FC_FAMILYLANG, i, &language) &&
                           std::string_view(reinterpret_cast<char*>(language)) == "en"))
                names.insert(reinterpret_cast<char*>(family));
    }
    std::vector<std::string> sorted(names.begin(), names.end());
    // Puts small and capital letters together. Names that differ only in case keep the order that
    // the set gave them, so the result is the same each time.
    std::ranges::stable_sort(sorted, {}, [](const std::string& name) { return lower_case(name); });
    return sorted;
}
