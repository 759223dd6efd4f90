#pragma once

#include "convert/core/memory_stream.h"
#include "convert/header/syntax_tree.h"

namespace lark {

// Appends one field of a header as text: its name, its value and a CR. Long lists of addresses and parameters
// are folded between two items. Fields of kinds that have no name, such as Content-Disposition, write
// nothing.
//
// Line ends and NUL bytes in a value can't start another field: they become blanks, in the tree's
// unstructured texts too.
void WriteHeaderField(SyntaxTree& tree, ByteBuffer& out, NodeId field);

}  // namespace lark
