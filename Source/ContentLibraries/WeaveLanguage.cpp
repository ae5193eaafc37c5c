/*
 * Works out a weaving expression such as "1-8 | * 2" into the sequence of symbols that it stands
 * for. Scanner cuts the text into tokens, parse links those tokens into a tree with a stack of
 * operands and operators for each open bracket, and Expander works the tree out from the leaves
 * up. The tree points into the token vector, which must therefore stay alive and unchanged until
 * the expansion is done. A mistake at any stage is thrown as a Failure and caught in getpat; a
 * sequence that merely grows too long is mostly cut, with a message beside it.
 */
#include "Source/ContentLibraries/WeaveLanguage.h"

#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Source/Dialogs/Alerts.h"

#include <algorithm>
#include <array>
#include <charconv>

namespace {

enum Message : int16_t {
    kNoValue = 417,
    kSeveralValues = 418,
    kOperandMissing = 419,
    kLeftOperandMissing = 420,
    kEmptyBrackets = 421,
    kFullBrackets = 422,
    kBracketOpen = 424,
    kEqualEnds = 425,
    kBadBlockCount = 426,
    kNoRepeatCount = 427,
    kBadRepeatCount = 428,
    kBadNumber = 429,
    kTooLong = 430,
    kCountTooLarge = 431,
    kCountMissing = 432,
    kBadSignInBlock = 433,
    kLongBlock = 434,
    kLongTemplate = 435,
    kLongRepeat = 436,
    kLongPalindrome = 437,
    kLongRunUp = 440,
    kLongRunDown = 441,
    kLongInterleave = 442,
    kBracketNotOpen = 447,
    kOperatorFirst = 454,
};
// Either a message number or the character that could not be read. With a stray character the
// error stays 0, so both must be looked at.
struct Failure {
    int16_t error = 0;
    char stray = 0;
};

constexpr size_t kLongest = 1020, kMostTokens = 500, kMostGroups = 250, kStringSpace = 10000;
constexpr int kCycle = 8;          // runs and templates go round the first so many symbols
constexpr int kLargestCount = 127; // a count stands in a sequence as a byte with its top bit set

enum class Op {
    Literal,
    Open,
    Close,
    Block,
    Template,
    Repeat,
    Palindrome,
    UpTo,
    DownTo,
    Concat,
    DownUp,
    UpDown,
    Interleave,
    Permute,
    Extend,
    PBox,
    Reverse,
    Rotate
};

struct Operator {
    Op op;
    std::string_view sign, word, short_word;
    // The higher number binds tighter: "1,2*3" is (1,2)*3 and gives 121212, while "1*2,3" repeats
    // the 1 23 times.
    int precedence;
};
// Longer signs stand before those that they begin with.
constexpr Operator kOperators[] = {
    {Op::Block, "[]", "block", "", 8},       {Op::Template, ":", "template", "temp", 8},
    {Op::Repeat, "*", "repeat", "rep", 8},   {Op::Palindrome, "|", "palindrome", "pal", 4},
    {Op::DownUp, "><", "downup", "", 12},    {Op::UpDown, "<>", "updown", "", 12},
    {Op::UpTo, "<", "upto", "", 16},         {Op::DownTo, ">", "downto", "", 16},
    {Op::Concat, ",", "concat", "", 16},     {Op::Interleave, "~", "interleave", "int", 8},
    {Op::Permute, "", "permute", "perm", 8}, {Op::Extend, "->", "extend", "ext", 8},
    {Op::PBox, "", "pbox", "", 8},           {Op::Reverse, "`", "reverse", "rev", 8},
    {Op::Rotate, "#", "rotate", "rot", 8},
};
int precedence(Op op) { return std::ranges::find(kOperators, op, &Operator::op)->precedence; }
// These stand behind their operand, as in "1234|".
bool is_unary(Op op) { return op == Op::Palindrome || op == Op::Reverse; }
bool is_run(Op op) { return op == Op::UpTo || op == Op::DownTo || op == Op::DownUp || op == Op::UpDown; }

struct Token {
    Op op = Op::Literal;
    std::string text;
    int count = 0; // how often a run passes its end
    const Token *left = nullptr, *right = nullptr;
};

bool is_digit(char c) { return c >= '0' && c <= '9'; }
char lower(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c; }
bool is_word_sign(char c) { return is_digit(c) || (lower(c) >= 'a' && lower(c) <= 'z'); }
// Masked to seven bits, so 200 becomes 72. The top bit keeps a number apart from digits and
// letters in the same string.
char numeric_element(int number) { return static_cast<char>(0x80 | (number & kLargestCount)); }

// A number at the start of a text, which then stands behind it.
std::optional<int> take_number(std::string_view& text) {
    // from_chars leaves the value alone when it overflows but still moves past the digits, so a
    // huge number reads as 32767 and fails the range checks of its users.
    int number = INT16_MAX; // it stays so when it is too large
    const auto [end, fault] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (fault == std::errc::invalid_argument) return {};
    text.remove_prefix(static_cast<size_t>(end - text.data()));
    return number;
}

// --- From text to tokens

class Scanner {
public:
    explicit Scanner(std::string_view text) : whole(text), rest(text) {}

    std::vector<Token> scan() {
        while (next()) {
            // The cast keeps bytes from 0x80 up from counting as negative and being skipped as
            // blanks. A carriage return is not a blank here; it goes on to sign() and is reported
            // as stray.
            if (static_cast<unsigned char>(next()) <= ' ' && next() != '\r')
                rest.remove_prefix(1);
            else if (is_word_sign(next()) || next() == '{')
                word();
            else
                sign();
        }
        return std::move(tokens);
    }

private:
    char next() const { return rest.empty() ? '\0' : rest.front(); }
    bool take(std::string_view signs) {
        if (signs.empty() || !rest.starts_with(signs)) return false;
        rest.remove_prefix(signs.size());
        return true;
    }
    int apostrophes() {
        int count = 0;
        while (take("'"))
            ++count;
        return count;
    }
    void add(Token token) {
        if (tokens.size() == kMostTokens) throw Failure{kTooLong};
        tokens.push_back(std::move(token));
    }
    // Apostrophes right behind a run's sign are its extra passes; behind other operators they are
    // left in the text and end as stray characters.
    void add_operator(Op op) { add({.op = op, .count = is_run(op) ? apostrophes() : 0}); }

    std::string letters() {
        std::string text;
        for (; is_word_sign(next()); rest.remove_prefix(1))
            text += lower(next());
        return text;
    }

    // Letters and digits that touch form one word, so "12 rep 3" is a repeat but "12rep3" is a
    // literal. Text is in lower case from here on, and a word that names an operator cannot serve
    // as symbols.
    void word() {
        std::string text = letters();
        while (take("{")) {
            // A brace without a number stands for its own character code, and the closing brace
            // may be missing.
            text += numeric_element(take_number(rest).value_or('{'));
            take("}");
            text += letters();
        }
        // An empty short word never matches, because text holds at least one character here.
        for (const Operator& known : kOperators)
            if (text == known.word || text == known.short_word) return add_operator(known.op);
        add({.text = text});
    }

    void sign() {
        for (const Operator& known : kOperators)
            if (take(known.sign)) return add_operator(known.op);
        // Taken before the dash is consumed, while it is still the character just before the rest;
        // at the very start there is none.
        const char before = rest.size() < whole.size() ? rest.data()[-1] : '\0';
        if (take("(")) return add({Op::Open});
        if (take(")")) return add({Op::Close});
        if (take("[")) return bracket_block();
        if (!take("-")) throw Failure{.stray = next()};
        const int count = apostrophes();
        if (before == next()) throw Failure{kEqualEnds};
        // The bytes that touch the dash decide the direction: "1-8" goes up, "8-1" down. They are
        // compared as written, not by their places in the alphabet.
        add({.op = before < next() ? Op::UpTo : Op::DownTo, .count = count});
    }

    // "[K 3, W 2]" is (KW block {3}{2}); with a bar before its end both go there and back.
    void bracket_block() {
        const auto skip_separators = [&] {
            while (take(" ") || take(",")) {
            }
        };
        std::string symbols, counts;
        bool mirrored = false;
        // At the end of the text neither end mark is found and the item is empty, so an open block
        // ends in a failure and not in an endless loop.
        for (skip_separators(); !take("]") && !(mirrored = take("|]")); skip_separators()) {
            const std::string item = letters();
            skip_separators();
            if (!item.empty() && (next() == ']' || next() == '|')) throw Failure{kCountMissing};
            // A symbol and its count need a separator between them, as letters() also takes
            // digits: "K3" is an item of two symbols.
            if (item.empty() || !is_word_sign(next())) throw Failure{kBadSignInBlock};
            const int count = is_digit(next()) ? *take_number(rest) : 0;
            // Checked here because numeric_element would cut a larger count to seven bits without
            // a word.
            if (count > kLargestCount) throw Failure{kCountTooLarge};
            symbols += item;
            // Each symbol of an item gets the count, which keeps both strings equally long: "KW 3"
            // gives k and w three times each.
            counts.append(item.size(), numeric_element(count));
        }
        const auto operand = [&](const std::string& text) {
            if (!mirrored) return add({.text = text});
            // Symbols and counts are mirrored alike and so stay in step: "[K 3, W 2, R 1|]"
            // becomes kwrw with counts 3, 2, 1, 2.
            for (const Token& token : {Token{Op::Open}, Token{.text = text}, Token{Op::Palindrome}, Token{Op::Close}})
                add(token);
        };
        add({Op::Open});
        operand(symbols);
        add({Op::Block});
        operand(counts);
        add({Op::Close});
    }

    std::string_view whole, rest;
    std::vector<Token> tokens;
};

// --- From tokens to a tree of them

struct Group {
    std::vector<Token*> operands, operators;

    Token* pop_operand(Message missing) {
        if (operands.empty()) throw Failure{missing};
        Token* top = operands.back();
        operands.pop_back();
        return top;
    }
    void reduce() {
        Token* node = operators.back();
        operators.pop_back();
        node->left = pop_operand(kOperandMissing);
        // The right operand was pushed last and so comes off first; the exchange moves it over and
        // puts the next one on the left.
        if (!is_unary(node->op)) node->right = std::exchange(node->left, pop_operand(kLeftOperandMissing));
        operands.push_back(node);
    }
    void add_operator(Token& token) {
        // Operators of equal precedence are reduced first, which groups them from the left. A
        // waiting unary operator already has its operand, so it is reduced whatever follows.
        while (!operators.empty() &&
               (is_unary(operators.back()->op) || precedence(operators.back()->op) >= precedence(token.op) - 1))
            reduce();
        if (operands.empty()) throw Failure{kOperatorFirst};
        operators.push_back(&token);
    }
    Token* value(Message none, Message several) {
        while (!operators.empty())
            reduce();
        if (operands.size() > 1) throw Failure{several};
        return pop_operand(none);
    }
};

const Token& parse(std::vector<Token>& tokens) {
    std::vector<Group> open(1);
    size_t opened = 1;
    for (Token& token : tokens) {
        if (token.op == Op::Literal) {
            open.back().operands.push_back(&token);
        } else if (token.op == Op::Open) {
            // Counts the brackets of the whole text, not their depth, and begins at 1 for the
            // outermost group.
            if (++opened > kMostGroups) throw Failure{kTooLong};
            open.emplace_back();
        } else if (token.op == Op::Close) {
            if (open.size() == 1) throw Failure{kBracketNotOpen};
            // A closed bracket leaves a single value, which the group around it takes like a
            // literal; the bracket tokens themselves do not enter the tree.
            Token* value = open.back().value(kEmptyBrackets, kFullBrackets);
            open.pop_back();
            open.back().operands.push_back(value);
        } else {
            open.back().add_operator(token);
        }
    }
    if (open.size() > 1) throw Failure{kBracketOpen};
    return *open.back().value(kNoValue, kSeveralValues);
}

// --- From the tree to symbols

std::array<uint8_t, 256> positions_in(std::string_view alphabet) {
    std::array<uint8_t, 256> positions{};
    for (size_t i = 0; i < std::min<size_t>(alphabet.size(), UINT8_MAX); ++i)
        for (const char symbol : {alphabet[i], lower(alphabet[i])})
            positions[static_cast<uint8_t>(symbol)] = static_cast<uint8_t>(i);
    return positions;
}

class Expander {
public:
    explicit Expander(std::string_view alphabet) : alphabet(alphabet), positions(positions_in(alphabet)) {}

    int16_t cut = 0; // the message about a sequence that became too long

    std::string expand(const Token& node) {
        std::string symbols = node.text;
        if (node.op != Op::Literal) {
            // Both operands are worked out before out and full are reset, because every node
            // builds its result in these same two members.
            const std::string left = expand(*node.left), right = node.right ? expand(*node.right) : std::string();
            if (left.empty() || (node.right && right.empty())) throw Failure{kOperandMissing};
            out.clear();
            full = false;
            apply(node, left, right);
            symbols = out;
        }
        // The space adds up over all nodes, with one more for each, so that many middling
        // sequences also meet a limit.
        space += symbols.size() + 1;
        if (space > kStringSpace || symbols.size() > kLongest) throw Failure{kTooLong};
        return symbols;
    }

private:
    using Text = const std::string&;

    int position(char symbol) const { return positions[static_cast<uint8_t>(symbol)]; }
    char symbol_at(int place) const {
        if (place < 0 || place >= std::ssize(alphabet)) throw Failure{kBadNumber};
        return alphabet[static_cast<size_t>(place)];
    }
    // The place that a symbol names in a sequence.
    size_t index(char symbol) const {
        if (!position(symbol)) throw Failure{kBadNumber};
        return static_cast<size_t>(position(symbol) - 1);
    }
    void put(char symbol, Message too_long, size_t limit = kLongest) {
        // What goes over the limit is dropped and the message noted once for the node; a later
        // node that overflows replaces it. Loops that could run long watch full to stop early.
        if (out.size() < limit)
            out += symbol;
        else if (!std::exchange(full, true))
            cut = too_long;
    }
    void put(std::string_view symbols, Message too_long) {
        for (const char symbol : symbols)
            put(symbol, too_long);
    }

    void apply(const Token& node, Text left, Text right) {
        const size_t l = left.size(), r = right.size();
        switch (node.op) {
        case Op::Block:
            return blocks(left, right);
        case Op::Template:
            return shifted_copies(left, right);
        case Op::Repeat:
            return repeat(left, right);
        case Op::Palindrome:
            put(left, kLongPalindrome);
            // Goes back without repeating either end, so that the result joins up when woven again
            // and again: 1234 gives 123432. Operands are never empty here, so l - 1 cannot wrap.
            for (size_t i = l - 1; i > 1; --i)
                put(left[i - 1], kLongPalindrome);
            return;
        case Op::UpTo:
        case Op::DownTo:
            out = left;
            run(left.back(), right.front(), node.op == Op::UpTo, node.count);
            return put(std::string_view(right).substr(1), node.op == Op::UpTo ? kLongRunUp : kLongRunDown);
        case Op::Concat:
            return put(left + right, kTooLong);
        case Op::DownUp:
        case Op::UpDown:
            return zigzag(left, right, node.op == Op::UpDown, node.count);
        case Op::Interleave:
            // The shorter operand starts over: 123 with 45 gives 142534.
            for (size_t i = 0; i < std::max(l, r); ++i)
                put(std::string{left[i % l], right[i % r]}, kLongInterleave);
            return;
        case Op::Permute:
            for (size_t i = 0; i < l; ++i)
                out += left[(i - i % r + index(right[i % r])) % l];
            return;
        case Op::Extend:
            return extend(left, right);
        case Op::PBox:
            for (const char symbol : left) {
                if (index(symbol) >= r) throw Failure{kBadNumber};
                // Each symbol on the left picks a place on the right: 31 from abc gives ca.
                out += right[index(symbol)];
            }
            return;
        case Op::Reverse:
            out.assign(left.rbegin(), left.rend());
            return;
        default:
            return rotate(left, right);
        }
    }

    void blocks(Text symbols, Text counts) {
        for (size_t i = 0; i < std::max(symbols.size(), counts.size()); ++i) {
            const char sign = counts[i % counts.size()];
            const bool numeric = sign == numeric_element(sign);
            if (!numeric && !is_digit(sign)) throw Failure{kBadBlockCount};
            // A digit 0 means ten, but a numeric element of 0 means none: 12 with counts 30 gives
            // three 1s and ten 2s.
            for (int count = numeric ? sign & kLargestCount : sign == '0' ? 10 : sign - '0'; count > 0; --count)
                put(symbols[i % symbols.size()], kLongBlock, kLongest - 1);
        }
    }

    void shifted_copies(Text shifts, Text model) {
        for (const char shift : shifts)
            for (size_t i = 0; i < model.size() && !full; ++i) {
                // Shift 1 leaves the model as it is: shifts 13 of model 12 give 1234. Past the
                // eighth place it goes round, so shift 8 gives 81. Two unknown symbols make -1,
                // which symbol_at refuses.
                const int place = position(shift) + position(model[i]) - 1;
                put(symbol_at(place > kCycle ? place - kCycle : place), kLongTemplate);
            }
    }

    void repeat(Text symbols, std::string_view number) {
        const auto times = take_number(number);
        // The whole operand must be a number; extend, by contrast, reads only the digits at its
        // start.
        if (!times || !number.empty()) throw Failure{kNoRepeatCount};
        if (*times < 1 || *times >= static_cast<int>(kLongest)) throw Failure{kBadRepeatCount};
        for (int i = 0; i < *times && !full; ++i)
            put(symbols, kLongRepeat);
    }

    void extend(Text symbols, std::string_view number) {
        constexpr int kLargest = 1023;
        const int length = take_number(number).value_or(0);
        if (length < 1 || length > kLargest) throw Failure{kBadNumber};
        // Shortens as well as lengthens: 123 to length 7 gives 1231231, and 12345 to length 3
        // gives 123. Lengths from 1021 to 1023 are accepted but cut at the limit.
        for (size_t i = 0; i < static_cast<size_t>(length); ++i)
            put(symbols[i % symbols.size()], kTooLong);
    }

    void rotate(Text symbols, std::string_view number) {
        const auto by = take_number(number);
        if (!by) throw Failure{kBadNumber};
        const int length = static_cast<int>(symbols.size());
        out = symbols;
        // Turns to the right: 12345 by 2 gives 45123, and by 7 the same.
        std::rotate(out.begin(), out.end() - (*by % length + length) % length, out.end());
    }

    // Without its first symbol, which ends what stands before.
    void run(char from, char to, bool up, int passes) {
        const Message too_long = up ? kLongRunUp : kLongRunDown;
        // An end that the round never meets does not hang the loop, which stops once the output is
        // full.
        for (int place = position(from); !full;) {
            place += up ? 1 : -1;
            // Up goes from 8 to 1 and down from 1 to 8, so 6 up to 2 gives 67812.
            if (up ? place == kCycle + 1 : place <= 0) place = up ? 1 : kCycle;
            // The count drops only when the end is met: 1 up to 3 with one apostrophe gives
            // 12345678123.
            if (place == position(to) && passes-- == 0) return put(to, too_long);
            if (place >= std::ssize(alphabet)) throw Failure{too_long};
            put(symbol_at(place), too_long);
        }
    }

    void zigzag(Text near, Text far, bool up_first, int passes) {
        const size_t turns = std::max(near.size(), far.size());
        out = near.front();
        for (size_t i = 0; i < turns; ++i) {
            const char turn = far[i % far.size()];
            run(near[i % near.size()], turn, up_first, passes);
            // Every second run goes back to the next near symbol, except after the last turn: 13
            // and 5, up first, give 123454345. Each run leaves out its first symbol, so no turning
            // point is doubled.
            if (i + 1 < turns) run(turn, near[(i + 1) % near.size()], !up_first, passes);
        }
    }

    std::string_view alphabet;
    std::array<uint8_t, 256> positions;
    std::string out;
    bool full = false;
    size_t space = 0;
};

} // namespace

WeavePattern getpat(std::string_view text, std::string_view alphabet) {
    try {
        std::vector<Token> tokens = Scanner(text).scan();
        Expander expander(alphabet);
        std::string symbols = expander.expand(parse(tokens));
        // A block whose counts are all zero gets this far without symbols.
        if (symbols.empty()) return {.error = kNoValue};
        // The error may be set beside symbols here: the sequence was cut but can still be used.
        return {std::move(symbols), expander.cut};
    } catch (const Failure& failure) {
        return {std::nullopt, failure.error, failure.stray};
    }
}

WeavePattern getpat_with_alerts(std::string_view text, std::string_view alphabet, int16_t context) {
    constexpr int16_t kMistake = 128;
    const WeavePattern pattern = getpat(text, alphabet);
    if (!pattern.error && !pattern.stray) return pattern;
    // A stray character is shown itself in place of a message. The pattern is returned after the
    // alert too, with its symbols if it was only cut.
    const std::string what = pattern.stray ? std::string(1, pattern.stray) : message_text(pattern.error);
    ParamText(PStr(message_text(context)), PStr(what), nullptr, nullptr);
    note_alrt(kMistake);
    return pattern;
}

std::vector<uint8_t> string_to_index(std::string_view symbols, std::string_view alphabet) {
    const std::array<uint8_t, 256> positions = positions_in(alphabet);
    std::vector<uint8_t> indexes;
    for (const char symbol : symbols)
        indexes.push_back(static_cast<uint8_t>(positions[static_cast<uint8_t>(symbol)] - 1));
    return indexes;
}
