/**
 * NAME     parse: reads the text of a Motion template
 * PURPOSE  Finds its canvas, its fonts, its scene objects and the controls that it publishes.
 * NOTES    One pass with bounds, since anyone can publish a template. Throws for a text that it can't read.
 */
import { decodeXmlText } from "../xml-text.ts";
import { isContainer, keyOf, type Scene, type SceneObject, type Seen } from "./key-rules.ts";

/**
 * A scene field stays absent when its element is missing or doesn't hold a finite number. The
 * params keep the order in which the targets stand in the text.
 */
export interface ParsedTemplate extends Scene {
  scene: { width?: number; height?: number; frameRate?: number };
  fonts: string[];
  params: PublishedControl[];
}
export interface PublishedControl {
  name: string;
  key: string | null;
  seen: Seen | null;
  /** Why there is no key. */
  why?: string;
  object: Pick<SceneObject, "kind">;
  channel: Channel;
}
export interface Channel {
  value?: number;
  default?: number;
  /** The entries of a menu. */
  choices?: string[];
}

/**
 * These bounds are checked before an element is opened, so a text that passes one of them throws
 * instead of growing the stack or the tables further. Fonts are the exception: from the 65th on
 * they are dropped without an error.
 */
const MAX_DEPTH = 512;
const MAX_ELEMENTS = 2_000_000;
const MAX_FONTS = 64;

/** Channels and bookkeeping, which can carry ids but are no objects of the scene. */
const NO_OBJECTS = new Set("parameter factory curve entry target keypoint timemarker".split(" "));
const REFERENCES = new Set(
  "sourceChannelRef sourceParentChannelRef offsetChannelRef minChannelRef maxChannelRef".split(" "),
);
/**
 * These tags begin with an empty text that readElements fills. The closed callback has a branch
 * for each of the first five and takes what remains for a reference, so a tag added here needs its
 * own branch there.
 */
const WITH_TEXT = new Set([..."description width height frameRate font".split(" "), ...REFERENCES]);

/**
 * Sticky, so it matches just at lastIndex and never searches ahead. A quoted value may hold "<" or
 * ">". The third group keeps the slash of a self-closing tag, which readElements looks for at its
 * end.
 */
const TAG = /<(\/?)([A-Za-z_][\w:.-]*)((?:[^<>"']|"[^"]*"|'[^']*')*)>/y;
/** Begins only where a name does. A long word would be tried again from each of its letters. */
const ATTRIBUTE = /(?<![\w:.-])([A-Za-z_][\w:.-]*)\s*=\s*(?:"([^"]*)"|'([^']*)')/g;
/**
 * The empty string that attributeIn returns for a missing id fails this too.
 */
const ID = /^\d{1,12}$/;
const FONT = /^[\w .,&'()+-]{1,120}$/;

interface Element {
  tag: string;
  /** Its attributes as written. Most are never needed, and a template has a hundred thousand. */
  markup: string;
  /** Null where it is not gathered. */
  text: string | null;
  /** The scene object that it is or sits in. */
  object: SceneObject | null;
  /** Of a parameter: the ids that lead to it from its object. */
  path: string;
}
/**
 * The channel is kept as written for keyOf. The path is the same without a leading "./", which is
 * the form in which parameters are stored.
 */
interface Target {
  object: string;
  path: string;
  channel: string;
  name: string;
}

/**
 * Control runs in three steps: wantedChannels scans for the places worth keeping, readElements
 * calls opened and closed for each element, and the tables are joined once the pass is over. The
 * join has to wait, because a target, a reference or a factory's description may stand before or
 * after what it names.
 */
export function parseMotionTemplate(text: string): ParsedTemplate {
  const factories = new Map<string, string>();
  const factoryOf = new Map<SceneObject, string>();
  const objectTable = new Map<string, SceneObject>();
  const references: string[] = [];
  const targets: Target[] = [];
  const channels = new Map<string, Channel>();
  const wanted = wantedChannels(text);
  const scene: ParsedTemplate["scene"] = {};
  const fonts = new Set<string>();

  const opened = (element: Element, parent: Element | undefined) => {
    const { tag, markup } = element;
    if (tag === "parameter") {
      const id = attributeIn(markup, "id");
      // Ids add up along nested parameters: 100 within 2 gives "2/100". A parameter without an id
      // takes the path of the one above it, and one directly under an object starts afresh.
      const above = parent?.tag === "parameter" ? parent.path : "";
      element.path = above && id ? `${above}/${id}` : above || id;
      const place = `${element.object?.id} ${element.path}`;
      if (wanted.has(place)) channels.set(place, valuesOf(attributesOf(markup)));
    } else if (tag === "curve" || tag === "entry") {
      // The path belongs to the parameter around a curve or an entry, so the lookup goes through
      // the parent. It finds nothing where no target names that parameter.
      const channel = channels.get(`${parent?.object?.id} ${parent?.path}`);
      if (channel && parent?.tag === "parameter") addToChannel(channel, tag, attributesOf(markup));
    } else if (tag === "target") {
      // wantedChannels takes targets wherever they stand, but only those directly under
      // publishSettings become controls. The wanted set may therefore hold more places than are
      // used.
      if (parent?.tag !== "publishSettings") return;
      const channel = attributeIn(markup, "channel");
      const path = channel.replace(/^\.\//, "");
      const object = attributeIn(markup, "object");
      targets.push({ object, path, channel, name: attributeIn(markup, "name") });
    } else if (!NO_OBJECTS.has(tag)) {
      const id = attributeIn(markup, "id");
      // The first element with an id keeps it. A later one with the same id, or one with no usable
      // id, still passes on the object around it, so its parameters count as that object's.
      if (!ID.test(id) || objectTable.has(id)) return;
      const name = attributeIn(markup, "name");
      // The right side is read before the assignment, so the parent is the object that was
      // inherited from the enclosing element.
      element.object = { id, tag, name, kind: null, parent: element.object };
      objectTable.set(id, element.object);
      factoryOf.set(element.object, attributeIn(markup, "factoryID"));
    }
  };
  const closed = ({ tag, text: gathered }: Element, parent: Element | undefined) => {
    if (gathered === null) return;
    const content = decodeXmlText(gathered).trim();
    if (tag === "font") {
      const isFont = parent?.tag === "parameter" && FONT.test(content);
      if (isFont && fonts.size < MAX_FONTS) fonts.add(content);
    } else if (tag === "description") {
      if (parent?.tag === "factory") factories.set(attributeIn(parent.markup, "id"), content);
    } else if (tag === "width" || tag === "height" || tag === "frameRate") {
      const number = numberOf(content);
      if (parent?.tag === "sceneSettings" && number !== undefined) scene[tag] = number;
    } else references.push(content);
  };
  readElements(text, opened, closed);

  // A factory without a description, or an id that no factory has, leaves the kind null.
  for (const [object, factory] of factoryOf) object.kind = factories.get(factory) ?? null;
  const read: Scene = { objectTable, containers: containersOf(references, objectTable) };
  // A target whose object isn't in the table still yields a control, with kind null and, if no
  // parameter was met at its place, an empty channel.
  const params = targets.map(({ object, path, channel, name }) => ({
    name,
    ...keyOf(read, object, channel),
    object: objectTable.get(object) ?? { kind: null },
    channel: channels.get(`${object} ${path}`) ?? {},
  }));
  return { ...read, scene, fonts: [...fonts], params };
}

function readElements(
  text: string,
  opened: (element: Element, parent: Element | undefined) => void,
  closed: (element: Element, parent: Element | undefined) => void,
): void {
  const stack: Element[] = [];
  let count = 0;
  let from = 0;
  for (let at = text.indexOf("<"); at >= 0; at = text.indexOf("<", from)) {
    const top = stack.at(-1);
    // Text goes to the innermost open element only, and only if that gathers it. Pieces on both
    // sides of a comment or a child are joined.
    if (top && top.text !== null) top.text += text.slice(from, at);
    const skipped = skipMarkup(text, at);
    if (skipped) {
      if (top && top.text !== null) top.text += escaped(skipped.data);
      from = skipped.end;
      continue;
    }
    // A sticky pattern reads its start from here. Without this it would go on from where the last
    // tag ended, not from the "<" just found.
    TAG.lastIndex = at;
    const found = TAG.exec(text);
    if (!found) throw new SyntaxError(`malformed markup at ${at}`);
    from = TAG.lastIndex;
    const [, slash, tag = "", rest = ""] = found;
    if (slash) {
      const element = stack.pop();
      if (element?.tag !== tag) throw new SyntaxError(`</${tag}> closes nothing at ${at}`);
      closed(element, stack.at(-1));
      continue;
    }
    count += 1;
    if (count > MAX_ELEMENTS) throw new RangeError("the template holds too many elements");
    if (stack.length >= MAX_DEPTH) throw new RangeError("the template nests too deeply");
    // Most attributes are never looked up, so a bad entity in them would otherwise pass unnoticed.
    if (rest.includes("&")) decodeXmlText(rest); // throws for an entity that isn't XML's
    const element: Element = {
      tag,
      markup: rest,
      text: WITH_TEXT.has(tag) ? "" : null,
      object: top?.object ?? null,
      path: "",
    };
    // This must run before the push: it sets the object and the path that the children read from
    // their parent. A self-closing element is closed at once, with empty text, and never enters
    // the stack.
    opened(element, top);
    if (rest.endsWith("/")) closed(element, top);
    else stack.push(element);
  }
  if (stack.length > 0) throw new SyntaxError(`<${stack.at(-1)?.tag}> is not closed`);
  if (count === 0) throw new SyntaxError("no markup");
}

/** Steps over a comment, a declaration or a section of character data. */
function skipMarkup(text: string, at: number): { end: number; data: string } | null {
  const next = text[at + 1];
  if (next !== "!" && next !== "?") return null;
  // The search for the end begins after the whole opening, so "<!-->" doesn't count as a closed
  // comment. A declaration ends at its first ">".
  const [start, close] = text.startsWith("<!--", at)
    ? ["<!--", "-->"]
    : text.startsWith("<![CDATA[", at)
      ? ["<![CDATA[", "]]>"]
      : ["<?", next === "?" ? "?>" : ">"];
  const end = text.indexOf(close, at + start.length);
  if (end < 0) throw new SyntaxError(`unclosed markup at ${at}`);
  const data = start === "<![CDATA[" ? text.slice(at + start.length, end) : "";
  return { end: end + close.length, data };
}

/** Character data has no entities, but the text around it has. */
function escaped(text: string): string {
  // The gathered text is decoded as a whole on closing. A literal "&lt;" in character data becomes
  // "&amp;lt;" here and comes back as "&lt;", not as "<".
  return text.replaceAll("&", "&amp;");
}

/**
 * A missing attribute and an empty one both give "". If a name is repeated, the first value counts
 * here, while attributesOf keeps the last.
 */
function attributeIn(text: string, wanted: string): string {
  for (const [, name, double, single] of text.matchAll(ATTRIBUTE))
    if (name === wanted) return decodeXmlText(double ?? single ?? "");
  return "";
}

function attributesOf(text: string): ReadonlyMap<string, string> {
  const pairs = text.matchAll(ATTRIBUTE);
  return new Map(
    [...pairs].map(([, name = "", double, single]) => [
      name,
      decodeXmlText(double ?? single ?? ""),
    ]),
  );
}

/** The published controls stand at the end of the file, after the channels that they name. */
function wantedChannels(text: string): ReadonlySet<string> {
  // Builds the same string as the parameter branch of opened: object 10003 with channel "./2/100"
  // gives "10003 2/100". The two forms must stay alike, or no channel is kept.
  const places = [...text.matchAll(/<target\s([^<>]*)>/g)].map(([, rest = ""]) => {
    const attributes = attributesOf(rest);
    return `${attributes.get("object")} ${attributes.get("channel")?.replace(/^\.\//, "")}`;
  });
  return new Set(places);
}

/**
 * Leaves out a number that is missing rather than storing undefined, which would win over a
 * curve's number when addToChannel merges the two.
 */
function valuesOf(attributes: ReadonlyMap<string, string>): Channel {
  const [value, initial] = [numberOf(attributes.get("value")), numberOf(attributes.get("default"))];
  return {
    ...(value === undefined ? {} : { value }),
    ...(initial === undefined ? {} : { default: initial }),
  };
}

function addToChannel(
  channel: Channel,
  tag: "curve" | "entry",
  attributes: ReadonlyMap<string, string>,
): void {
  // What the channel already has wins. A parameter with default 1 and a curve with value 5 and
  // default 0 give value 5 and default 1.
  if (tag === "curve") Object.assign(channel, { ...valuesOf(attributes), ...channel });
  else (channel.choices ??= []).push(attributes.get("name") ?? "");
}

/**
 * Number turns blank text into 0, hence the test of the trimmed text. "12px" and "1e400" give
 * undefined as well.
 */
function numberOf(text = ""): number | undefined {
  const number = Number(text);
  return text.trim() && Number.isFinite(number) ? number : undefined;
}

/**
 * Notes for each container segment the tags of the objects whose ids directly follow it in some
 * reference. If X is a container and 123 a scenenode, "X/123/2" adds scenenode to the set of X.
 */
function containersOf(
  references: readonly string[],
  objects: ReadonlyMap<string, SceneObject>,
): ReadonlyMap<string, ReadonlySet<string>> {
  const containers = new Map<string, Set<string>>();
  for (const reference of references) {
    const segments = reference.split("/");
    for (const [at, segment] of segments.entries()) {
      const object = isContainer(segment) && objects.get(segments[at + 1] ?? "");
      if (!object) continue;
      const tags = containers.get(segment) ?? new Set();
      containers.set(segment, tags.add(object.tag));
    }
  }
  return containers;
}
