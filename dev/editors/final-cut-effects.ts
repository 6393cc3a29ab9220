/**
 * NAME     final-cut-effects: the effects that the simulated Final Cut Pro has, and how it writes them
 * SCOPE    keepEffects for an import; addEffect, addTitle and press for the user's own hand
 * NOTES    An effect with an unknown id is dropped, as by the real one. Most ids and keys are our own.
 *          A level comes back with its name, and a LUT as an archive without its path.
 */
import { basename } from "node:path";
import { attribute } from "./xml-text.ts";

interface Effect {
  uid: string;
  /** Its values' keys, and what they are when the user adds the effect. */
  values: Record<string, { key: string; value: string; isLevel?: true }>;
}
export const EFFECTS: Readonly<Record<string, Effect>> = {
  "Noise Reduction": {
    uid: "sim.noise-reduction",
    values: {
      Amount: { key: "11", value: "2 (Low)", isLevel: true },
      Sharpness: { key: "12", value: "2 (Low)", isLevel: true },
    },
  },
  "Color Curves": {
    uid: "sim.color-curves",
    values: { Luma: { key: "21/1", value: "0,0 0.5,0.45 1,1" } },
  },
  "Hue/Saturation Curves": {
    uid: "sim.hs-curves",
    values: { "Hue vs. Saturation": { key: "31/1", value: "0,0.5 0.1,0.4 1,0.5" } },
  },
  "Custom LUT": { uid: "sim.custom-lut", values: { LUT: { key: "41", value: "" } } },
};
export const BASIC_TITLE = "sim.basic-title";
/** What a press on a level sets it to. */
const PRESSED: Readonly<Record<string, string>> = { Amount: "4 (High)", Sharpness: "3 (Medium)" };
const LEVELS = ["None", "Very Low", "Low", "Medium", "High", "Very High", "Maximum"];

const LETTERS = "*-0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
/** The LUTs that the inspector shows, by how an export names them. */
const titles = new Map<string, string>();

/** How an export names a LUT: by a hash and its title, in a property list inside a scene. */
export function lutValue(title: string): string {
  const name = `fdae335f2734874baad6bf9a77ea4005:${title}`;
  const list = [Buffer.from("bplist00"), Buffer.from([0x5f, 0x10, name.length]), Buffer.from(name)];
  const archive = Buffer.concat([...list, Buffer.from([0xd2, 1, 2, 3, 4])]); // other objects follow
  const length = Buffer.alloc(8);
  length.writeUInt32BE(archive.length, 4);
  const packed = Buffer.concat([length, Buffer.from([0x2a]), archive]);
  const bits = Array.from(packed, (byte) => byte.toString(2).padStart(8, "0")).join("");
  const sixes = bits.match(/.{1,6}/g) ?? [];
  const text = sixes.map((six) => LETTERS[parseInt(six.padEnd(6, "0"), 2)]).join("");
  const scene = `<ozml version="5.13"><dataValue>${text}</dataValue></ozml>`;
  const value = Buffer.from(scene).toString("base64");
  titles.set(value, title);
  return value;
}

export interface Effected {
  /** What hangs on the clip, as it was written. */
  inside: string;
  /** The project's resources. */
  assets: string[];
}

const FILTER = /<filter-video\s[^>]*?(?:\/>|>[\s\S]*?<\/filter-video>)/g;
const PARAM = /<param\s[^>]*>/g;
const MASKED = /<filter-video-mask>[\s\S]*?<\/filter-video-mask>/g;

function effectNamed(filter: string, assets: readonly string[]): [name: string, Effect] | null {
  const id = attribute(filter, "ref");
  const resource = assets.find((one) => one.startsWith("<effect") && attribute(one, "id") === id);
  const uid = attribute(resource ?? "", "uid");
  return Object.entries(EFFECTS).find(([, effect]) => effect.uid === uid) ?? null;
}

/** Each value comes back on the key that this Final Cut has for it. */
export function keepEffects({ inside, assets }: Effected): string {
  const known = inside
    .replace(MASKED, (mask) => (effectNamed(mask.match(FILTER)?.[0] ?? "", assets) ? mask : ""))
    .replace(FILTER, (filter) => (effectNamed(filter, assets) ? filter : ""));
  return known.replace(FILTER, (filter) => {
    const values = effectNamed(filter, assets)?.[1].values ?? {};
    return filter.replace(PARAM, (param) => {
      const value = values[attribute(param, "name")];
      if (!value) return param;
      const keyed = attribute(param, "key")
        ? param
        : param.replace("<param", `<param key="${value.key}"`);
      const level = value.isLevel && LEVELS[Number(attribute(param, "value"))];
      return level ? keyed.replace(/value="(\d+)"/, `value="$1 (${level})"`) : keyed;
    });
  });
}

export function addEffect({ inside, assets }: Effected, name: string): Effected {
  const { uid, values } = EFFECTS[name] ?? { uid: "", values: {} };
  const id = `by-hand-${uid}`;
  const resource = `<effect id="${id}" name="${name}" uid="${uid}"/>`;
  const params = Object.entries(values).map(
    ([value, { key, value: usual }]) => `<param name="${value}" key="${key}" value="${usual}"/>`,
  );
  return {
    inside: `${inside}<filter-video ref="${id}" name="${name}">${params.join("")}</filter-video>`,
    assets: assets.includes(resource) ? assets : [...assets, resource],
  };
}

/** Hangs a title on the clip's first frame. */
export function addTitle(
  { inside, assets }: Effected,
  { num, den }: { num: number; den: number },
): Effected {
  const resource = `<effect id="by-hand-title" name="Basic Title" uid="${BASIC_TITLE}"/>`;
  const style = `by-hand-style-${num}-${den}`;
  const title =
    `<title ref="by-hand-title" lane="1" offset="${num}/${den}s" name="Basic Title" duration="2s">` +
    `<text><text-style ref="${style}">Ahoy</text-style></text>` +
    `<text-style-def id="${style}"><text-style font="Futura"/></text-style-def></title>`;
  // The clip's own shape and level stand before what hangs on it.
  const [own = ""] = /^(?:<adjust-[^>]*>)*/.exec(inside) ?? [];
  return {
    inside: own + title + inside.slice(own.length),
    assets: assets.includes(resource) ? assets : [...assets, resource],
  };
}

/** An effect that works inside its masks only. */
export interface MaskedEffect {
  /** As this Final Cut calls it. */
  effect: string;
  /** By their names. */
  values: ReadonlyMap<string, string>;
  masks: string[];
}

export function maskedEffectsIn({ inside, assets }: Effected): MaskedEffect[] {
  return (inside.match(MASKED) ?? []).flatMap((masked) => {
    const filter = masked.match(FILTER)?.[0] ?? "";
    const [effect] = effectNamed(filter, assets) ?? [];
    if (!effect) return [];
    const values = (filter.match(PARAM) ?? []).map(
      (param) => [attribute(param, "name"), attribute(param, "value")] as const,
    );
    const masks = masked.match(/<mask-shape[\s\S]*?<\/mask-shape>/g) ?? [];
    return [{ effect, values: new Map(values), masks }];
  });
}

/** One line of the inspector. */
export interface Control {
  label: string;
  /** Of the effect, in the clip's order. */
  at: number;
  /** Absent for the effect's own line. */
  value?: string;
}

export function controlsOf({ inside, assets }: Effected): Control[] {
  const masks = inside.match(MASKED) ?? [];
  return (inside.match(FILTER) ?? []).flatMap((filter, at) => {
    const name = attribute(filter, "name");
    const mask = masks.find((one) => one.includes(filter));
    if (mask)
      return [{ label: mask.includes("<mask-isolation") ? `${name}: Color Mask` : name, at }];
    const [effect = ""] = effectNamed(filter, assets) ?? [];
    const lut = effect === "Custom LUT" ? [{ label: "Input Color Space: Rec. 709", at }] : [];
    const values = (filter.match(PARAM) ?? []).map((param) => {
      const [value, now] = [attribute(param, "name"), attribute(param, "value")];
      const shown = titles.get(now) ?? now;
      return { label: `${value}: ${shown || "None"}`, at, value };
    });
    return [{ label: name, at }, ...lut, ...values];
  });
}

/** A press on one of the inspector's lines. A masked effect gets a colour mask. */
export function press(effected: Effected, { at, value }: Control, lut = ""): string {
  const { inside } = effected;
  const filter = inside.match(FILTER)?.[at] ?? "";
  if (value)
    return inside.replace(filter, () =>
      withValue(filter, value, PRESSED[value] ?? (lut && lutValue(basename(lut, ".cube")))),
    );
  const mask = inside.match(MASKED)?.find((one) => one.includes(filter));
  if (!mask || mask.includes("<mask-isolation")) return inside;
  const picked =
    '<mask-isolation type="3D"><data key="7">c2tpbg==</data><param name="Softness" key="8" value="0.2"/></mask-isolation>';
  const closed = "</filter-video-mask>";
  return inside.replace(mask, () => mask.replace(closed, () => picked + closed));
}

function withValue(filter: string, name: string, value: string): string {
  if (!value) return filter;
  return filter.replace(PARAM, (param) =>
    attribute(param, "name") === name
      ? param.replace(/value="[^"]*"/, () => `value="${value.replace(/&/g, "&amp;")}"`)
      : param,
  );
}
