// Positions of a geographic coordinate system in the usual notations.

#include "projection/notations/Notations.h"
#include "spatialref/systems/GeodeticFrame.h"
#include "spatialref/systems/GeographicCoordinateSystem.h"

namespace ZEPH {

using projection::Corner;
using projection::Hemisphere;
using projection::Notations;

// USNG is a notation of its own. The others differ in the letters of the grid and in the zone of the 180th meridian.
static uint32_t MgrsMode(MgrsFormat format) {
    // LettersOfSpheroid falls to the default and sets no flag. Usng would as well, but FromMGRS
    // and ToMGRS send it elsewhere before they ask for a mode.
    switch (format) {
        case MgrsFormat::NewLetters: return projection::kNewLetters;
        case MgrsFormat::OldLetters: return projection::kOldLetters;
        case MgrsFormat::NewLettersZone1: return projection::kNewLetters | projection::kMeridian180InZone1;
        case MgrsFormat::OldLettersZone1: return projection::kOldLetters | projection::kMeridian180InZone1;
        default: return 0;
    }
}

// The letter behind a zone can be read in two ways: the S in 18S is either the southern hemisphere
// or the band from 32 to 40 degrees north. Writer and reader must therefore be given the same
// choice.
static Hemisphere HemisphereOf(UtmLetter letter) {
    return letter == UtmLetter::Hemisphere ? Hemisphere::NorthOrSouth : Hemisphere::FromBand;
}

// Shared path of the methods that write. The caller's convert gets a Notations made for this
// system and returns the text, or an empty string when the position cannot be written. The output
// is assigned on success alone, so a failed call leaves it as it was.
template <class Convert>
static HRESULT ToText(const projection::GeogCS& system, BSTR* text, uint16_t complaint, const Convert& convert) {
    if (!text) return E_POINTER;
    return AtBoundary([&] {
        const std::string written = convert(Notations(system));
        // Each method passes a complaint number of its own, so the posted error tells which
        // conversion failed.
        if (written.empty()) {
            return PostError(GeographicCoordinateSystem::kClass, IGeographicCoordinateSystemImpl::Id,
                             GeneralFailure(complaint));
        }
        *text = NewText(ToUtf16(written));
        return S_OK;
    });
}

// Shared path of the methods that read, and the reverse of ToText: convert turns UTF-8 text into a
// point or nothing. The left end of the system's longitudes comes in as an argument because the
// definition alone does not hold it.
template <class Convert>
static HRESULT FromText(const projection::GeogCS& system, double left, const char16_t* text, double* x, double* y,
                        uint16_t complaint, const Convert& convert) {
    if (!text || !x || !y) return E_POINTER;
    return AtBoundary([&] {
        const std::optional<WKSPoint> point = convert(Notations(system), ToUtf8(text));
        // Two failures share one answer: the text could not be read, or it was read but gave an x
        // that is no number.
        if (!point || !HasValue(point->x)) {  // an undefined system has no angles to count in
            return PostError(GeographicCoordinateSystem::kClass, IGeographicCoordinateSystemImpl::Id,
                             GeneralFailure(complaint));
        }
        // A longitude is moved by whole circles until it lies in the system's range: with a left
        // end of 0, -77 degrees become 283. Both outputs are written after this step, so they keep
        // their old values on failure.
        const WKSPoint inRange = GeodeticFrame(system, left).InRange(*point);  // notations count from -180
        *x = inRange.x;
        *y = inRange.y;
        return S_OK;
    });
}

HRESULT GeographicCoordinateSystem::FromMGRS(const char16_t* text, MgrsFormat format, double* x, double* y) {
    // The detour comes first, so a bad USNG text is reported with the number of FromUSNG, 507, and
    // not with 486.
    if (format == MgrsFormat::Usng) return FromUSNG(text, x, y);
    return FromText(Current(), Longitudes().left, text, x, y, 486,
                    [&](const Notations& notations, const std::string& given) {
                        return notations.FromMgrs(given, MgrsMode(format));
                    });
}

HRESULT GeographicCoordinateSystem::ToMGRS(double x, double y, int32_t precision, VARIANT_BOOL round, MgrsFormat format,
                                           BSTR* text) {
    // This way USNG is written without spaces. A caller who wants them has to use ToUSNG itself.
    if (format == MgrsFormat::Usng) return ToUSNG(x, y, precision, round, VARIANT_FALSE, text);
    return ToText(Current(), text, 460, [&](const Notations& notations) {
        return notations.ToMgrs({x, y}, precision, round, false, MgrsMode(format));
    });
}

HRESULT GeographicCoordinateSystem::ToUSNG(double x, double y, int32_t precision, VARIANT_BOOL round,
                                           VARIANT_BOOL spaces, BSTR* text) {
    return ToText(Current(), text, 509, [&](const Notations& notations) {
        return notations.ToUsng({x, y}, precision, round, spaces);
    });
}

HRESULT GeographicCoordinateSystem::ToUTM(double x, double y, UtmLetter letter, BSTR* text) {
    return ToText(Current(), text, 510, [&](const Notations& notations) {
        // There is no precision to choose here, just the meaning of the letter, which FromUTM has
        // to be told again to find the same place.
        return notations.ToUtm({x, y}, HemisphereOf(letter));
    });
}

// GARS names a cell and not a point, so there is nothing to round, and reading the name back gives
// a point of the cell instead of x and y.
HRESULT GeographicCoordinateSystem::ToGARS(double x, double y, BSTR* text) {
    return ToText(Current(), text, 511, [&](const Notations& notations) { return notations.ToGars({x, y}); });
}

HRESULT GeographicCoordinateSystem::ToGEOREF(double x, double y, int32_t precision, VARIANT_BOOL round, BSTR* text) {
    return ToText(Current(), text, 512, [&](const Notations& notations) {
        return notations.ToGeoref({x, y}, precision, round);
    });
}

// The three notations in degrees differ in how they split the fraction: 38.8895 is 38 degrees
// 53.37 minutes, or 38 degrees 53 minutes 22.2 seconds.
HRESULT GeographicCoordinateSystem::ToDD(double x, double y, int32_t precision, BSTR* text) {
    return ToText(Current(), text, 513, [&](const Notations& notations) {
        return notations.ToDegrees({x, y}, precision);
    });
}

HRESULT GeographicCoordinateSystem::ToDDM(double x, double y, int32_t precision, BSTR* text) {
    return ToText(Current(), text, 514, [&](const Notations& notations) {
        return notations.ToMinutes({x, y}, precision);
    });
}

HRESULT GeographicCoordinateSystem::ToDMS(double x, double y, int32_t precision, BSTR* text) {
    return ToText(Current(), text, 516, [&](const Notations& notations) {
        return notations.ToSeconds({x, y}, precision);
    });
}

HRESULT GeographicCoordinateSystem::FromUSNG(const char16_t* text, double* x, double* y) {
    return FromText(Current(), Longitudes().left, text, x, y, 507,
                    [](const Notations& notations, const std::string& given) { return notations.FromUsng(given); });
}

HRESULT GeographicCoordinateSystem::FromUTM(const char16_t* text, UtmLetter letter, double* x, double* y) {
    return FromText(Current(), Longitudes().left, text, x, y, 508,
                    [&](const Notations& notations, const std::string& given) {
                        // With the wrong letter a text can still be readable and yet name a place
                        // in the other hemisphere, so the choice comes from the caller and is not
                        // guessed from the text.
                        return notations.FromUtm(given, HemisphereOf(letter));
                    });
}

HRESULT GeographicCoordinateSystem::FromGARS(const char16_t* text, GarsCorner corner, double* x, double* y) {
    return FromText(
        Current(), Longitudes().left, text, x, y, 515, [&](const Notations& notations, const std::string& given) {
            // A value other than Center counts as the lower left corner. In a cell of five minutes
            // the two points lie 2.5 minutes apart in both directions.
            return notations.FromGars(given, corner == GarsCorner::Center ? Corner::Centre : Corner::LowerLeft);
        });
}

HRESULT GeographicCoordinateSystem::FromGEOREF(const char16_t* text, double* x, double* y) {
    return FromText(Current(), Longitudes().left, text, x, y, 517,
                    [](const Notations& notations, const std::string& given) { return notations.FromGeoref(given); });
}

HRESULT GeographicCoordinateSystem::FromDD(const char16_t* text, double* x, double* y) {
    // Signs and letters for the hemisphere end up in the same range: 170 degrees west is -170 for
    // a left end of -180, and 190 for a left end of 0.
    return FromText(Current(), Longitudes().left, text, x, y, 518,
                    [](const Notations& notations, const std::string& given) { return notations.FromDegrees(given); });
}

HRESULT GeographicCoordinateSystem::FromDDM(const char16_t* text, double* x, double* y) {
    return FromText(Current(), Longitudes().left, text, x, y, 519,
                    [](const Notations& notations, const std::string& given) { return notations.FromMinutes(given); });
}

HRESULT GeographicCoordinateSystem::FromDMS(const char16_t* text, double* x, double* y) {
    return FromText(Current(), Longitudes().left, text, x, y, 520,
                    [](const Notations& notations, const std::string& given) { return notations.FromSeconds(given); });
}

}  // namespace ZEPH
