// Damages files at random and reads them. Whatever a file holds, reading it must end soon, and never end the program.
#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <random>

#include "base/read_file.h"
#include "base/save_file.h"
#include "document/clip.h"
#include "effects/expand.h"
#include "formats/formats.h"
#include "gui/platform/headless.h"
#include "package/journal.h"
#include "package/zip.h"
#include "pictures/decode.h"
#include "pictures/decode_raster.h"
#include "player.h"
#include "render/region.h"

namespace fs = std::filesystem;

namespace {

// 64 MiB, the limit given to read_file.
constexpr std::size_t most_bytes = 64 << 20;

// The source of each random choice in a round. A round gets a new one from its seed, so the same
// seed with the same folder picks the same file and damages it alike.
class Vandal {
public:
    explicit Vandal(unsigned seed) : random(seed) {}

    // Gives 0 to end - 1, and 0 for an end of 0, where there is nothing to index.
    std::size_t below(std::size_t end) {
        return end ? std::uniform_int_distribution<std::size_t>(0, end - 1)(random) : 0;
    }

    void damage(std::string& bytes) {
        // One to four changes, one upon the other. A cut at 0 empties the bytes and ends the loop,
        // as no position is left.
        for (std::size_t times = 1 + below(4); times > 0 && !bytes.empty(); --times) {
            // At most 199 bytes, and never past the end. A length of 0 changes nothing.
            const std::size_t at = below(bytes.size()), length = below(std::min<std::size_t>(bytes.size() - at, 200));
            switch (below(6)) {
                case 0: bytes[at] = char(below(256)); break;
                case 1: bytes.erase(at, length); break;
                case 2: bytes.insert(below(bytes.size()), bytes.substr(at, length)); break;
                case 3: bytes.resize(at); break;
                // Takes 4 and 5, so numbers are hit twice as often as by any other change.
                default: replace_number(bytes, at);
            }
        }
    }

private:
    // Swaps the first run of digits and points at or after from: in width="12.5" the 12.5 may
    // become 1e308. A sign before it stays, so -12 can turn into --1, and a start within a number
    // changes only its rest. Without a digit ahead, nothing happens.
    void replace_number(std::string& bytes, std::size_t from) {
        constexpr const char* odd[] = {
            "0", "-1", "1e308", "-1e-308", "4294967296", "99999999999999999999", "nan", "0.5"};
        const std::size_t at = bytes.find_first_of("0123456789", from);
        if (at == bytes.npos) return;
        const std::size_t end = std::min(bytes.find_first_not_of("0123456789.", at), bytes.size());
        bytes.replace(at, end - at, odd[below(std::size(odd))]);
    }

    std::mt19937 random;
};

// As people see it, but small.
void show(const Document& drawing) {
    // The deadline bounds the effects, which damaged values could make endless.
    const Document plain =
        expand_effects(drawing, {.until = std::chrono::steady_clock::now() + std::chrono::seconds(2)});
    for (const Artboard& artboard : plain.artboards) {
        // The longer side gets at most 200 pixels: 1000 by 500 is drawn at 0.2, while small
        // artboards are not enlarged. One without extent is skipped.
        const double side = std::max(std::abs(artboard.rect.width()), std::abs(artboard.rect.height()));
        if (side > 0) (void)render_region(plain, artboard.rect, std::min(1.0, 200 / side), {});
    }
}

// Tries the decoders whatever the bytes look like. Where no kind is recognized, TGA is taken, a
// format that has no signature at its start.
void show_picture(const std::string& bytes) {
    (void)decode_image(bytes);
    (void)decode_image(bytes, 3);
    (void)decode_raster(bytes, raster_kind(bytes).value_or(RasterKind::tga));
}

// Damaged as a whole, an archive would fail at its checksums.
Result<void> damage_entry(Vandal& vandal, const fs::path& from, const fs::path& to) {
    auto file = InputFile::open(from);
    if (!file) return fail(file.error());
    const auto archive = ZipReader::open(std::move(*file));
    if (!archive) return fail(archive.error());
    std::string packed;
    ZipWriter writer([&](std::string_view bytes) -> Result<void> {
        packed += bytes;
        return {};
    });
    // One of the first three entries. An empty archive gives 0, which is not used, as the loop
    // below does not run.
    const std::size_t chosen = vandal.below(std::min<std::size_t>(archive->entries().size(), 3));
    for (const ZipEntry& entry : archive->entries()) {
        auto bytes = archive->read(entry);
        if (!bytes) return fail(bytes.error());
        if (&entry == &archive->entries()[chosen]) vandal.damage(*bytes);
        // Packs the damaged bytes anew, so the checksum fits them and the damage gets through to
        // the reader of the entry.
        if (auto added = writer.add(entry.name, *bytes, entry.method); !added) return added;
    }
    if (auto done = writer.finish(); !done) return done;
    return write_file_replacing(to, packed);
}

Result<void> damage_file(Vandal& vandal, const fs::path& from, const fs::path& to) {
    // Three of four times, one entry of an own file is damaged; otherwise the whole file, which
    // tries the archive reader itself.
    if (is_own_file(from) && vandal.below(4)) return damage_entry(vandal, from, to);
    auto bytes = read_file(from, most_bytes);
    if (!bytes) return fail(bytes.error());
    vandal.damage(*bytes);
    return write_file_replacing(to, *bytes);
}

// Kept for a crash, damaged, and recovered.
void recover_damaged(Vandal& vandal, const DocumentTab& drawing, const fs::path& session) {
    const auto journal = DocumentJournal::open(session, 1);
    // Writes the state undamaged, so that the damage below is done to a real journal. If this
    // fails, the round goes on without it.
    if (!journal || !(*journal)->write(write_document_json(drawing.history.state(), {}), 1, journal_info(drawing)))
        return;
    const fs::path state = session / "1.journal" / "state.json";
    auto text = read_file(state, most_bytes);
    if (!text) return;
    vandal.damage(*text);
    (void)write_file_replacing(state, *text);
    if (auto contents = read_journal(session / "1.journal"))
        if (const auto recovered = document_from_package(std::move(*contents), ""))
            show(recovered->history.state().drawing);
}

void paste_damaged(Vandal& vandal, const DocumentState& state, Player& player) {
    // Takes along the assets, symbols and patterns, which the objects name by key or id.
    Clip clip{.assets = *state.drawing.assets, .symbols = state.drawing.symbols, .patterns = state.drawing.patterns};
    for (const Shared<Node>& layer : state.drawing.layers)
        if (const Nodes* objects = children(*layer))
            for (const Shared<Node>& object : *objects) clip.nodes.push_back(object);
    std::string text = json::write(clip);
    vandal.damage(text);
    // Goes through the clipboard and the editor's own command, so that pasting is tried as a user
    // meets it.
    player.stage().platform().clipboard().write({{.mime = "application/x-vorm-clip+json", .bytes = text}}, {});
    player.step("run vector::Paste");
    player.step("run vector::FitAll");
    // A paste that was refused leaves the history at 0. Undoing the others brings back the empty
    // document for the next round.
    if (player.editor().document()->history.current != 0) player.step("run vector::Undo");
}

Result<void> damage(const Arguments& arguments) {
    std::vector<fs::path> files;
    for (const auto& entry : fs::recursive_directory_iterator(arguments.words[0]))
        if (entry.is_regular_file()) files.push_back(entry.path());
    // The order of a directory walk is not fixed, and a seed picks its file by index.
    std::ranges::sort(files);
    if (files.empty()) return fail("The folder holds no file.");

    // One editor serves all rounds; opening one for each would cost time.
    Player player(arguments);
    player.step("run vector::NewDocument");
    player.step("key enter");
    const TemporaryFolder folder;
    const auto first = unsigned(arguments.option("--seed", 1)), rounds = unsigned(arguments.option("--rounds", 1000));
    unsigned opened = 0;
    // Compares with != so that the count also holds where the seeds wrap around.
    for (unsigned seed = first; seed != first + rounds; ++seed) {
        Vandal vandal(seed);
        const fs::path& from = files[vandal.below(files.size())];
        fmt::print("{} {}\n", seed, from.string());
        std::fflush(stdout);  // before it ends the program
        const auto start = std::chrono::steady_clock::now();
        // Damage is written to this folder, and the files of the given one are only read.
        const fs::path to = folder.path / ("damaged" + from.extension().string());
        if (auto written = damage_file(vandal, from, to); !written) return written;
        // What still opens is drawn, and what does not is tried as a picture.
        if (const auto drawing = open_document_file(to)) {
            ++opened;
            show(drawing->history.state().drawing);
        } else if (const auto bytes = read_file(to, most_bytes)) {
            show_picture(*bytes);
        }
        // One round in four also opens the undamaged file, for recovery and pasting. The empty
        // failure stands for the other three.
        if (const auto whole = vandal.below(4) ? fail("") : open_document_file(from)) {
            recover_damaged(vandal, *whole, folder.path);
            paste_damaged(vandal, whole->history.state(), player);
        }
        const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
        // A slow round is only noted, with a # to tell it from the lines with seeds.
        if (time.count() > 5) fmt::print("# took {:.0f} seconds\n", time.count());
    }
    fmt::print(stderr, "{} of {} files still opened.\n", opened, rounds);
    return {};
}

}  // namespace

const Command damage_command{
    "damage", "FOLDER [--rounds N] [--seed N]",
    "damages files of the folder at random, and opens, recovers and pastes them; prints each seed before it", 1,
    damage};
