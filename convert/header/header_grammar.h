#pragma once

#include <string>

#include "convert/header/mail_lexer.h"
#include "convert/header/syntax_tree.h"

namespace lark {

// The productions read the body of one header field, from its first token to the first one that doesn't
// belong to it, and return a new node that holds the value. Texts become runs of their charset. A text
// of more than 253 bytes is cut: a long subject is better than none.
//
// What breaks the grammar throws vello_failure {1, 'MPrs'}.

// A broken address is left out; that of a sender leaves its name.
NodeId ParseAddressList(MailLexer& lexer, SyntaxTree& tree, HeaderNodeKind kind);
// A broken name ends its list quietly: the ones before it are kept.
NodeId ParseNameList(MailLexer& lexer, SyntaxTree& tree, HeaderNodeKind kind);

// Takes any words as day, month, year and zone; reading the date tells whether it is one.
NodeId ParseDateField(MailLexer& lexer, SyntaxTree& tree, HeaderNodeKind kind);

// The whole body, such as a subject or a message identifier.
NodeId ParseTextField(MailLexer& lexer, SyntaxTree& tree, HeaderNodeKind kind);

// The whole body as the field node's own text, with single blanks.
NodeId ParseWordField(MailLexer& lexer, SyntaxTree& tree, HeaderNodeKind kind);

// A value with parameters, such as a content type. A broken parameter is left out.
NodeId ParseParameterField(MailLexer& lexer, SyntaxTree& tree, HeaderNodeKind kind);

// The body of an unstructured field up to its end, still with its encoded words. Each blank run becomes one
// blank or stays as it is, without its line ends. What somebody wrote, such as a subject, keeps its quotes
// and backslashes; other values read better without them.
enum class Blanks { kKeep, kCollapse };
enum class Quotes { kKeep, kDrop };
std::string ParseText(MailLexer& lexer, Blanks blanks, Quotes quotes = Quotes::kDrop);

// Gives a node its text as it came, with its encoded words, up to the size of a block.
void SetRawText(SyntaxTree& tree, NodeId node, std::string_view rawText);

[[noreturn]] void ThrowHeaderSyntax();

}  // namespace lark
