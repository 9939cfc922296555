/*
 * Takes WKT apart into a flat list of items and puts definitions together into text again. The
 * constructor of TextTree parses everything once; items lie in the order of the text, and each one
 * knows the index behind its contents, so a walk over neighbours jumps from end to end. A TextNode
 * is only a pointer to the tree and an index, and must not be used after the tree is gone. In the
 * other direction a definition calls Open, adds its numbers and parts and ends with Close, while
 * TextWriter gathers one string and counts the depth.
 */
#include "projection/definitions/DefinitionText.h"

#include <algorithm>
#include <charconv>

namespace ZEPH::projection {

namespace {

constexpr size_t kMaxInput = 1 << 16;
// Parse calls itself for each level, so this also bounds the use of the stack.
constexpr int kMaxNesting = 100;

void SkipBlanks(std::string_view& rest) {
    // With nothing but blanks left the search gives npos, which the minimum turns into the whole
    // length.
    rest.remove_prefix(std::min(rest.find_first_not_of(" \t\r\n"), rest.size()));
}

bool EqualLetters(std::string_view a, std::string_view b) {
    const auto upper = [](char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 0x20) : c; };
    return std::ranges::equal(a, b, {}, upper, upper);
}

}  // namespace

TextTree::TextTree(std::string_view text) {
    items_.push_back({{}, 0, true, false});
    // XML could not hold a name with such a character.
    const auto isControl = [](char c) { return c >= 0 && c < ' ' && c != '\t' && c != '\r' && c != '\n'; };
    bool good = text.size() <= kMaxInput && std::ranges::none_of(text, isControl);
    while (good) {
        good = Parse(text, 0);
        SkipBlanks(text);
        if (!text.starts_with(',')) break;
        text.remove_prefix(1);
    }
    // Anything left over, such as a second word without a comma, spoils the whole text. The root
    // stays, so readers see a tree without parts and need no separate error.
    if (!good || !text.empty()) items_.resize(1);
    items_[0].end = static_cast<uint32_t>(items_.size());
}

// One item with all that is in it.
bool TextTree::Parse(std::string_view& rest, int depth) {
    if (depth > kMaxNesting) return false;
    SkipBlanks(rest);
    // An index and not a reference, because the items added further down may move the vector.
    const size_t index = items_.size();
    if (rest.starts_with('"')) {
        size_t end = 1;
        while ((end = rest.find('"', end)) != rest.npos && rest.substr(end + 1).starts_with('"')) end += 2;
        if (end == rest.npos) return false;
        // Doubled quotes stay in the view, which cannot leave characters out; Text halves them
        // later.
        items_.push_back({rest.substr(1, end - 1), 0, false, true});
        rest.remove_prefix(end + 1);
    } else {
        const std::string_view word = rest.substr(0, rest.find_first_of(" \t\r\n,[]()\""));
        // Covers empty places too: A[] and A[1,] are both malformed.
        if (word.empty()) return false;
        items_.push_back({word, 0, false, false});
        rest.remove_prefix(word.size());
        SkipBlanks(rest);
        if (rest.starts_with('[') || rest.starts_with('(')) {
            const char closing = rest.front() == '[' ? ']' : ')';
            items_[index].isNode = true;
            do {
                // Removes the opening bracket the first time and a comma after that.
                rest.remove_prefix(1);
                if (!Parse(rest, depth + 1)) return false;
                SkipBlanks(rest);
            } while (rest.starts_with(','));
            if (!rest.starts_with(closing)) return false;
            rest.remove_prefix(1);
        }
    }
    // Known only after the contents are read. In A[1,B[2]] the root is item 0, A is 1 and ends at
    // 5, the 1 is item 2 and ends at 3, and B is 3 and ends at 5.
    items_[index].end = static_cast<uint32_t>(items_.size());
    return true;
}

TextNode TextTree::Root() const { return {this, 0}; }

// Until `use` answers true.
template <class Use>
void TextNode::ForEach(bool nodes, Use&& use) const {
    if (!tree_) return;
    // Starts with the first item inside and skips the contents of each one, so only direct
    // children are seen.
    for (uint32_t i = item_ + 1; i < tree_->items_[item_].end; i = tree_->items_[i].end) {
        if (tree_->items_[i].isNode == nodes && use(i)) return;
    }
}

bool TextNode::Is(std::string_view keyword) const { return tree_ && EqualLetters(tree_->items_[item_].text, keyword); }

TextNode TextNode::Part(std::string_view keyword) const {
    TextNode found;
    ForEach(true, [&](uint32_t i) {
        const TextNode part(tree_, i);
        if (part.Is(keyword)) found = part;
        return static_cast<bool>(found);
    });
    return found;
}

std::vector<TextNode> TextNode::Parts() const {
    std::vector<TextNode> parts;
    ForEach(true, [&](uint32_t i) {
        parts.push_back({tree_, i});
        return false;
    });
    return parts;
}

std::string TextNode::Text(size_t index) const {
    std::string text;
    ForEach(false, [&](uint32_t i) {
        // Counts down over the values alone; parts between them do not count. In A["x",B[2],7]
        // index 1 is the 7.
        if (index-- > 0) return false;
        text = tree_->items_[i].text;
        if (tree_->items_[i].isQuoted) {
            for (size_t quote = 0; (quote = text.find('"', quote)) != text.npos; ++quote) text.erase(quote, 1);
        }
        return true;
    });
    return text;
}

double TextNode::Number(size_t index) const {
    double value = kNoValue;
    ForEach(false, [&](uint32_t i) {
        if (index-- > 0) return false;
        std::string_view text = tree_->items_[i].text;
        // from_chars does not accept a leading plus.
        if (text.starts_with('+')) text.remove_prefix(1);
        double read;
        const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), read);
        // The whole word must be a number, so 12abc stays NaN, as does a number that is not
        // finite.
        if (error == std::errc{} && end == text.data() + text.size() && std::isfinite(read)) value = read;
        return true;
    });
    return value;
}

std::string NumberText(double value) {
    // Fixed notation from 1e-6 up to 1e15 keeps usual values readable and the buffer sufficient:
    // 6378137 becomes 6378137.0, while 1e-7 becomes 1.0e-07.
    const bool plain = value == 0 || (std::abs(value) >= 1e-6 && std::abs(value) < 1e15);
    char buffer[40];
    const auto end =
        std::to_chars(buffer, std::end(buffer), value, plain ? std::chars_format::fixed : std::chars_format::scientific)
            .ptr;
    std::string text(buffer, end);
    if (text.find('.') == text.npos) text.insert(std::min(text.find('e'), text.size()), ".0");
    return text;
}

void TextWriter::Quote(std::string_view text) {
    text_ += '"';
    for (char c : text) text_.append(c == '"' ? 2 : 1, c);
    text_ += '"';
}

TextWriter& TextWriter::Open(std::string_view keyword, std::string_view name) {
    if (!text_.empty()) text_ += ',';
    text_.append(keyword) += '[';
    Quote(name);
    ++depth_;
    return *this;
}

TextWriter& TextWriter::Number(double value) {
    text_.append(1, ',').append(NumberText(value));
    return *this;
}

TextWriter& TextWriter::Part(const Definition& part) {
    part.Write(*this);
    return *this;
}

// Closes its bracket itself, as there is no Definition whose authority Close could write.
TextWriter& TextWriter::Parameter(std::string_view name, double value) {
    Open("PARAMETER", name).Number(value);
    text_ += ']';
    --depth_;
    return *this;
}

// The parts of a definition follow from its own code; only what somebody set for them is written.
void TextWriter::Close(const Definition& definition) {
    // Lowered first, so that the outermost definition finds 0 here. It may state the authority
    // that follows from its code, while inner ones do so only when one was set.
    --depth_;
    if (form_ == TextForm::WithAuthority && (depth_ == 0 || definition.authority)) {
        const Authority authority = AuthorityOf(definition);
        if (authority != Authority{}) {
            text_ += ",AUTHORITY[";
            Quote(authority.name);
            text_ += ',';
            Quote(std::to_string(authority.code));
            if (definition.authority && !authority.version.empty()) {
                text_ += ',';
                Quote(authority.version);
            }
            text_ += ']';
        }
    }
    text_ += ']';
}

// Gives the string away, so it is to be called once, after the last Close.
std::string TextWriter::Take() { return text_.size() <= kMaxText ? std::move(text_) : std::string(); }

}  // namespace ZEPH::projection
