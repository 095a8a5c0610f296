// Layers, and what the rows of their list do.
#pragma once

#include <span>

#include "document/node.h"

struct Edit;
struct Editor;

void choose_layer(Editor& editor, Id layer);  // where new objects go

// Each chooses the layer that it adds, or one that is left.
void add_layer(Editor& editor);
void add_layer_with_selection(Editor& editor);
void delete_layer(Editor& editor);
void merge_layers(Editor& editor, std::span<const Id> layers, Id into);  // what lies in them keeps its order and place
void put_in_one_layer(Editor& editor);                                   // all but template layers

void add_sublayer(Edit& e);
void set_template(Edit& e, Id layer, bool on);
void take_next_color(Edit& e, Id layer);
void raise_layer(Edit& e, Id layer);
void toggle(Editor& editor, Id object, bool Node::*flag);  // `visible` or `locked`
