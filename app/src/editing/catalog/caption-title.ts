/**
 * NAME     caption-title: the Final Cut title in which an edit's captions can play
 * PURPOSE  The video engine sets a title's controls only where their keys are proven, so each control
 *          is told with how far its key is.
 * SCOPE    findCaptionTitle looks for Final Cut's own Subtitle title, or for a look of the user's caption
 *          pack. Callers match its reasons by their words.
 */
import { type Dirent, readdirSync, readFileSync, statSync } from "node:fs";
import { basename, join, relative, sep } from "node:path";
import { attempt } from "#main/shared/errors.ts";
import { isNumber, sha256 } from "#main/shared/values.ts";
import { BUNDLED_ROOTS, MOTION_RESOURCES, USER_TEMPLATES } from "./final-cut/places.ts";
import { type ParsedTemplate, parseMotionTemplate, templateUid } from "./motion-template/index.ts";
import { VALUE_STATES } from "./record/template-forms.ts";
import type { ControlState } from "./record/types.ts";
import type { ProvenKeys } from "./store.ts";

/**
 * Counts every entry that the walk looks at, folders and other files included, not just titles.
 */
const MAX_FILES = 4000;
const MAX_DEPTH = 8;
const MAX_BYTES = 32 * 1024 * 1024;
const MAX_ITEM = 99;
const MAX_CHOICES = 64;
const SUBTITLE_FILE = "Subtitle.moti";
const TITLES = "Titles.localized";

/** The engine's names for the controls, with the name that each has in the file. */
export const CONTROL_NAMES = {
  animation: "Animation Style",
  animateBy: "Animate By",
  highlight: "Highlight and Fill Color",
  position: "Position",
} as const;
type Role = keyof typeof CONTROL_NAMES;
const ROLES = ["animation", "animateBy", "highlight", "position"] as const satisfies Role[];

/**
 * `choices` and `default` are there only for a control whose channel lists choices.
 */
export interface CaptionControl {
  name: string;
  key: string;
  verified: ControlState;
  choices?: string[];
  default?: number | null;
  /** Where Position puts the text, if that was measured. */
  anchor?: "baseline" | "center";
}
export interface CaptionTitle {
  v: 1;
  kind: "title";
  uid: string;
  name: string;
  source: "app" | "user";
  pack: string | null;
  sha256: string;
  canvas: { width: number; height: number };
  controls: Partial<Record<Role, CaptionControl>>;
  text: { font: string | null; size: number | null };
}
/**
 * A refusal is a value, not an exception, and its reason is a sentence.
 */
export type FoundTitle = { ok: true; template: CaptionTitle } | { ok: false; reason: string };

export interface ReadTitle {
  kind: string;
  uid: string;
  name: string;
  sha256: string;
  parsed: Pick<ParsedTemplate, "scene" | "fonts" | "params">;
}
/**
 * Both are matched by the hash of the file's content. Without them each control is a "candidate"
 * and no anchor is set.
 */
interface Proofs {
  verified?: ProvenKeys;
  measured?: readonly { sha256: string; anchor: string }[];
}
interface Place {
  source: "app" | "user";
  pack?: string | null;
}

/**
 * Hands the wish to one of two searches. Both end in `described`, which reads the chosen file and
 * passes it to captionTitleOf.
 */
export function findCaptionTitle({
  want,
  appPath,
  home,
  ...proofs
}: {
  /** `item` is the number of the pack's look. */
  want: { kind: string; item?: number | null };
  appPath?: string | null;
  home?: string | null;
} & Proofs): FoundTitle {
  if (want.kind === "finalcut") return subtitleTitle(appPath ?? "", proofs);
  if (want.kind === "pack") return packLook(home ?? "", want.item ?? null, proofs);
  return refused("no caption title was asked for");
}

const refused = (reason: string) => ({ ok: false as const, reason });

/**
 * Accepts exactly one Subtitle title over all the bundled roots. The uid is "..." with the path
 * from the root that held the file, so each match must keep its own root.
 */
function subtitleTitle(appPath: string, proofs: Proofs): FoundTitle {
  if (!appPath.startsWith("/")) return refused("Final Cut was not found");
  const found = BUNDLED_ROOTS.flatMap((name) => {
    const root = join(appPath, MOTION_RESOURCES, name);
    return titlesIn(join(root, TITLES))
      .filter((file) => basename(file) === SUBTITLE_FILE)
      .map((file) => ({ file, uid: `.../${slashed(relative(root, file))}` }));
  });
  // The second name is taken just to notice that there is more than one.
  const [title, another] = found;
  if (!title) return refused("Final Cut's Subtitle title is not in this version");
  if (another)
    return refused("Final Cut has more than one Subtitle title, so which one plays is not known");
  return described(title.file, title.uid, { source: "app" }, proofs);
}

/**
 * Groups the titles by their top folder, insists on a single pack, then picks a look by its
 * number.
 */
function packLook(home: string, item: number | null, proofs: Proofs): FoundTitle {
  if (!home.startsWith("/")) return refused("no home folder");
  const root = join(home, USER_TEMPLATES, TITLES);
  const packs = new Map<string, string[]>();
  for (const file of titlesIn(root)) {
    // A file directly in the root has one path part, so `isNested` is undefined and the file is
    // passed over. "Bold/One/One.moti" gives "Bold" and "One".
    const [folder, isNested] = relative(root, file).split(sep);
    // "Bold" and "Bold.localized" end up as the same pack.
    const pack = folder?.replace(/\.localized$/, "");
    if (pack && isNested) packs.set(pack, [...(packs.get(pack) ?? []), file]);
  }
  const [found, another] = packs;
  if (!found) return refused("no caption pack is installed");
  if (another)
    return refused("more than one title pack is installed, so which one was meant is not known");

  const [pack, looks] = found;
  // A null, a fraction or a number outside 1 to 99 counts as not said.
  const isNamed = Number.isInteger(item) && Number(item) >= 1 && Number(item) <= MAX_ITEM;
  // A pack with one look needs no number. With several, a missing number leads to the refusal
  // below.
  const number = isNamed ? Number(item) : looks.length === 1 ? 1 : null;
  if (!number) return refused("which look of your caption pack was not said");
  // "Look 2" stands before "Look 10", as in the Finder.
  const { compare } = new Intl.Collator("en", { numeric: true });
  // Looks are numbered from 1. A number past the last one finds nothing, and the refusal tells how
  // many there are.
  const file = looks.toSorted(compare)[number - 1];
  if (!file) return refused(`your caption pack has ${looks.length} looks`);
  return described(file, templateUid(file, { home }), { source: "user", pack }, proofs);
}

const slashed = (path: string): string => path.split(sep).join("/");

/**
 * Collects the titles below a folder. A folder that can't be listed adds nothing, and at the limit
 * the walk ends with what it has so far. The result is sorted, as a directory listing promises no
 * order.
 */
function titlesIn(root: string): string[] {
  const titles: string[] = [];
  let looked = 0;
  const enter = (folder: string, depth: number): void => {
    const entries: Dirent[] = attempt(() => readdirSync(folder, { withFileTypes: true })) ?? [];
    for (const entry of entries) {
      if (looked >= MAX_FILES) return;
      looked += 1;
      const path = join(folder, entry.name);
      if (entry.isDirectory() && depth < MAX_DEPTH) enter(path, depth + 1);
      else if (entry.isFile() && entry.name.endsWith(".moti")) titles.push(path);
    }
  };
  enter(root, 0);
  return titles.toSorted();
}

/**
 * Turns each failure into a reason of its own, so the caller can tell a missing uid, an unreadable
 * file and a broken template apart.
 */
function described(file: string, uid: string | null, place: Place, proofs: Proofs): FoundTitle {
  if (!uid) return refused("the title is not where Final Cut finds templates");
  let bytes: Buffer;
  try {
    // The size is checked before the read, so that a huge file isn't loaded into memory.
    const found = statSync(file);
    if (!found.isFile() || found.size > MAX_BYTES)
      return refused("the title file is too large to read");
    bytes = readFileSync(file);
  } catch {
    return refused("the title file cannot be read");
  }
  let parsed: ParsedTemplate;
  try {
    parsed = parseMotionTemplate(bytes.toString("utf8"));
  } catch {
    return refused("the title file is not a readable template");
  }
  // The title is named after its file. The hash below is taken from the same bytes that were
  // parsed, so the proofs found by it fit the controls.
  const name = basename(file).replace(/\.moti$/, "");
  return captionTitleOf(
    { kind: "title", uid, name, sha256: sha256(bytes), parsed },
    { ...place, ...proofs },
  );
}

/**
 * Works on a title that is already read and touches no files, so it can also be used where the
 * parsing was done elsewhere.
 */
export function captionTitleOf(
  title: ReadTitle,
  { source, pack = null, verified, measured = [] }: Place & Proofs,
): FoundTitle {
  if (title.kind !== "title") return refused("not a title template");
  const { uid, name, sha256: fileSha, parsed } = title;
  const { width = 0, height = 0 } = parsed.scene;
  // A missing size became 0 above, and is refused along with a negative one.
  if (!(width > 0 && height > 0)) return refused("the title does not say its canvas size");

  // Proofs hold for this exact content. After any change to the file its hash differs, and the
  // controls are candidates again.
  const proven = new Map(Object.entries(verified?.get(fileSha)?.keys ?? {}));
  const controls: CaptionTitle["controls"] = {};
  for (const role of ROLES) {
    // Takes the first parameter that has a key and the expected name. A control that the title
    // lacks is left out of `controls`.
    const param = parsed.params.find((one) => one.key && one.name === CONTROL_NAMES[role]);
    if (!param?.key) continue;
    const { choices, value, default: usual } = param.channel;
    // A state counts only if it is one of VALUE_STATES. With any other, or none, the control
    // remains a "candidate".
    const state = proven.get(param.key)?.state;
    // The value set in the file goes before the channel's default. If the number found isn't
    // whole, it can't be the place of a choice, and null is told.
    const chosen = [value, usual].find(isNumber);
    controls[role] = {
      name: param.name,
      key: param.key,
      verified: state && VALUE_STATES.has(state) ? state : "candidate",
      ...(choices && {
        choices: choices.slice(0, MAX_CHOICES),
        default: Number.isInteger(chosen) ? (chosen ?? null) : null,
      }),
    };
  }
  // The anchor is an open string in the measurements, so just the two known words are passed on,
  // and only if the title has a Position control.
  const anchor = measured.find((one) => one.sha256 === fileSha)?.anchor;
  if (controls.position && (anchor === "baseline" || anchor === "center"))
    controls.position.anchor = anchor;

  // The name must be exactly "Size" or "Font Size", and a parameter without a number as its
  // default is passed over for the next.
  const size = parsed.params.find(
    (one) => /^(?:Font )?Size$/.test(one.name) && isNumber(one.channel.default),
  );
  return {
    ok: true,
    template: {
      v: 1,
      kind: "title",
      uid,
      name,
      source,
      pack,
      sha256: fileSha,
      canvas: { width, height },
      controls,
      text: { font: parsed.fonts[0] ?? null, size: size?.channel.default ?? null },
    },
  };
}
