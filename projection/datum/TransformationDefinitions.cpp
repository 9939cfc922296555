// Transformations as definitions: from the registry's rows, from texts and from parts.

#include <numbers>

#include "projection/datum/TransformationCatalogue.h"

namespace ZEPH::projection {

namespace {

enum Column { kCode, kName, kSource, kTarget, kMethodCode, kParameters, kGrids, kInterpolation };
enum SpaceColumn { kSpaceGeographic = 4 };
enum CompoundColumn { kCompoundHorizontal = 2, kCompoundVertical };

constexpr int kNad83 = 4269, kNad83Harn = 4152;
// Only withdrawn rows give a difference of scale as a ratio. They mean parts per million, as those that replace them say.
constexpr int kRatio = 9201;
constexpr double kSecondsOfYear = 31556925.445;

// One of the registry's units in ours.
double FactorTo(Quantity quantity, int unit) {
    const double factor = Table::Of(TableFile::Units).Find(unit).Number(3);
    constexpr double arcSecond = std::numbers::pi / 648000;
    switch (quantity) {
        case Quantity::Length: return factor;
        case Quantity::Angle: return factor / arcSecond;
        case Quantity::Scale: return unit == kRatio ? 1 : factor * 1e6;
        case Quantity::Degrees: return factor / (3600 * arcSecond);
        case Quantity::Epoch: return factor / kSecondsOfYear;
        case Quantity::LengthRate: return factor * kSecondsOfYear;
        case Quantity::AngleRate: return factor / arcSecond * kSecondsOfYear;
        case Quantity::ScaleRate: return factor * 1e6 * kSecondsOfYear;
    }
    return kNoValue;
}

// Shifts between systems with heights or in space serve the geographic systems on the same datums.
std::shared_ptr<const GeogCS> GeographicOf(int code) {
    if (auto system = Find(Of<GeogCS>{}, code)) return system;
    if (const Row space = Table::Of(TableFile::Geodetic3DSystems).Find(code)) {
        return Find(Of<GeogCS>{}, space.Integer(kSpaceGeographic));
    }
    const Row compound = Table::Of(TableFile::CompoundSystems).Find(code);
    return compound ? GeographicOf(compound.Integer(kCompoundHorizontal)) : nullptr;
}

void TakeRow(Transformation& t, const Row& row) {
    t.code = row.Integer(kCode);
    t.name = CutName(Identifier(row.Text(kName)), kMaxName);
    // In the registry, the HARN files are one more set for NADCON.
    t.method = FindTransformationMethod(row.Integer(kMethodCode) == 9613 && row.Integer(kTarget) == kNad83Harn
                                            ? kHarnMethod
                                            : row.Integer(kMethodCode));
    if (!t.method) return;
    for (const TransformationParameter& parameter : t.method->parameters) t.values[parameter.index] = 0;
    ListItem item;
    for (std::string_view list = row.Text(kParameters); NextItem(list, item);) {
        const auto parameter =
            std::ranges::find(t.method->parameters, item.code, &TransformationParameter::registryCode);
        if (parameter == t.method->parameters.end()) continue;
        t.values[parameter->index] = WithoutDust(item.Number() * FactorTo(parameter->quantity, item.unit));
    }
    // Ours turns the frame; the registry also has a method that turns the points.
    if (const int code = row.Integer(kMethodCode); code == 1061 || code == 1063) {
        for (double& rotation : std::span(t.values).subspan(kRotationIndex, 3)) rotation = 0 - rotation;
    }
    std::string_view grids = row.Text(kGrids);
    if (!grids.empty()) {
        std::string file(grids.substr(0, grids.find(';')));
        file.erase(0, file.find('=') + 1);
        if (file.ends_with(".las")) file.resize(file.size() - 4);
        t.dataset = std::string(kDatasetPrefix) + file;
    }
}

std::shared_ptr<const GeogTran> GeographicFromRow(const Row& row) {
    auto t = std::make_shared<GeogTran>();
    t->kinds = kGeographicTransformation;
    TakeRow(*t, row);
    if (!t->method || IsVertical(t->method->formula)) return nullptr;
    t->from = GeographicOf(row.Integer(kSource));
    t->to = GeographicOf(row.Integer(kTarget));
    return t->from && t->to ? t : nullptr;
}

std::shared_ptr<const VertTran> VerticalFromRow(const Row& row) {
    auto t = std::make_shared<VertTran>();
    t->kinds = kVerticalTransformation;
    TakeRow(*t, row);
    if (!t->method || !IsVertical(t->method->formula)) return nullptr;
    const int source = row.Integer(kSource), interpolation = row.Integer(kInterpolation);
    t->from = Find(Of<VertCS>{}, Find(Of<GeogCS>{}, source) ? EllipsoidalHeightCode(source) : source);
    const Row compound = Table::Of(TableFile::CompoundSystems).Find(row.Integer(kTarget));
    t->to = Find(Of<VertCS>{}, compound ? compound.Integer(kCompoundVertical) : row.Integer(kTarget));
    t->horizontal = GeographicOf(interpolation ? interpolation : source);
    // The registry leaves open in which system the grids between American levellings take their points: to these, 100
    // metres make no difference.
    if (!t->horizontal && t->method->NeedsPositions()) t->horizontal = Find(Of<GeogCS>{}, kNad83);
    return t->from && t->to ? t : nullptr;
}

// The registry has some transformations twice, with one name and one definition. Both codes then mean the first that
// is still in use, or else the first.
template <class T>
std::shared_ptr<const T> OrTwin(std::shared_ptr<const T> (*make)(const Row&), const Row& row) {
    std::shared_ptr<const T> made = make(row);
    if (!made) return nullptr;
    int best = 0;
    for (const auto& [key, code] : NamesOf(Of<T>{}).Find(NameKey(made->name))) {
        const Row other = Table::Of(TableFile::Transformations).Find(code);
        const std::shared_ptr<const T> twin = code == made->code ? made : make(other);
        if (!twin || !SameBody(*made, *twin, Compare::All)) continue;
        if (!best || !other.IsDeprecated()) best = code;
        if (!other.IsDeprecated()) break;
    }
    return !best || best == made->code ? made : Find(Of<T>{}, best);
}

// The two systems of a text, which must have no third.
template <class T>
bool TakeEnds(std::shared_ptr<const T>& from, std::shared_ptr<const T>& to, const TextNode& text, const char* keyword) {
    std::vector<TextNode> ends = text.Parts();
    std::erase_if(ends, [&](const TextNode& part) { return !part.Is(keyword); });
    if (ends.size() != 2) return false;
    from = Read(Of<T>{}, ends[0]);
    to = Read(Of<T>{}, ends[1]);
    return from && to;
}

// The method of a text with its parameters and the data file's name.
bool TakeText(Transformation& t, const TextNode& text) {
    t.name = CutName(text.Text(0), kMaxName);
    t.authority = ReadAuthority(text);
    t.method = FindTransformationMethod(text.Part("METHOD").Text(0));
    if (!t.method) return false;
    for (const TransformationParameter& parameter : t.method->parameters) t.values[parameter.index] = 0;
    for (const TextNode& part : text.Parts()) {
        if (!part.Is("PARAMETER")) continue;
        const std::string name = part.Text(0);
        const auto parameter = std::ranges::find(t.method->parameters, NameKey(name),
                                                 [](const TransformationParameter& p) { return NameKey(p.name); });
        if (parameter != t.method->parameters.end()) {
            t.values[parameter->index] = part.Number(1);
            if (std::isnan(part.Number(1))) return false;
        } else if (t.method->UsesGrid() && t.dataset.empty()) {
            t.dataset = CutName(name, kMaxName);
        } else {
            return false;
        }
    }
    return true;
}

void WriteMethod(TextWriter& text, const Transformation& t) {
    text.Part(*t.method);
    for (const TransformationParameter& parameter : t.method->parameters) {
        text.Parameter(parameter.name, t.values[parameter.index]);
    }
    if (t.method->UsesGrid()) text.Parameter(t.dataset, 0);
    text.Close(t);
}

bool SameMethod(const Transformation& a, const Transformation& b) {
    const auto same = [](double x, double y) { return Near(x, y) || (std::isnan(x) && std::isnan(y)); };
    return a.method == b.method && a.dataset == b.dataset && std::ranges::equal(a.values, b.values, same);
}

template <class T>
bool SameSystem(const std::shared_ptr<const T>& a, const std::shared_ptr<const T>& b) {
    return a == b || Equal(ValueOf(a), ValueOf(b));
}

}  // namespace

std::shared_ptr<const GeogTran> Find(Of<GeogTran>, int code) {
    static const auto& shelf = *new Shelf<GeogTran>(TableFile::Transformations);
    return shelf.Get(code, [](const Row& row) { return OrTwin(GeographicFromRow, row); });
}
std::shared_ptr<const VertTran> Find(Of<VertTran>, int code) {
    static const auto& shelf = *new Shelf<VertTran>(TableFile::Transformations);
    return shelf.Get(code, [](const Row& row) { return OrTwin(VerticalFromRow, row); });
}

std::shared_ptr<const GeogTran> Read(Of<GeogTran>, const TextNode& text) {
    if (!text.Is("GEOGTRAN")) return nullptr;
    GeogTran t;
    t.kinds = kGeographicTransformation;
    if (!TakeEnds(t.from, t.to, text, "GEOGCS") || !TakeText(t, text) || IsVertical(t.method->formula)) return nullptr;
    return Settle(std::move(t));
}
std::shared_ptr<const VertTran> Read(Of<VertTran>, const TextNode& text) {
    if (!text.Is("VERTTRAN")) return nullptr;
    VertTran t;
    t.kinds = kVerticalTransformation;
    t.horizontal = Read(Of<GeogCS>{}, text.Part("GEOGCS"));
    if (!TakeEnds(t.from, t.to, text, "VERTCS") || !TakeText(t, text) || !IsVertical(t.method->formula)) return nullptr;
    return Settle(std::move(t));
}

void GeogTran::Write(TextWriter& text) const {
    if (!kinds) return;
    text.Open("GEOGTRAN", name).Part(*from).Part(*to);
    WriteMethod(text, *this);
}
void VertTran::Write(TextWriter& text) const {
    if (!kinds) return;
    text.Open("VERTTRAN", name).Part(ValueOf(horizontal)).Part(*from).Part(*to);
    WriteMethod(text, *this);
}

const NameIndex& NamesOf(Of<GeogTran>) {
    static const auto& names = *new NameIndex(IndexNames(TableFile::Transformations));
    return names;
}
const NameIndex& NamesOf(Of<VertTran>) { return NamesOf(Of<GeogTran>{}); }

bool SameBody(const GeogTran& a, const GeogTran& b, Compare) {
    return SameMethod(a, b) && SameSystem(a.from, b.from) && SameSystem(a.to, b.to);
}
bool SameBody(const VertTran& a, const VertTran& b, Compare) {
    return SameMethod(a, b) && SameSystem(a.from, b.from) && SameSystem(a.to, b.to) &&
           (SameSystem(a.horizontal, b.horizontal) || (!a.horizontal && !b.horizontal));
}

bool Adopt(GeogTran& t, const GeogTran& entry) {
    t.values = entry.values;
    return t.from == entry.from && t.to == entry.to;
}
bool Adopt(VertTran& t, const VertTran& entry) {
    t.values = entry.values;
    return t.from == entry.from && t.to == entry.to && t.horizontal == entry.horizontal;
}

std::shared_ptr<const GeogTran> MakeGeogTran(std::string_view name, std::shared_ptr<const GeogCS> from,
                                             std::shared_ptr<const GeogCS> to,
                                             std::shared_ptr<const TransformationMethod> method,
                                             const ParameterList& parameters) {
    if (!from || !to || !method || IsVertical(method->formula)) return nullptr;
    GeogTran t;
    t.kinds = kGeographicTransformation;
    t.name = CutName(name, kMaxName);
    t.from = std::move(from);
    t.to = std::move(to);
    for (const TransformationParameter& parameter : method->parameters) {
        const auto& given = parameters[parameter.index];
        t.values[parameter.index] = given ? given->value : 0;
    }
    if (method->UsesGrid()) t.dataset = ValueOf(parameters[kDatasetIndex]).name;
    t.method = std::move(method);
    return Settle(std::move(t));
}

ParameterList ParametersOf(const Transformation& t) {
    ParameterList list;
    if (!t.method) return list;
    for (const TransformationParameter& parameter : t.method->parameters) {
        list[parameter.index] = MakeParameter(parameter.name, t.values[parameter.index]);
    }
    if (t.method->UsesGrid()) list[kDatasetIndex] = MakeParameter(t.dataset, 0);
    return list;
}

}  // namespace ZEPH::projection
