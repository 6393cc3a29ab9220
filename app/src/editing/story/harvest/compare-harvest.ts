/**
 * NAME     compare-harvest: compares the app's probe file with what Final Cut exported of it
 * PURPOSE  What came back unchanged is proven. What came back changed must not be relied on.
 * SCOPE    compareHarvest returns one mark for each catalog key that the probe file tries. Pure.
 * NOTES    A recording that the export doesn't hold proves nothing either way.
 */
import { rational, rationalText } from "../../fcp/media-time.ts";
import { HARVEST_KEYS, type HarvestMark } from "./apply-harvest.ts";
import {
  effectParameters,
  elementsOf,
  type HarvestAsset,
  type HarvestIndex,
  twinOf,
} from "./harvest-kit.ts";
import type { XmlElement } from "./parse-xml.ts";

const DURATIONS_240 = new Set(["1/240s", "1001/240000s"]);
const RATES_120 = new Set(["119.88", "120"]);
/** The first FCPXML version that knows these rates. */
const CONFORM_120_VERSION = "1.13";

/** What a file says under each catalog key. */
type Traits = Map<string, Set<string>>;

/**
 * Pairs the recordings of both files, collects traits from each under the probe's asset ids, and
 * looks up each written trait in the export. Traits that the export has in addition don't matter.
 */
export function compareHarvest(written: HarvestIndex, readBack: HarvestIndex): HarvestMark[] {
  const pairs = written.assets.flatMap((asset) => {
    const twin = twinOf(asset, readBack);
    return twin ? [{ asset, twin }] : [];
  });
  // Without a pair, document traits such as keyword collections get no mark either.
  if (pairs.length === 0) return [];

  // If either file's version is too old for the rate, its key is left out rather than marked as
  // lost.
  const hasConform120 = [written, readBack].every(
    ({ version }) => versionNumber(version) >= versionNumber(CONFORM_120_VERSION),
  );
  // Both maps lead to the id in the probe file. If r2 comes back as r7, one maps r2 to r2 and the
  // other r7 to r2, so the traits of both sides read alike.
  const names = (side: "asset" | "twin") =>
    new Map(pairs.map((pair) => [pair[side].id, pair.asset.id] as const));
  const before = traitsOf(written, names("asset"), hasConform120);
  const after = traitsOf(readBack, names("twin"), hasConform120);
  // A single missing trait spoils its key, and the evidence names the first one lost.
  return [...before].map(([key, traits]): HarvestMark => {
    const lost = [...traits].find((trait) => !after.get(key)?.has(trait));
    return lost === undefined
      ? { key, status: "round-trip", evidence: `kept in FCPXML ${readBack.version}` }
      : { key, status: "mismatch", evidence: `lost in FCPXML ${readBack.version}: ${lost}` };
  });
}

/** "1.10" comes after "1.9". */
function versionNumber(version: string): number {
  // "1.13" gives 1013 and "1.9" gives 1009. Read as decimals they would sort the other way round.
  // An empty version gives 0.
  const [major = 0, minor = 0] = version.split(".").map(Number);
  return major * 1000 + minor;
}

/** `names` gives an asset's name in the probe file, by its id in this file. */
function traitsOf(
  index: HarvestIndex,
  names: ReadonlyMap<string, string>,
  hasConform120: boolean,
): Traits {
  const traits: Traits = new Map();
  const add = (key: string, ...words: (string | undefined)[]) => {
    // A set holds a repeated trait once, so how often it occurs isn't compared.
    const found = traits.get(key) ?? new Set<string>();
    traits.set(key, found.add(words.join(" ")));
  };
  for (const { id, lut, md } of index.assets) {
    const name = names.get(id);
    if (name === undefined) continue;
    if (lut) add(`${HARVEST_KEYS.lut}:${lut}`, name);
    for (const [key, value] of md) add(`${HARVEST_KEYS.md}:${key}`, name, value);
  }
  // The asset's id is part of the trait. A keyword that comes back on another recording therefore
  // counts as lost.
  for (const { node, asset } of index.clips) {
    const name = asset ? names.get(asset.id) : undefined;
    if (!asset || name === undefined) continue;
    for (const [key, value] of clipTraits(node, asset, index)) {
      if (key !== HARVEST_KEYS.conform120 || hasConform120) add(key, name, value);
    }
  }
  for (const element of elementsOf(index.root)) {
    const trait = documentTrait(element, index, names);
    if (trait) add(...trait);
  }
  return traits;
}

type Trait = [key: string, value: string];

/**
 * Looks at the clip's direct children. "ocean, boat" becomes two traits, so the order of the words
 * is free. A time map counts just for an asset whose frame duration is listed in DURATIONS_240,
 * and each effect parameter gets a key of its own.
 */
function clipTraits(
  { children }: XmlElement,
  { fd }: HarvestAsset,
  { byId }: HarvestIndex,
): Trait[] {
  return children.flatMap((child): Trait[] => {
    const { name, attrs } = child;
    const value = attrs.get("value") ?? "";
    if (name === "keyword")
      return value.split(",").map((word): Trait => [HARVEST_KEYS.keyword, word.trim()]);
    if (name === "rating") return [[HARVEST_KEYS.rating, value]];
    if (name === "timeMap" && fd !== null && DURATIONS_240.has(fd))
      return [[HARVEST_KEYS.timeMap240, timePoints(child)]];
    if (name === "filter-video")
      return effectParameters(child, byId).map(({ key, value: set }) => {
        return [`${HARVEST_KEYS.effectKey}:${key}`, set];
      });
    const rate = name === "conform-rate" ? attrs.get("srcFrameRate") : undefined;
    return rate && RATES_120.has(rate) ? [[HARVEST_KEYS.conform120, rate]] : [];
  });
}

/** Final Cut writes the same times with other denominators. */
function timePoints({ children }: XmlElement): string {
  // "2400/240s" and "10s" come out as the same text. A time that can't be parsed is compared as
  // written.
  const exact = (time = "") => {
    const read = rational(time);
    return read ? rationalText(read) : time;
  };
  const points = children.filter(({ name }) => name === "timept");
  // The points stay in document order, so a changed order is a changed trait.
  return points
    .map(({ attrs }) => `${exact(attrs.get("time"))}=${exact(attrs.get("value"))}`)
    .join();
}

function documentTrait(
  { name, attrs, children }: XmlElement,
  { byId }: HarvestIndex,
  names: ReadonlyMap<string, string>,
): Trait | null {
  const own = attrs.get("name") ?? "";
  switch (name) {
    case "keyword-collection":
      return [HARVEST_KEYS.collection, own];
    case "smart-collection": {
      // Sorted, so the order of the rules is free. Their element names are compared, not their
      // values.
      const rules = children.map((rule) => rule.name).toSorted();
      return [HARVEST_KEYS.smart, [own, attrs.get("match"), ...rules].join(" ")];
    }
    case "audition": {
      // Takes are compared in order, by their ids in the probe. One take without a known asset
      // leaves the whole audition out, since its trait couldn't be matched.
      const takes = children.map((clip) => names.get(clip.attrs.get("ref") ?? ""));
      return takes.includes(undefined) ? null : [HARVEST_KEYS.audition, takes.join(" ")];
    }
    case "mc-clip": {
      // The clip refers to a media resource that holds the angles. Their names are compared in
      // order; without a multicam the trait is empty.
      const media = byId.get(attrs.get("ref") ?? "");
      const multicam = media?.children.find((child) => child.name === "multicam");
      const angles = multicam?.children.map((angle) => angle.attrs.get("name") ?? "");
      return [HARVEST_KEYS.mcClip, (angles ?? []).join(" ")];
    }
    default:
      return null;
  }
}
