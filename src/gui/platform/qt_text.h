// Texts and paths as Qt has them.
#pragma once

#include <QFile>
#include <QString>
#include <filesystem>
#include <string_view>

namespace gui {

inline QString qt(std::string_view text) { return QString::fromUtf8(text.data(), static_cast<qsizetype>(text.size())); }
inline std::filesystem::path path(const QString& file) { return QFile::encodeName(file).toStdString(); }

}  // namespace gui
