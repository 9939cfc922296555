// WKT: KEYWORD["name",1.0,PART["..."],...] as a tree to read and as a line to write.

#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "projection/definitions/Definitions.h"

namespace ZEPH::projection {

class TextNode;

// Takes a text apart. Blanks count only between quotes, brackets may be square or round. The text must
// outlive the tree.
class TextTree {
public:
    // Without items when the text is malformed, too long or nested too deeply.
    explicit TextTree(std::string_view text);

    TextNode Root() const;  // its parts are the items at the top level

private:
    friend class TextNode;

    struct Item {
        std::string_view text;  // keyword, word, number, or what stands between quotes
        uint32_t end;           // the item behind this one and all that is in it
        bool isNode, isQuoted;
    };
    bool Parse(std::string_view& rest, int depth);

    std::vector<Item> items_;  // the first one is the root
};

// A node of a tree. An absent one has no parts and no values.
class TextNode {
public:
    TextNode() = default;

    explicit operator bool() const { return tree_; }
    bool Is(std::string_view keyword) const;        // without regard to case
    TextNode Part(std::string_view keyword) const;  // the first one
    std::vector<TextNode> Parts() const;            // in order
    std::string Text(size_t index) const;           // of the values that are not parts; empty when there is none
    double Number(size_t index) const;              // NaN when there is none

private:
    friend class TextTree;

    TextNode(const TextTree* tree, uint32_t item) : tree_(tree), item_(item) {}
    template <class Use>
    void ForEach(bool nodes, Use&& use) const;

    const TextTree* tree_ = nullptr;
    uint32_t item_ = 0;
};

// Open(...).Number(...).Part(...).Close(...): every definition writes itself so.
class TextWriter {
public:
    explicit TextWriter(TextForm form) : form_(form) {}

    TextWriter& Open(std::string_view keyword, std::string_view name);
    TextWriter& Number(double value);
    TextWriter& Part(const Definition&);
    TextWriter& Parameter(std::string_view name, double value);
    void Close(const Definition&);  // with its authority, where the form has it

    std::string Take();  // empty when the text is too long

private:
    void Quote(std::string_view text);

    TextForm form_;
    int depth_ = 0;
    std::string text_;
};

// The shortest text that reads back as the same double, always with a point.
std::string NumberText(double value);

}  // namespace ZEPH::projection
