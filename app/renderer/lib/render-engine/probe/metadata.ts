/**
 * NAME     metadata: reads what a camera or a program wrote into a movie about itself
 * SCOPE    metadata, for the probe
 * NOTES    The file is outside input: a box that makes no sense leaves its item out.
 */
import { MEDIA_META_KEYS, QUICKTIME_PREFIX } from "../../common/movie-keys.ts";
import type { Body, BoxRecord } from "../mp4-read/boxes.ts";

/**
 * Null marks an item that is there but whose kind or length `itemValue` does not decode.
 */
type Value = string | null;
export type MetaPair = [name: string, value: Value];

/**
 * Keyed items under other names are not listed themselves, though `metadata` can still take a
 * common value from them.
 */
const OWN_NAMES = new Set(MEDIA_META_KEYS.map((key) => QUICKTIME_PREFIX + key));

interface CommonItem {
  name: string;
  key: string;
  tag?: string;
  text: string;
}
/** In the order of the answer, each with the places where its value can stand. */
const COMMON: readonly CommonItem[] = [
  { name: "creationDate", key: "creationdate", text: "\u00a9day" },
  { name: "location", key: "location.ISO6709", text: "\u00a9xyz" },
  { name: "make", key: "make", text: "\u00a9mak" },
  { name: "model", key: "model", text: "\u00a9mod" },
  { name: "software", key: "software", tag: "\u00a9too", text: "\u00a9swr" },
];

const MAX_KEYED = 32;
const MAX_PAIRS = 48;
const MAX_VALUE = 200;

/**
 * Gathers the keyed items first, then adds a `common.` pair for each common item with a value. A
 * make stored under its key therefore appears twice, once under its full name and once as
 * `common.make`.
 */
export function metadata(moov: Body, isQuickTime: boolean): MetaPair[] {
  const keyed = keyedItems(moov.child("meta"));
  const { tags, texts } = userData(moov.child("udta"));
  // The filter comes before the cut, so unlisted names don't use up the 32 places.
  const pairs = keyed.filter(([name]) => OWN_NAMES.has(name)).slice(0, MAX_KEYED);
  for (const { name, key, tag = "", text } of COMMON) {
    if (pairs.length >= MAX_PAIRS) break;
    // Searches the uncut list, so an item beyond the first 32 still counts. With duplicates the
    // first one decides, and if its value is null the next place is tried.
    const own = keyed.find(([item]) => item === QUICKTIME_PREFIX + key)?.[1];
    const value = own ?? tags.get(tag) ?? (isQuickTime ? texts.get(text) : null) ?? null;
    // Texts from the user data arrive here uncut, so the limit is applied again. Keyed pairs can
    // hold null, common ones can't.
    if (value !== null) pairs.push([`common.${name}`, value.slice(0, MAX_VALUE)]);
  }
  return pairs;
}

/** Some writers put a version before the boxes. */
function keyedItems(meta: Body | null): MetaPair[] {
  const at = meta?.child("keys") ? 0 : 4;
  const keys = meta?.child("keys", at);
  const list = meta?.child("ilst", at);
  if (!keys || !list) return [];
  const names = keyNames(keys);
  return list.children().flatMap((item): MetaPair[] => {
    // Key numbers start at 1. Number 0 or one past the list finds no name, and the item is
    // dropped.
    const name = names[numberOf(item) - 1];
    const data = list.inner(item).child("data");
    return name !== undefined && data ? [[name, itemValue(data)]] : [];
  });
}

function keyNames(keys: Body): string[] {
  const names: string[] = [];
  // The count comes from the file, so the sizes must also hold. The entry for
  // "com.apple.quicktime.make" has 8 + 24 = 32 bytes and moves `at` from 8 to 40.
  for (let at = 8; names.length < keys.u32(4);) {
    const size = keys.u32(at);
    // A size under 8 can't cover its own header, and a size of 0 would keep the loop in place. The
    // names read so far are kept.
    if (size < 8 || at + size > keys.length) break;
    names.push(String.fromCharCode(...keys.slice(at + 8, at + size)));
    at += size;
  }
  return names;
}

/** An item's type is the number of its key. */
function numberOf({ type }: BoxRecord): number {
  return [0, 1, 2, 3].reduce((number, at) => number * 256 + type.charCodeAt(at), 0);
}

interface UserData {
  tags: Map<string, Value>;
  texts: Map<string, string>;
}

function userData(udta: Body | null): UserData {
  const found: UserData = { tags: new Map(), texts: new Map() };
  for (const child of udta?.children() ?? []) {
    const body = udta!.inner(child);
    const list = child.type === "meta" ? body.child("ilst", 4) : null;
    for (const item of list?.children() ?? []) {
      const data = list!.inner(item).child("data");
      // The first item of a type wins, even when its value is null.
      if (data && !found.tags.has(item.type)) found.tags.set(item.type, itemValue(data));
    }
    // The text's length in bytes stands in the first two bytes, and the text starts at byte 4. A
    // length that runs past the box leaves the text out.
    const length = body.u16(0);
    const isText = child.type.startsWith("\u00a9") && length > 0 && 4 + length <= body.length;
    if (isText && !found.texts.has(child.type)) {
      found.texts.set(child.type, new TextDecoder().decode(body.slice(4, 4 + length)));
    }
  }
  return found;
}

function itemValue(data: Body): Value {
  // The low 24 bits hold the kind, so the top byte is masked off. The value starts after eight
  // bytes.
  const kind = data.u32(0) & 0xff_ffff;
  const bytes = data.slice(8);
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  // Kind and length must both fit: a signed number (21) of three bytes matches no case and gives
  // null.
  switch (`${kind}:${bytes.length}`) {
    case "21:1":
      return String(view.getInt8(0));
    case "21:2":
      return String(view.getInt16(0));
    case "21:4":
      return String(view.getInt32(0));
    case "22:1":
      return String(view.getUint8(0));
    case "22:2":
      return String(view.getUint16(0));
    case "22:4":
      return String(view.getUint32(0));
    case "23:4":
      // A 32-bit float widened to 64 bits shows false digits: 29.97 would read 29.969999313354492.
      // Seven digits bring back 29.97.
      return String(Number(view.getFloat32(0).toPrecision(7)));
    case "24:8":
      return String(view.getFloat64(0));
    default:
      return kind === 1 ? new TextDecoder().decode(bytes).slice(0, MAX_VALUE) : null;
  }
}
