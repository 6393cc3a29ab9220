/**
 * NAME     harvest-kit: indexes Final Cut's exports and collects what the user's own ones show
 * PURPOSE  Camera LUT ids, metadata keys and effect keys are documented nowhere. An export that uses one names it.
 * SCOPE    harvestKit, indexOf, twinOf. Pure: the caller reads the files.
 */
import { cutText } from "#page/lib/common/cut-text.ts";

import { parseXml, type XmlElement } from "./parse-xml.ts";

export interface HarvestAsset {
  node: XmlElement;
  id: string;
  uid: string;
  src: string;
  /** The frame duration as written, such as "1001/240000s". */
  fd: string | null;
  /** The id of the Camera LUT that the user chose. */
  lut: string | null;
  md: ReadonlyMap<string, string>;
}

export interface HarvestClip {
  node: XmlElement;
  asset: HarvestAsset | null;
}

export interface HarvestIndex {
  root: XmlElement;
  version: string;
  assets: readonly HarvestAsset[];
  clips: readonly HarvestClip[];
  /** The formats, assets, effects and media by their id. */
  byId: ReadonlyMap<string, XmlElement>;
}

export interface Observed {
  luts: Set<string>;
  mdKeys: Set<string>;
  /** Each as the effect's uid, "#" and the parameter's key. */
  effectKeys: Set<string>;
}

const MAX_TEXT = 200;
const MAX_SOURCE = 2000;
const MAX_PARAMETER_KEY = 80;
/** In this order: a later element replaces an earlier one of the same id. */
const RESOURCES = ["format", "asset", "effect", "media"];

/** Makes an empty kit. `observe` adds what one export shows. */
export function harvestKit(): { observed: Observed; observe: (index: HarvestIndex) => void } {
  const observed: Observed = { luts: new Set(), mdKeys: new Set(), effectKeys: new Set() };
  return {
    observed,
    observe(index) {
      for (const { lut, md } of index.assets) {
        if (lut) observed.luts.add(cutText(lut, MAX_TEXT));
        for (const key of md.keys()) observed.mdKeys.add(key);
      }
      for (const key of effectKeysOf(index)) observed.effectKeys.add(key);
    },
  };
}

/** Throws for a text that is no FCPXML. */
export function indexOf(text: string): HarvestIndex {
  const root = parseXml(text);
  if (root.name !== "fcpxml") throw new SyntaxError("not an FCPXML file");
  const all = elementsOf(root);
  const named = (tag: string): XmlElement[] => all.filter(({ name }) => name === tag);

  const byId = new Map<string, XmlElement>();
  for (const element of RESOURCES.flatMap(named)) {
    const id = element.attrs.get("id");
    if (id) byId.set(id, element);
  }
  const assets = named("asset").map((node) => assetOf(node, byId));
  const assetsById = new Map(assets.map((asset) => [asset.id, asset]));
  const clips = named("asset-clip").map((node) => {
    const ref = node.attrs.get("ref");
    return { node, asset: (ref && assetsById.get(ref)) || null };
  });
  return { root, version: root.attrs.get("version") ?? "", assets, clips, byId };
}

/** The asset of a read-back that is the written one: by its uid, else by its file. */
export function twinOf(written: HarvestAsset, readBack: HarvestIndex): HarvestAsset | null {
  const { assets } = readBack;
  return (
    (written.uid && assets.find(({ uid }) => uid === written.uid)) ||
    (written.src && assets.find(({ src }) => src === written.src)) ||
    null
  );
}

function assetOf(node: XmlElement, byId: ReadonlyMap<string, XmlElement>): HarvestAsset {
  const { attrs, children } = node;
  const media = children.find(({ name }) => name === "media-rep");
  const format = byId.get(attrs.get("format") ?? "");
  const md = new Map<string, string>();
  for (const element of elementsOf(node)) {
    const key = element.name === "md" && element.attrs.get("key");
    if (!key) continue;
    const value = element.attrs.get("value") ?? element.text.trim();
    md.set(cutText(key, MAX_TEXT), cutText(value, MAX_TEXT));
  }
  return {
    node,
    id: attrs.get("id") ?? "",
    uid: cutText(attrs.get("uid") ?? "", MAX_TEXT),
    src: cutText(media?.attrs.get("src") ?? "", MAX_SOURCE),
    fd: (format?.name === "format" && format.attrs.get("frameDuration")) || null,
    lut: attrs.get("customLUTOverride") ?? null,
    md,
  };
}

function effectKeysOf({ root, byId }: HarvestIndex): string[] {
  const filters = elementsOf(root).filter(({ name }) => name === "filter-video");
  return filters.flatMap((filter) => effectParameters(filter, byId).map(({ key }) => key));
}

/** The parameters that an effect sets directly. Each key is the effect's uid, "#" and the parameter's own key. */
export function effectParameters(
  { attrs, children }: XmlElement,
  byId: HarvestIndex["byId"],
): { key: string; value: string }[] {
  const effect = byId.get(attrs.get("ref") ?? "");
  const uid = effect?.name === "effect" && effect.attrs.get("uid");
  if (!uid) return [];
  return children.flatMap(({ name, attrs: own }) => {
    const key = name === "param" && own.get("key");
    if (!key) return [];
    const named = `${cutText(uid, MAX_TEXT)}#${cutText(key, MAX_PARAMETER_KEY)}`;
    return [{ key: named, value: own.get("value") ?? "" }];
  });
}

/** The element and everything inside it, in document order. */
export function elementsOf(element: XmlElement): XmlElement[] {
  const found: XmlElement[] = [];
  const waiting = [element];
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    found.push(next);
    for (const child of next.children.toReversed()) waiting.push(child);
  }
  return found;
}
