/*
 * Keeps the nodes in one growing deque, where a NodeId is an index, so parents refer to children
 * by number and At() is the single place that turns a number into a node.
 */
#include "convert/header/syntax_tree.h"

#include <algorithm>
#include <utility>

#include "convert/core/errors.h"

namespace lark {

NodeId SyntaxTree::NewNode(HeaderNodeKind kind) {
  if (nodes_.size() == kMaxNodes) throw mac_error(kMacFailure);
  nodes_.push_back({kind, {}, {}});
  return static_cast<NodeId>(nodes_.size() - 1);
}

void SyntaxTree::AddChild(NodeId parent, NodeId child) { At(parent).children.push_back(child); }

void SyntaxTree::RemoveChild(NodeId parent, NodeId child) {
  // Takes out the first entry equal to the child; when there is none, nothing happens.
  auto& children = At(parent).children;
  auto place = std::find(children.begin(), children.end(), child);
  if (place != children.end()) children.erase(place);
}

NodeId SyntaxTree::NthChild(NodeId node, size_t n) const {
  const auto& children = At(node).children;
  return n >= 1 && n <= children.size() ? children[n - 1] : kNoNode;
}

void SyntaxTree::SetNodeText(NodeId node, std::string_view text) {
  std::string& stored = At(node).text;
  // The old text's share is given back first. With 100 bytes in all, replacing 10 by 30 leaves 90
  // for the others and makes 120.
  size_t others = textBytes_ - stored.size();
  if (text.size() > kMaxTextBytes - others) throw mac_error(kMacFailure);
  stored.assign(text);
  textBytes_ = others + text.size();
}

const SyntaxTree::SyntaxNode& SyntaxTree::At(NodeId node) const {
  // Negative numbers, kNoNode among them, must be refused before the cast makes them huge.
  if (node < 0 || static_cast<size_t>(node) >= nodes_.size()) throw mac_error(kMacFailure);
  return nodes_[static_cast<size_t>(node)];
}

SyntaxTree::SyntaxNode& SyntaxTree::At(NodeId node) {
  return const_cast<SyntaxNode&>(std::as_const(*this).At(node));
}

}  // namespace lark
