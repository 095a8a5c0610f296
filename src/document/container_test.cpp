#include "document/container.h"

#include <gtest/gtest.h>

namespace {

template <class T>
std::string again(const std::string& text, const json::Form& form) {
    const auto value = json::read<T>(text, form);
    return value ? json::write(*value, form) : value.error().message;
}

const std::string drawing = R"("drawing":{"version":1,"artboards":[],"layers":[],"next_id":1})";

TEST(Container, HoldsADrawingWithAllThatBelongsToIt) {
    const std::string settings =
        R"("settings":{"units":"pixels","grid":72.0,"subdivisions":8,"guides":[],"guides_locked":false})";
    EXPECT_EQ(again<DocumentJson>("{" + drawing + "}", json::native),
              "{" + drawing + "," + settings + R"(,"swatches":[],"assets":{}})");

    const std::string chunk(64, 'a');
    EXPECT_EQ(
        again<DocumentJson>(
            R"({"z":1,"assets":{"k":["image/png",")" + chunk + R"("]},)" + drawing +
                R"(,"a":2,"styles":[5,{"name":"s","appearance":{}},{"name":"bad"},)"
                R"({"name":"bad","appearance":{},"effects":null}],)"
                R"("textStyles":[{"id":"","name":"","paragraph":true,)"
                R"("chars":{"family":"Inter","size":12}}]})",
            json::native),
        "{" + drawing + "," + settings + R"(,"swatches":[],"assets":{"k":{"mime":"image/png","chunk":")" + chunk +
            R"("}},"styles":[{"name":"s","appearance":{"items":[]}}],"z":1,"a":2})");

    const struct {
        std::string member, failure;
    } failures[] = {
        {R"("assets":{"k":["image/png",")" + std::string(64, 'A') + R"("]})", "not a chunk id"},
        {R"("styles":null)", "invalid type: null, expected a sequence"},
        {R"("settings":null)", "invalid type: null, expected struct Settings"},
    };
    for (const auto& [member, failure] : failures)
        EXPECT_EQ(again<DocumentJson>("{" + drawing + "," + member + "}", json::native), failure);
    EXPECT_EQ(again<DocumentJson>("{}", json::native), "missing field `drawing`");
}

TEST(Container, ManifestsKeepWhatNewerProgramsWrote) {
    EXPECT_EQ(
        again<PackageManifest>(
            R"({"zz":1,"format":"vector","version":3,"min_reader":2,"app_version":"1.2.1","created":-5,"modified":6,
                      "origin":{"app":"x"},"chunks":{"b":{"size":1,"kind":"png","note":1},"a":{"size":2,"kind":"bin"}},
                      "thumbnail":null})",
            json::compact),
        R"({"format":"vector","version":3,"min_reader":2,"app_version":"1.2.1","created":-5,"modified":6,)"
        R"("parts":{},"chunks":{"a":{"kind":"bin","size":2},"b":{"kind":"png","size":1,"note":1}},)"
        R"("zz":1,"origin":{"app":"x"}})");
    EXPECT_EQ(again<PackageManifest>(R"({"version":2})", json::compact), "missing field `format`");
}

}  // namespace
