// The colors of PDF files: numbers whose meaning depends on their space.
#pragma once

#include "formats/pdf/function.h"
#include "raster/color.h"

// Grey, red green blue, or inks, by how many numbers there are. Others are a middle grey.
Color pdf_color(std::span<const double> numbers);

// Spot inks have numbers of their own, and a function that tells how they look on a screen.
class PdfSpotInks {
public:
    // Null for all other spaces.
    static std::shared_ptr<const PdfSpotInks> load(PdfFile& file, const PdfObject& space);

    Color color(std::span<const double> amounts) const;
    std::size_t inks() const { return inks_; }
    Color full() const { return color(std::vector<double>(inks_, 1.0)); }

private:
    std::size_t inks_ = 1;
    bool gives_lab_ = false;
    PdfFunction look_;
};
