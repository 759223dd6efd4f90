#include "convert/header/header_grammar.h"

#include <algorithm>
#include <array>
#include <initializer_list>

#include "convert/coders/charset_registry.h"
#include "convert/coders/encoded_words.h"
#include "convert/core/errors.h"
#include "convert/core/str255.h"

namespace lark {
namespace {

constexpr int kMaxGroupDepth = 16;
constexpr int kMaxBrokenAddresses = 1000;  // of one list, which then ends

bool IsFieldEnd(int16_t token) { return token == TokenEndOfField || token == TokenEndOfInput; }

bool IsOneOf(int16_t token, std::initializer_list<int16_t> tokens) {
  return std::find(tokens.begin(), tokens.end(), token) != tokens.end();
}

// Names and addresses may hold letters that no charset was declared for.
bool IsBeyondAscii(int16_t token) { return token >= 0x80 && token <= 0xFF; }

bool BeginsWord(int16_t token) {
  return IsOneOf(token, {TokenAtom, TokenEncodedWord, TokenQuotedString}) || IsBeyondAscii(token);
}

void Expect(const MailLexer& lexer, int16_t token) {
  if (lexer.Token() != token) ThrowHeaderSyntax();
}

NodeId NewTextNode(SyntaxTree& tree, HeaderNodeKind kind, std::string_view rawText) {
  NodeId node = tree.NewNode(kind);
  tree.SetNodeText(node, DecodeEncodedWords(rawText).Text().Packed());
  return node;
}

// Appends the current token's text and goes on to the next token.
void Take(MailLexer& lexer, std::string& text) {
  text += lexer.TokenText();
  lexer.NextToken();
}

// The same for a structured value. There a backslash protects the quote or backslash behind it, and other
// characters that mailers find special. Before letters it stays, because file names from some systems are
// full of them, and so it does where it may be half of a Japanese character.
void TakeWord(MailLexer& lexer, std::string& text) {
  if (lexer.Token() != TokenQuotedString) return Take(lexer, text);
  const std::string word = lexer.TokenText();
  const bool isJapanese = word.find('\x1B') != std::string::npos;
  for (size_t i = 0; i < word.size(); ++i) {
    const std::string_view next = std::string_view(word).substr(i + 1, 1);
    const bool isHalf = isJapanese || (i > 0 && IsShiftJisLead(static_cast<uint8_t>(word[i - 1])));
    const std::string_view special = isHalf ? "\"\\" : "\"\\(),'";
    const bool isPair = word[i] == '\\' && !next.empty() && special.find(next) != std::string_view::npos;
    text.push_back(word[isPair ? ++i : i]);
  }
  lexer.NextToken();
}

struct Phrase {
  std::string text;
  size_t lastWord = 0;  // where it begins
};

// The words up to one of the given bytes, with single blanks between them and without comments.
Phrase TakePhrase(MailLexer& lexer, std::initializer_list<int16_t> ends) {
  Phrase phrase;
  while (!IsFieldEnd(lexer.Token()) && !IsOneOf(lexer.Token(), ends)) {
    if (IsOneOf(lexer.Token(), {TokenBlank, TokenComment})) {
      lexer.NextToken();
      const bool wordFollows = IsOneOf(lexer.Token(), {'.', TokenDomainLiteral}) || BeginsWord(lexer.Token());
      if (wordFollows) phrase.text += ' ';
      if (BeginsWord(lexer.Token())) phrase.lastWord = phrase.text.size();
      continue;
    }
    if (lexer.Token() == TokenDomainLiteral) {
      phrase.text += '[';
      Take(lexer, phrase.text);
      phrase.text += ']';
    } else {
      TakeWord(lexer, phrase.text);
    }
  }
  return phrase;
}

// Half of an address, made of the given tokens without the blanks and comments between them.
std::string TakeAddressPart(MailLexer& lexer, std::initializer_list<int16_t> tokens) {
  std::string part;
  while (lexer.SkipBlanksAndComments(), IsOneOf(lexer.Token(), tokens) || IsBeyondAscii(lexer.Token())) {
    TakeWord(lexer, part);
  }
  return part;
}

// The domain of an address without angle brackets. What follows behind a blank is a word of its own.
std::string TakeBareDomain(MailLexer& lexer) {
  std::string domain;
  for (;;) {
    const bool isApart = IsOneOf(lexer.Token(), {TokenBlank, TokenComment}) && !domain.empty();
    const int16_t token = lexer.SkipBlanksAndComments();
    const bool belongs = IsOneOf(token, {TokenAtom, TokenDomainLiteral, '.', '='}) || IsBeyondAscii(token);
    if (!belongs || (isApart && token != '.' && !domain.ends_with('.'))) return domain;
    TakeWord(lexer, domain);
  }
}

struct Mailbox {
  std::string displayName;
  std::string localPart;
  std::string domain;
};

// The address between angle brackets. Some mailers forget the second one.
void ParseAddrSpec(MailLexer& lexer, Mailbox& mailbox) {
  mailbox.localPart = TakeAddressPart(lexer, {TokenAtom, TokenQuotedString, '.', ':', '='});
  if (lexer.Token() != '@') return;
  lexer.NextToken();
  mailbox.domain = lexer.IsBeforeClosingAngle() ? TakeAddressPart(lexer, {TokenAtom, TokenDomainLiteral, '.'})
                                                : TakeBareDomain(lexer);
}

NodeId NewMailbox(SyntaxTree& tree, const Mailbox& mailbox) {
  // A cut name is still a name, but a cut address would be somebody else's.
  constexpr size_t kLongestPart = 253;
  if (std::max(mailbox.localPart.size(), mailbox.domain.size()) > kLongestPart) ThrowMacError(kMacFailure);
  NodeId node = tree.NewNode(HeaderNodeKind::AddressNode);
  for (const std::string& text : {mailbox.displayName, mailbox.localPart, mailbox.domain}) {
    tree.AddChild(node, NewTextNode(tree, HeaderNodeKind::TextNode, text));
  }
  return node;
}

NodeId ParseAddresses(MailLexer& lexer, SyntaxTree& tree, HeaderNodeKind kind, int depth);

NodeId ParseGroup(MailLexer& lexer, SyntaxTree& tree, std::string_view name, int depth) {
  if (depth == kMaxGroupDepth) ThrowHeaderSyntax();
  NodeId group = ParseAddresses(lexer, tree, HeaderNodeKind::GroupNode, depth + 1);
  tree.SetNodeText(group, DecodeEncodedWords(name).Text().Packed());
  // Without its semicolon this may be a name that holds a colon. Addresses behind it are good all the same.
  if (lexer.Token() != ';' && tree.ChildCount(group) == 0) ThrowHeaderSyntax();
  if (lexer.Token() == ';') lexer.NextToken();
  return group;
}

// Goes on to what follows a broken address. A comma between its angle brackets belongs to it.
void SkipBrokenAddress(MailLexer& lexer) {
  if (lexer.IsBeforeClosingAngle()) {
    while (!IsFieldEnd(lexer.Token()) && lexer.Token() != '>') lexer.NextToken();
  }
  while (!IsFieldEnd(lexer.Token()) && !IsOneOf(lexer.Token(), {',', ';'})) lexer.NextToken();
}

// Passes over a comma and tells whether it belongs to a name without quotes, as in "Lee, Ann <ann@x.org>". A
// mailer that puts the name behind it in quotes would have done so here: that comma stands between addresses.
bool PassCommaInName(MailLexer& lexer) {
  lexer.NextToken();
  const int16_t next = lexer.SkipBlanksAndComments();
  return next != TokenQuotedString && BeginsWord(next) && lexer.IsBeforeOpeningAngle();
}

// Behind an opening angle bracket, in front of which the name stands.
NodeId ParseAngleAddress(MailLexer& lexer, SyntaxTree& tree, const std::string& name, HeaderNodeKind list) {
  Mailbox mailbox{name, {}, {}};
  ParseAddrSpec(lexer, mailbox);
  if (IsFieldEnd(lexer.Token()) && !mailbox.domain.empty()) return NewMailbox(tree, mailbox);
  if (lexer.Token() == '>') {
    lexer.NextToken();
    return NewMailbox(tree, mailbox);
  }
  // Half an address would be somebody else's, but the name of a sender still tells who it is.
  const bool isSender = list == HeaderNodeKind::FromField || list == HeaderNodeKind::SenderField;
  if (name.empty() || !isSender) ThrowHeaderSyntax();
  SkipBrokenAddress(lexer);
  return NewMailbox(tree, {name, {}, {}});
}

NodeId ParseAddress(MailLexer& lexer, SyntaxTree& tree, HeaderNodeKind list, int depth) {
  if (lexer.SkipBlanksAndComments() == '@') lexer.NextToken();
  const int16_t first = lexer.Token();

  // A name, a local part or a whole address: what follows tells.
  auto [phrase, lastWord] = TakePhrase(lexer, {',', ':', '<', '@'});
  int16_t separator = lexer.Token();
  // Names that begin with a special character belong in quotes, but many mailers forget them.
  if (!IsOneOf(first, {'<', ':', '='}) && !BeginsWord(first) && separator != '<') ThrowHeaderSyntax();
  if (separator == ',' && PassCommaInName(lexer)) {
    phrase += ", " + TakePhrase(lexer, {'<'}).text;
    separator = '<';
  }
  if (!IsOneOf(separator, {':', '<', '@'})) return NewMailbox(tree, {"", phrase, ""});
  lexer.NextToken();
  if (separator == ':') return ParseGroup(lexer, tree, phrase, depth);

  if (separator == '@') {
    const std::string domain = TakeBareDomain(lexer);
    const bool isName = lexer.Token() == '<' || (BeginsWord(lexer.Token()) && lexer.IsBeforeOpeningAngle());
    if (!isName) {
      const std::string name = phrase.substr(0, std::max<size_t>(lastWord, 1) - 1);
      return NewMailbox(tree, {name, phrase.substr(lastWord), domain});
    }
    // Many mailers give a person without a name the address as name, and forget its quotes.
    phrase += '@' + domain;
    if (lexer.Token() != '<') phrase += ' ' + TakePhrase(lexer, {'<'}).text;
    lexer.NextToken();
  }
  return ParseAngleAddress(lexer, tree, phrase, list);
}

void SkipSeparators(MailLexer& lexer) {
  while (IsOneOf(lexer.Token(), {TokenBlank, TokenComment, ','})) lexer.NextToken();
}

NodeId ParseAddresses(MailLexer& lexer, SyntaxTree& tree, HeaderNodeKind kind, int depth) {
  const NodeId list = tree.NewNode(kind);
  int broken = 0;
  for (SkipSeparators(lexer); !IsFieldEnd(lexer.Token()); SkipSeparators(lexer)) {
    if (lexer.Token() == ';') {
      if (kind == HeaderNodeKind::GroupNode) break;
      lexer.NextToken();  // some mailers put it between addresses
      continue;
    }
    try {
      tree.AddChild(list, ParseAddress(lexer, tree, kind, depth));
    } catch (const mac_error&) {
      // The addresses beside a broken one are good.
      if (++broken == kMaxBrokenAddresses) break;
      SkipBrokenAddress(lexer);
    }
  }
  return list;
}

std::string ParseDottedName(MailLexer& lexer) {
  if (!IsOneOf(lexer.Token(), {TokenAtom, TokenDomainLiteral})) ThrowHeaderSyntax();
  return TakeAddressPart(lexer, {TokenAtom, TokenDomainLiteral, '.'});
}

std::string ParseAtom(MailLexer& lexer) {
  lexer.SkipBlanksAndComments();
  Expect(lexer, TokenAtom);
  std::string atom;
  Take(lexer, atom);
  return atom;
}

// Hours, minutes and maybe seconds, without blanks between them.
std::string ParseTimeOfDay(MailLexer& lexer) {
  std::string time = ParseAtom(lexer);
  Expect(lexer, ':');
  for (int colons = 0; colons < 2 && lexer.Token() == ':'; ++colons) {
    Take(lexer, time);
    Expect(lexer, TokenAtom);
    Take(lexer, time);
  }
  return time;
}

NodeId ParseDateTime(MailLexer& lexer, SyntaxTree& tree) {
  NodeId dateTime = tree.NewNode(HeaderNodeKind::DateTimeNode);
  auto add = [&](const std::string& text) {
    tree.AddChild(dateTime, NewTextNode(tree, HeaderNodeKind::TextNode, text));
  };
  std::string day = ParseAtom(lexer);
  if (lexer.Token() == ',') {  // it was the day of the week
    lexer.NextToken();
    day = ParseAtom(lexer);
  }
  add(day);
  add(ParseAtom(lexer));  // month
  add(ParseAtom(lexer));  // year
  add(ParseTimeOfDay(lexer));
  // A time without a zone counts as UTC.
  std::string zone = IsFieldEnd(lexer.SkipBlanksAndComments()) ? "" : ParseAtom(lexer);
  if (lexer.Token() == ':') {  // some mailers write "+01:00"
    lexer.NextToken();
    if (lexer.Token() == TokenAtom) Take(lexer, zone);
  }
  add(zone);
  lexer.SkipBlanksAndComments();
  return dateTime;
}

// A fold reads as one blank, whatever blanks stand around it.
std::string Unfolded(std::string_view text) {
  constexpr std::string_view kBlanks = " \t\r";
  std::string unfolded;
  for (size_t fold; (fold = text.find('\r')) != std::string_view::npos;) {
    unfolded += text.substr(0, text.find_last_not_of(kBlanks, fold) + 1);
    unfolded += ' ';
    text.remove_prefix(std::min(text.find_first_not_of(kBlanks, fold), text.size()));
  }
  return unfolded.append(text);
}

// A quoted string, or atoms and full stops.
NodeId ParseTokenValue(MailLexer& lexer, SyntaxTree& tree, HeaderNodeKind kind) {
  std::string value;
  lexer.SkipBlanksAndComments();
  if (lexer.Token() == TokenQuotedString) {
    TakeWord(lexer, value);
    lexer.SkipBlanksAndComments();
  } else {
    if (!IsOneOf(lexer.Token(), {TokenAtom, '.'})) ThrowHeaderSyntax();
    value = TakeAddressPart(lexer, {TokenAtom, '.'});
  }
  return NewTextNode(tree, kind, value);
}

// Many mailers forget the quotes around boundaries with equals signs and file names with blanks or
// parentheses, as in "scan (1).pdf". Only what stands apart behind the value is a comment.
std::string TakeUnquotedValue(MailLexer& lexer) {
  std::string value;
  size_t size = 0;  // without the comments behind it
  while (!IsFieldEnd(lexer.Token()) && lexer.Token() != ';') {
    const int16_t token = lexer.Token();
    const bool isApart = token == TokenBlank || (token == TokenComment && size < value.size());
    if (IsOneOf(token, {TokenBlank, TokenComment, TokenDomainLiteral})) {
      value += token == TokenBlank ? " " : Unfolded(lexer.TokenBytes());
      lexer.NextToken();
    } else {
      TakeWord(lexer, value);
    }
    if (!isApart) size = value.size();
  }
  value.resize(size);
  return value;
}

// Others forget that the text has quotes of its own, as in "a "b" c.txt".
std::string TakeQuotedValue(MailLexer& lexer) {
  std::string value;
  do {
    TakeWord(lexer, value);
  } while (!IsFieldEnd(lexer.Token()) && !IsOneOf(lexer.Token(), {TokenBlank, TokenComment, ';'}));
  return value;
}

std::string TakeParameterValue(MailLexer& lexer) {
  if (lexer.SkipBlanksAndComments() == TokenQuotedString) return TakeQuotedValue(lexer);
  std::string value = TakeUnquotedValue(lexer);
  if (value.empty()) ThrowHeaderSyntax();
  return value;
}

NodeId ParseParameter(MailLexer& lexer, SyntaxTree& tree) {
  const NodeId parameter = ParseTokenValue(lexer, tree, HeaderNodeKind::ParameterNode);
  Expect(lexer, '=');
  lexer.NextToken();
  const std::string value = TakeParameterValue(lexer);
  // An asterisk marks a value that is coded in its own way or a piece of one. An encoded word may go on in
  // the next piece.
  const bool isPiece = ConstCharsetText(tree.NodeText(parameter)).ToMacString().FindChar('*') != 0;
  const NodeId node =
      isPiece ? tree.NewNode(HeaderNodeKind::TextNode) : NewTextNode(tree, HeaderNodeKind::TextNode, value);
  if (isPiece) SetRawText(tree, node, value);
  tree.AddChild(parameter, node);
  return parameter;
}

}  // namespace

void ThrowHeaderSyntax() { throw vello_failure(1, FourChars("MPrs")); }

void SetRawText(SyntaxTree& tree, NodeId node, std::string_view rawText) {
  constexpr size_t kLongestRun = 253;
  std::array<char, 8192> block;
  CharsetText text(block.data(), block.size());
  text.Clear();
  while (!rawText.empty() && text.RoomFor(kCharsetUsAscii) > 0) {
    std::string_view run = rawText.substr(0, std::min(kLongestRun, text.RoomFor(kCharsetUsAscii)));
    text.AppendRun(run, kCharsetUsAscii);
    rawText.remove_prefix(run.size());
  }
  tree.SetNodeText(node, text.Packed());
}

NodeId ParseAddressList(MailLexer& lexer, SyntaxTree& tree, HeaderNodeKind kind) {
  return ParseAddresses(lexer, tree, kind, 0);
}

NodeId ParseNameList(MailLexer& lexer, SyntaxTree& tree, HeaderNodeKind kind) {
  NodeId list = tree.NewNode(kind);
  try {
    for (SkipSeparators(lexer); !IsFieldEnd(lexer.Token()); SkipSeparators(lexer)) {
      tree.AddChild(list, NewTextNode(tree, HeaderNodeKind::WordNode, ParseDottedName(lexer)));
    }
  } catch (const mac_error&) {
    // The names before the broken one are the list.
  }
  return list;
}

NodeId ParseDateField(MailLexer& lexer, SyntaxTree& tree, HeaderNodeKind kind) {
  NodeId field = tree.NewNode(kind);
  tree.AddChild(field, ParseDateTime(lexer, tree));
  return field;
}

NodeId ParseTextField(MailLexer& lexer, SyntaxTree& tree, HeaderNodeKind kind) {
  NodeId field = tree.NewNode(kind);
  tree.AddChild(field,
                NewTextNode(tree, HeaderNodeKind::TextNode, ParseText(lexer, Blanks::kKeep, Quotes::kKeep)));
  return field;
}

NodeId ParseWordField(MailLexer& lexer, SyntaxTree& tree, HeaderNodeKind kind) {
  return NewTextNode(tree, kind, ParseText(lexer, Blanks::kCollapse));
}

NodeId ParseParameterField(MailLexer& lexer, SyntaxTree& tree, HeaderNodeKind kind) {
  NodeId field = ParseTokenValue(lexer, tree, kind);
  while (lexer.Token() == ';') {
    lexer.NextToken();
    lexer.SkipBlanksAndComments();
    if (IsFieldEnd(lexer.Token()) || lexer.Token() == ';') continue;
    try {
      tree.AddChild(field, ParseParameter(lexer, tree));
    } catch (const vello_failure&) {
      // The value and the other parameters are good without the broken one.
    }
    while (!IsFieldEnd(lexer.Token()) && lexer.Token() != ';') lexer.NextToken();
  }
  return field;
}

std::string ParseText(MailLexer& lexer, Blanks blanks, Quotes quotes) {
  std::string text;
  while (!IsFieldEnd(lexer.Token())) {
    const bool isDelimited = IsOneOf(lexer.Token(), {TokenQuotedString, TokenComment, TokenDomainLiteral});
    if (lexer.Token() == TokenBlank) {
      text += blanks == Blanks::kCollapse ? " " : Unfolded(lexer.TokenBytes());
      lexer.NextToken();
    } else if (isDelimited && quotes == Quotes::kKeep) {
      text += Unfolded(lexer.TokenBytes());
      lexer.NextToken();
    } else if (lexer.Token() == TokenDomainLiteral) {
      text += '[';
      Take(lexer, text);
      text += ']';
    } else {
      Take(lexer, text);
    }
  }
  return text;
}

}  // namespace lark
