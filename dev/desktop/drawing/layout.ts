/**
 * NAME     layout: positions every node of a window
 * PURPOSE  Lays out rows and columns on whole points, so that edges are sharp at any scale.
 * SCOPE    layWindowContent
 */
import type { Box, Chart, Field, Node, Pick, Point, Rect, Text, Tone } from "../scene.ts";
import {
  addElement,
  colour,
  intersect,
  writeText,
  type Element,
  type ElementKind,
  type LayoutResult,
} from "./layout-result.ts";
import { icon } from "./icons.ts";
import { stops, textWidth, textStyles, wrap, type TextStyleName } from "./text-metrics.ts";

/** What layout needs to know about a window besides its nodes. */
export interface LayoutContext {
  window: string;
  /**
   * Selects the palette in `colour`. A box with `paper` turns it off for itself and everything
   * inside it.
   */
  dark: boolean;
  /** The focused field and its selection, or a button. */
  focus: { id: string; start: number; end: number } | null;
  /** The scroll offset of each scrollable box. */
  scrolled: ReadonlyMap<string, number>;
}

/**
 * Travels down the tree. A box that needs another clip, parent or theme makes a copy, so its
 * siblings keep theirs. The copies still share the lists in `layout`, except where a scrolling box
 * or a cut field swaps in its own `paint`.
 */
interface Context extends LayoutContext {
  layout: LayoutResult;
  clip: Rect;
  parent: number;
}
interface Size {
  width: number;
  height: number;
}

const CONTROL = 30;
const FIELD_PAD = 10;

/**
 * Appends to `layout` and returns nothing. `at` is both the place of the content and the first
 * clip, and `parent` is the element index that the outermost elements hang from.
 */
export function layWindowContent(
  content: Node,
  at: Rect,
  around: LayoutContext,
  layout: LayoutResult,
  parent: number,
): void {
  // The cache is keyed by node identity, so a node changed in place since the last layout would
  // otherwise keep its old size.
  sizes.clear();
  place(content, at, { ...around, layout, clip: at, parent });
}

// ---- sizes ----------------------------------------------------------------------------------------------------------

/** The sizes of the window's nodes, by the room that they have. Each box around a node asks for them again. */
const sizes = new Map<Node, Map<number, Size>>();

/**
 * A fixed width or height wins over the natural one. A fixed width also becomes the room for the
 * content: a text of width 100 in a room of 400 wraps at 100. The cache key is still the room that
 * was offered, 400.
 */
function sizeOf(node: Node, room: number): Size {
  const known = sizes.get(node)?.get(room);
  if (known) return known;
  const own = naturalSize(node, node.width ?? room);
  const size = { width: node.width ?? own.width, height: node.height ?? own.height };
  sizes.set(node, (sizes.get(node) ?? new Map<number, Size>()).set(room, size));
  return size;
}

function naturalSize(node: Node, room: number): Size {
  switch (node.is) {
    case "column":
    case "row":
      return boxSize(node, room);
    case "text": {
      const type = node.type ?? "text";
      const lines = wrap(node.text, type, room);
      // The width is that of the widest wrapped line, not of the room, so a short text can be
      // centred or packed by its box.
      const width = Math.max(...lines.map((l) => textWidth(node.text.slice(l.start, l.end), type)));
      return { width: Math.ceil(width), height: lines.length * textStyles[type].line };
    }
    case "button": {
      // A button with an icon is 16 + 14 = 30 wide, which makes it a square of side `CONTROL`. A
      // label gets 14 points on each side instead.
      const words = node.name && !node.icon ? Math.ceil(textWidth(node.name, "label")) : 16;
      return { width: words + (node.icon ? 14 : 28), height: CONTROL };
    }
    case "check":
    case "radio":
    case "switch":
      return { width: 28 + Math.ceil(textWidth(node.name, "text")), height: 22 };
    case "pick":
      // Measured over all the options, so the control keeps its width when another value is
      // picked.
      return {
        width: 44 + Math.max(...node.options.map((o) => Math.ceil(textWidth(o, "text")))),
        height: CONTROL,
      };
    case "field":
      return { width: room, height: node.long ? longHeight(node, room) : CONTROL };
    case "chart":
      return { width: room, height: 260 };
    case "drawing":
      return { width: node.width, height: node.height };
    case "line":
      return { width: 1, height: 1 };
  }
}

/**
 * A pair holds the vertical padding first, then the horizontal.
 */
function padOf(box: Box): { across: number; down: number } {
  const pad = box.pad ?? 0;
  return typeof pad === "number" ? { down: pad, across: pad } : { down: pad[0], across: pad[1] };
}
/**
 * Hidden children are dropped before the gaps are counted, so they leave no empty space behind.
 */
const shown = (box: Box) => box.children.filter((child) => !child.hidden);

/**
 * Measures a box from its children, padding and gaps. It ignores the box's own `height`, which
 * `sizeOf` applies; `placeBox` relies on this to learn how tall scrolled content really is.
 */
function boxSize(box: Box, room: number): Size {
  const pad = padOf(box);
  const inner = (box.width ?? room) - pad.across * 2;
  const children = shown(box);
  const gaps = (box.gap ?? 0) * Math.max(0, children.length - 1);
  if (box.is === "column") {
    const sizes = children.map((child) => sizeOf(child, inner));
    return {
      width: Math.max(0, ...sizes.map((s) => s.width)) + pad.across * 2,
      height: sizes.reduce((sum, s) => sum + s.height, gaps) + pad.down * 2,
    };
  }
  // Widths must come first, because the height of a wrapped text depends on the width that its
  // share of the row leaves it.
  const widths = rowWidths(box, children, inner);
  const heights = children.map((child, i) => sizeOf(child, widths[i] ?? 0).height);
  return {
    width: widths.reduce((sum, w) => sum + w, gaps) + pad.across * 2,
    height: Math.max(0, ...heights) + pad.down * 2,
  };
}

function rowWidths(box: Box, children: Node[], inner: number): number[] {
  const gaps = (box.gap ?? 0) * Math.max(0, children.length - 1);
  // Each child that does not grow is measured against the whole inner width, not against what its
  // siblings leave. A crowded row can therefore be wider than its box, and its growing children
  // then get 0.
  const fixed = children.map((child) => (child.grow ? 0 : sizeOf(child, inner).width));
  return share(children, fixed, inner - gaps - fixed.reduce((sum, w) => sum + w, 0));
}

/** Divides the remaining space among the children that grow, in whole points. */
function share(children: Node[], fixed: number[], left: number): number[] {
  let parts = children.reduce((sum, child) => sum + (child.grow ?? 0), 0);
  let rest = Math.max(0, left);
  return children.map((child, i) => {
    if (!child.grow) return fixed[i] ?? 0;
    // Each part is taken from what is still left, so rounding errors do not add up. With 100
    // points and three children of `grow` 1, the parts are 33, then 67 / 2 rounded to 34, then the
    // last 33.
    const part = Math.round((rest * child.grow) / parts);
    parts -= child.grow;
    rest -= part;
    return part;
  });
}

// ---- places ---------------------------------------------------------------------------------------------------------

function place(node: Node, at: Rect, to: Context): void {
  // A node draws in the rectangle that its parent worked out. Paint is kept in call order, so each
  // case must paint a background before the words or icon on top of it.
  switch (node.is) {
    case "column":
    case "row":
      return placeBox(node, at, to);
    case "text":
      return placeText(node, at, to);
    case "button": {
      const isTab = node.look === "tab";
      // The check for an id matters when nothing has the focus: `to.focus?.id` is then undefined
      // and would equal the missing id of a button.
      tell(to, at, isTab ? "tab" : "button", node, {
        enabled: !node.disabled,
        selected: node.selected ?? false,
        focused: node.id !== undefined && to.focus?.id === node.id,
      });
      const main = node.look === "main";
      const bare = node.look === "quiet" || (isTab && !node.selected);
      if (!bare)
        paintBox(to, at, { fill: main ? "accent" : isTab ? "ground" : "button", radius: 7 });
      // The order decides: a disabled main button gets the faint ink, not the one meant for the
      // accent colour.
      const ink: Tone = node.disabled ? "faint" : main ? "on-accent" : bare ? "quiet" : "words";
      if (node.icon) return paintIcon(to, node.icon, at, ink);
      return centred(to, node.name, "label", ink, at);
    }
    case "check":
    case "radio":
    case "switch": {
      tell(to, at, node.is, node, { enabled: !node.disabled, selected: node.on });
      paintTick(to, node.is, node.on, { x: at.x, y: at.y + 3, width: 16, height: 16 });
      return line(to, node.name, "text", "words", { x: at.x + 26, y: at.y + 1 });
    }
    case "pick":
      return placePick(node, at, to);
    case "field":
      return placeField(node, at, to);
    case "chart":
      return placeChart(node, at, to);
    case "drawing":
      tell(to, at, "image", node);
      to.layout.paint.push({ is: "svg", at, svg: node.svg, radius: node.radius });
      return;
    case "line":
      return paintBox(to, at, { fill: "line" });
  }
}

function placeBox(box: Box, at: Rect, around: Context): void {
  const outer = box.paper ? { ...around, dark: false } : around;
  // A box without `as` adds no element, and its children attach to the nearest ancestor that has
  // one.
  const index = box.as
    ? tell(outer, at, box.as === "tabs" ? "tabs" : box.as, box, {
        selected: box.selected ?? false,
      })
    : outer.parent;
  const fill = box.selected && box.as === "row" ? "select" : box.fill;
  if (fill || box.edge) paintBox(outer, at, { fill, edge: box.edge, radius: box.radius });
  // Only a scrolling box narrows the clip; other boxes let their children overflow. A scrolling
  // box wholly out of view has no clip left, so its children are skipped.
  const clip = box.scroll ? intersect(outer.clip, at) : outer.clip;
  if (!clip) return;
  const to: Context = { ...outer, parent: index, clip };
  if (!box.scroll) return placeChildren(box, at, to);
  // Only `paint` is new here. Elements, words, scrolls and carets still go straight to the outer
  // lists, while the drawing is collected so that it can be wrapped in one clip.
  const inside: LayoutResult = { ...outer.layout, paint: [] };
  const moved = outer.scrolled.get(box.id ?? "") ?? 0;
  // The content is at least as tall as the box, so that growing children can fill a box that has
  // nothing to scroll.
  const height = Math.max(at.height, boxSize({ ...box, width: at.width }, at.width).height);
  // The children move up by the scroll offset but the clip stays where it is, which is how `tell`
  // and `writeText` know what has scrolled out of view.
  placeChildren(box, { ...at, y: at.y - moved, height }, { ...to, layout: inside });
  outer.layout.paint.push({ is: "clip", at, radius: box.radius, paint: inside.paint });
  outer.layout.scrolls.push({ id: box.id ?? "", at, most: height - at.height });
  if (height > at.height) {
    // The thumb is as long in proportion as the visible part, but at least 32. For a box of 200
    // and content of 400 it is 200 * 200 / 400 - 8 = 92. Scrolled fully, `travel` is 200 - 92 - 8
    // = 100, so the thumb ends 4 points above the bottom.
    const length = Math.max(32, (at.height * at.height) / height - 8);
    const travel = (moved / (height - at.height)) * (at.height - length - 8);
    const thumb = { x: at.x + at.width - 9, y: at.y + 4 + travel, width: 5, height: length };
    // Painted into the outer list after the clip, so the thumb lies over the content.
    paintBox(outer, thumb, { fill: "edge", radius: 3 });
  }
}

/**
 * Works for both directions: `long`, `along` and `length` follow the direction of the box, and
 * `wide`, `across` and `aside` run at right angles to it.
 */
function placeChildren(box: Box, at: Rect, to: Context): void {
  const pad = padOf(box);
  const inner = {
    x: at.x + pad.across,
    y: at.y + pad.down,
    width: at.width - pad.across * 2,
    height: at.height - pad.down * 2,
  };
  const children = shown(box);
  const isRow = box.is === "row";
  const gap = box.gap ?? 0;
  const gaps = gap * Math.max(0, children.length - 1);
  const align = box.align ?? (isRow ? "center" : "stretch");
  const long = isRow ? inner.width : inner.height;
  const wide = isRow ? inner.height : inner.width;
  const fixed = isRow
    ? rowWidths(box, children, inner.width)
    : children.map((child) => (child.grow ? 0 : sizeOf(child, inner.width).height));
  const used = fixed.reduce((sum, length) => sum + length, gaps);
  // `rowWidths` has already shared out the free space of a row; a column still has to do it here.
  const lengths = isRow ? fixed : share(children, fixed, long - used);
  const left = Math.max(0, long - lengths.reduce((sum, length) => sum + length, gaps));
  const pack = box.pack ?? "start";
  // The free space is added to the normal gap. With 60 points left and three children, each of the
  // two gaps gains 30. A single child stays at the start.
  const between = pack === "apart" && children.length > 1 ? left / (children.length - 1) : 0;
  let along = pack === "center" ? left / 2 : pack === "end" ? left : 0;
  for (const [i, child] of children.entries()) {
    const length = lengths[i] ?? 0;
    const own = isRow ? sizeOf(child, length).height : sizeOf(child, inner.width).width;
    const fixedAcross = isRow ? child.height : child.width;
    // When stretching, a child's own fixed size still wins. Otherwise the child keeps its natural
    // size, cut to the room in the box.
    const across = align === "stretch" ? (fixedAcross ?? wide) : Math.min(own, wide);
    const aside = align === "center" ? (wide - across) / 2 : align === "end" ? wide - across : 0;
    // Only the position is rounded. `along` keeps its fraction, so the rounding does not build up
    // from child to child.
    const x = Math.round(inner.x + (isRow ? along : aside));
    const y = Math.round(inner.y + (isRow ? aside : along));
    place(child, { x, y, width: isRow ? length : across, height: isRow ? across : length }, to);
    along += length + gap + between;
  }
}

function placeText(node: Text, at: Rect, to: Context): void {
  const type = node.type ?? "text";
  const kind = node.as ?? "text";
  // A caption is painted and its words are recorded, but it gets no element.
  if (kind !== "caption") tell(to, at, kind, { ...node, name: node.text });
  const ink = node.ink ?? (kind === "link" ? "accent" : "words");
  let y = at.y;
  // The extra point of room keeps a line that only just fitted when it was measured from breaking
  // here, which would need more height than the node was given.
  for (const { start, end } of wrap(node.text, type, at.width + 1)) {
    const words = node.text.slice(start, end);
    const free = at.width - textWidth(words, type);
    const aside = node.align === "center" ? free / 2 : node.align === "end" ? free : 0;
    line(to, words, type, ink, { x: at.x + aside, y });
    y += textStyles[type].line;
  }
}

/**
 * Draws the closed control only. The options play no part here; they only set the width in
 * `naturalSize`.
 */
function placePick(node: Pick, at: Rect, to: Context): void {
  tell(to, at, "pick", node);
  paintBox(to, at, { fill: "control", radius: 7 });
  line(to, node.value, "text", "words", { x: at.x + 12, y: at.y + 5 });
  paintIcon(
    to,
    "down",
    { x: at.x + at.width - 26, y: at.y, width: 16, height: at.height },
    "quiet",
  );
}

// ---- fields ---------------------------------------------------------------------------------------------------------

export interface FieldLine {
  /**
   * Offsets into the whole shown text, with `end` exclusive. The newline after a paragraph belongs
   * to no line.
   */
  start: number;
  end: number;
  type: TextStyleName;
  /** Relative to the field's top left corner. */
  x: number;
  y: number;
}

/** Returns a field's text as displayed: dots for a password. */
function shownText(field: Field): string {
  // One dot for each UTF-16 unit, so that offsets into the value and into the shown text stay the
  // same.
  return field.secure ? "•".repeat(field.value.length) : field.value;
}

/**
 * Measuring, painting and finding the clicked character all use these lines, so a change here
 * reaches all three. They agree only if each passes the same width.
 */
function fieldLines(field: Field, width: number): FieldLine[] {
  const text = shownText(field);
  const bare = field.look === "bare";
  const aside = bare ? 0 : FIELD_PAD + (field.search ? 20 : 0);
  const type = field.type ?? (field.long ? "read" : "text");
  // A one-line field is never wrapped. Its text may run past the edge, and `scrolledBy` shifts it.
  if (!field.long) {
    const y = (CONTROL - textStyles[type].line) / 2;
    return [{ start: 0, end: text.length, type, x: aside, y: bare ? 0 : y }];
  }
  const lines: FieldLine[] = [];
  let y = bare ? 0 : 8;
  let from = 0;
  for (const [i, paragraph] of text.split("\n").entries()) {
    const own = field.titled && i === 0 ? "heading" : type;
    for (const { start, end } of wrap(paragraph, own, width - aside * 2)) {
      lines.push({ start: from + start, end: from + end, type: own, x: aside, y });
      y += textStyles[own].line;
    }
    // The extra 1 is the newline that `split` removed. In "ab\ncd" the second paragraph starts at
    // 3, so its line runs from 3 to 5.
    from += paragraph.length + 1;
    if (field.titled) y += 10; // paragraphs are spaced apart
  }
  return lines;
}

function longHeight(field: Field, width: number): number {
  const last = fieldLines(field, width).at(-1);
  // Adds the same 8 points below the last line as above the first. The space after the last
  // paragraph of a titled field is not counted.
  return last ? last.y + textStyles[last.type].line + (field.look === "bare" ? 0 : 8) : CONTROL;
}

/** How far a one-line field's text is moved to the left, so that the end of its selection shows. */
function scrolledBy(field: Field, width: number, selectionEnd: number): number {
  // Long and bare fields are not cut at their edges, so they are never shifted.
  const [only] = field.long || field.look === "bare" ? [] : fieldLines(field, width);
  if (!only) return 0;
  const caret = stops(shownText(field), only.type)[selectionEnd] ?? 0;
  // With a width of 200, text starting at 10 and a caret at 250, the room is 200 - 10 - 10 = 180,
  // so the text moves 70 to the left.
  return Math.max(0, caret - (width - only.x - FIELD_PAD));
}

/** Returns the text offset nearest to a point. `selected` is what the focused field has selected. */
export function placeInField(
  field: Field,
  at: Rect,
  point: Point,
  selected: { anchor: number; caret: number } | null,
): number {
  const lines = fieldLines(field, at.width);
  // Takes the first line whose bottom is below the point. A point above the text gives the first
  // line, and one below it the last.
  const line = lines.find((l) => point.y < at.y + l.y + textStyles[l.type].line) ?? lines.at(-1);
  if (!line) return 0;
  const x = stops(shownText(field).slice(line.start, line.end), line.type);
  const end = selected ? Math.max(selected.anchor, selected.caret) : 0;
  // Adds back the shift that `placeField` applied when painting. Both must follow the end of the
  // selection, or a click in a shifted field would land on the wrong character.
  const from = point.x - at.x - line.x + scrolledBy(field, at.width, end);
  let best = 0;
  // With stops at 0, 8 and 16, a point at 11 gives index 1. On a tie the earlier stop wins.
  for (const [i, stop] of x.entries())
    if (Math.abs(stop - from) < Math.abs((x[best] ?? 0) - from)) best = i;
  return line.start + best;
}

function placeField(field: Field, at: Rect, to: Context): void {
  if (field.shell) return placeTerminal(field, at, to);
  const focus = to.focus?.id === field.id ? to.focus : null;
  tell(to, at, field.long ? "document" : "field", field, {
    value: field.secure ? "" : field.value,
    name: field.name || field.value,
    enabled: !field.disabled,
    focused: focus !== null,
    secure: field.secure ?? false,
    search: field.search ?? false,
  });
  if (field.look !== "bare")
    paintBox(to, at, { fill: "ground", edge: focus ? "accent" : "edge", radius: 7 });
  if (field.search) paintIcon(to, "search", { ...at, x: at.x + 8, width: 16 }, "faint");
  const text = shownText(field);
  const isCut = !field.long && field.look !== "bare";
  const clip = intersect(to.clip, at) ?? at;
  // A framed one-line field collects its paint apart, to be clipped to the frame. The narrower
  // clip also keeps words beyond the edge from being recorded.
  const inside: Context = isCut ? { ...to, clip, layout: { ...to.layout, paint: [] } } : to;
  // Without the focus the end counts as 0, so the field shows the start of its text.
  const moved = scrolledBy(field, at.width, focus?.end ?? 0);
  for (const part of fieldLines(field, at.width)) {
    const y = at.y + part.y;
    const x = at.x + part.x - moved;
    const words = text.slice(part.start, part.end);
    // Goes before the text, so that the highlight lies behind the letters.
    if (focus) paintSelection(inside, words, part, focus, { x, y });
    line(inside, words, part.type, "words", { x, y });
    if (!text && field.hint) line(inside, field.hint, part.type, "faint", { x, y });
  }
  if (isCut) to.layout.paint.push({ is: "clip", at, radius: 7, paint: inside.layout.paint });
}

/** Its size is that of the window, however much it has printed. */
function placeTerminal(field: Field, at: Rect, to: Context): void {
  const focus = to.focus?.id === field.id ? to.focus : null;
  const { value, cursor = value.length, inks = [] } = field;
  // The printed text can be taller than the view, so the element gets only the visible part of the
  // rectangle.
  tell(to, intersect(at, to.clip) ?? at, "terminal", field, { value, focused: focus !== null });
  const { window, clip } = to;
  for (const { start, end, type, x, y } of fieldLines(field, at.width)) {
    const place = { x: at.x + x, y: at.y + y };
    const words = value.slice(start, end);
    if (focus && focus.start < focus.end)
      paintSelection(to, words, { start, end, type, x, y }, focus, place);
    // Decides which line owns a cursor at its end. Before a newline or at the end of the value it
    // is this line; where a long line was wrapped it is the next one, so the cursor is not drawn
    // twice.
    const next = value[end] === "\n" || end === value.length ? end + 1 : end;
    if (cursor >= start && cursor < next) paintCursor(to, place, cursor - start, focus !== null);
    // Keeps the colours that overlap this line and makes them relative to it. On a line from 5 to
    // 10, a colour from 3 to 12 becomes 0 to 5.
    const own = inks
      .filter((one) => one.start < end && one.end > start)
      .map((one) => ({
        start: Math.max(0, one.start - start),
        end: Math.min(end, one.end) - start,
        ink: colour(one.ink, to.dark),
      }));
    const ink = colour("words", to.dark);
    writeText(to.layout, { text: words, type, ink, inks: own, at: place, window, clip });
  }
}

/**
 * Multiplies the column by the width of one digit, so it relies on all terminal characters being
 * equally wide. Only a focused cursor is reported as a caret; otherwise it is just an outline.
 */
function paintCursor(to: Context, line: Point, column: number, isFocused: boolean): void {
  const width = textWidth("0", "terminal");
  const box = { x: line.x + column * width, y: line.y, width, height: textStyles.terminal.line };
  if (isFocused) to.layout.carets.push(box);
  paintBox(to, box, isFocused ? { fill: "#A4ADB999" } : { edge: "faint" });
}

function paintSelection(
  to: Context,
  words: string,
  part: FieldLine,
  focus: { start: number; end: number },
  at: Point,
): void {
  const from = Math.max(focus.start, part.start);
  const until = Math.min(focus.end, part.end);
  if (from > until) return;
  const x = stops(words, part.type);
  const left = at.x + (x[from - part.start] ?? 0);
  const height = textStyles[part.type].line;
  const width = (x[until - part.start] ?? 0) - (x[from - part.start] ?? 0);
  if (width > 0) return paintBox(to, { x: left, y: at.y, width, height }, { fill: "select" });
  // A selection that merely touches the line has no width and draws nothing. Only an empty
  // selection becomes a caret.
  if (focus.start !== focus.end) return;
  const caret = { x: left - 0.5, y: at.y + 2, width: 1.5, height: height - 4 };
  to.layout.carets.push(caret);
  paintBox(to, caret, { fill: "words" });
}

// ---- a chart --------------------------------------------------------------------------------------------------------

function placeChart(chart: Chart, at: Rect, outer: Context): void {
  // The chart's own element becomes the parent of its bars.
  const parent = tell(outer, at, "image", chart);
  const to = { ...outer, parent };
  const foot = at.y + at.height - 26;
  // Five lines make four steps. At a height of 260 a step is 55, and the top line lies 14 points
  // below the top edge.
  const step = Math.floor((at.height - 40) / 4);
  for (let i = 0; i <= 4; i++)
    paintBox(to, { x: at.x, y: foot - i * step, width: at.width, height: 1 }, { fill: "line" });
  const most = Math.max(...chart.bars.map((bar) => bar.value));
  const pitch = Math.floor(at.width / chart.bars.length);
  const width = Math.round(pitch * 0.6);
  for (const [i, bar] of chart.bars.entries()) {
    // The highest bar reaches 3.6 of the 4 steps, so it stays below the top line.
    const height = Math.round((bar.value / most) * step * 3.6);
    const x = at.x + i * pitch + Math.round((pitch - width) / 2);
    const box = { x, y: foot - height, width, height };
    tell(to, box, "image", { id: `${chart.id}.${i}`, name: `${bar.name}, ${bar.value}` });
    paintBox(to, box, { fill: bar.strong ? "#6F7F92" : "#C3CBD4", radius: 5 });
    const name = { x: at.x + i * pitch, y: foot + 6, width: pitch, height: 18 };
    centred(to, bar.name, "hint", "quiet", name);
  }
}

// ---- ink ------------------------------------------------------------------------------------------------------------

function tell(
  to: Context,
  at: Rect,
  kind: ElementKind,
  node: { id?: string; name?: string; help?: string; value?: string },
  more: Partial<Element> = {},
): number {
  // A node wholly outside the clip is not recorded. Returning the parent's index lets its children
  // attach to the nearest recorded ancestor. A node partly in view keeps its full rectangle.
  if (!intersect(at, to.clip)) return to.parent;
  const { parent, window } = to;
  const { id = "", name = "", value = "", help = "" } = node;
  // `more` is spread last, so a caller can replace the value taken from the node.
  return addElement(to.layout, { id, kind, name, at, parent, window }, { value, help, ...more });
}

/**
 * Turns tones into colours for the current theme and leaves a missing fill or edge undefined. It
 * does not check the clip; boxes that scroll out of view are hidden by the clip paint around them.
 */
function paintBox(
  to: Context,
  at: Rect,
  look: { fill?: Tone | undefined; edge?: Tone | undefined; radius?: number | undefined },
): void {
  to.layout.paint.push({
    is: "box",
    at,
    fill: look.fill && colour(look.fill, to.dark),
    edge: look.edge && colour(look.edge, to.dark),
    radius: look.radius,
  });
}

function line(to: Context, text: string, type: TextStyleName, ink: Tone, at: Point): void {
  const { layout, window, clip } = to;
  writeText(layout, { text, type, ink: colour(ink, to.dark), at, window, clip });
}

/**
 * A text wider than the rectangle starts left of it and overflows equally on both sides.
 */
function centred(to: Context, text: string, type: TextStyleName, ink: Tone, at: Rect): void {
  const x = at.x + (at.width - textWidth(text, type)) / 2;
  line(to, text, type, ink, { x, y: at.y + (at.height - textStyles[type].line) / 2 });
}

function paintIcon(to: Context, name: Parameters<typeof icon>[0], at: Rect, ink: Tone): void {
  const box = {
    x: at.x + Math.round((at.width - 16) / 2),
    y: at.y + Math.round((at.height - 16) / 2),
    width: 16,
    height: 16,
  };
  to.layout.paint.push({ is: "svg", at: box, svg: icon(name, colour(ink, to.dark)) });
}

function paintTick(to: Context, is: "check" | "radio" | "switch", on: boolean, at: Rect): void {
  const round = is !== "check";
  // A switch is 22 wide and starts 2 points further left, so it ends 6 points before the label.
  const box = is === "switch" ? { ...at, width: 22, x: at.x - 2 } : at;
  paintBox(to, box, {
    fill: on ? "accent" : "ground",
    edge: on ? "accent" : "edge",
    radius: round ? 8 : 4,
  });
  if (is === "check" && on) return paintIcon(to, "tick", at, "on-accent");
  // An empty check or radio is finished once its box is painted, but a switch has a knob in both
  // states.
  if (is === "check" || (is === "radio" && !on)) return;
  // The 6-point radio dot has 5 points on either side. The 10-point knob sits 3 points from the
  // left end when off, and at 9, so 3 from the right end, when on.
  const x = is === "radio" ? at.x + 5 : on ? box.x + 9 : box.x + 3;
  const size = is === "radio" ? 6 : 10;
  const dot = { x, y: at.y + (16 - size) / 2, width: size, height: size };
  paintBox(to, dot, { fill: on ? "on-accent" : "edge", radius: size / 2 });
}
