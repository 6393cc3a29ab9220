/**
 * NAME     plug-ins: the video plug-ins and audio units that Final Cut Pro can use
 * NOTES    Bundles are read, never loaded.
 */
import { readdir } from "node:fs/promises";
import { basename, join } from "node:path";
import type { ToolDeps } from "#main/jobs/editor-app.ts";
import { platform } from "#main/platform/index.ts";
import { isRecord } from "#main/shared/values.ts";
import { isDict, MAX_OUTPUT, type PlistDict, TOOL_MS, tryPlist } from "../plist.ts";
import { plain } from "../record/plain-text.ts";
import type { AudioUnit, FxPlugIn } from "../record/types.ts";

/**
 * Read before the user's own folder, so a unit installed in both keeps the entry from here.
 */
const AU_ROOTS = ["/Library/Audio/Plug-Ins/Components"];
const USER_AU_ROOT = "Library/Audio/Plug-Ins/Components";
/** Effects, and effects that take MIDI. */
const FX_EFFECT_TYPES = new Set(["aufx", "aumf"]);
/** auval opens every unit that it lists. */
const AUVAL_MS = 60_000;

export interface RegisteredPlugIn {
  bundle: string;
  version: string | null;
  path: string | null;
  uuid: string | null;
}

/** Reads what `pluginkit -m -v` prints. */
export function parsePluginkit(text: string): RegisteredPlugIn[] {
  // A line that doesn't fit returns an empty list, which flatMap drops, so headings and blank
  // lines need no handling of their own.
  return text.split("\n").flatMap((line) => {
    const found = /^\s*(?:[+\-!=?]\s+)?([A-Za-z\d][A-Za-z\d.-]{1,200})\(([^)]{0,40})\)(.*)$/.exec(
      line,
    );
    if (!found) return [];
    const [, bundle = "", version = "", rest = ""] = found;
    // Path and UUID are known by their form, not by their column, so a missing column doesn't
    // shift the others.
    const fields = rest.split("\t").map((field) => field.trim());
    return {
      bundle,
      version: version || null,
      path: fields.find((field) => field.startsWith("/")) ?? null,
      uuid:
        fields.find((field) => /^[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/i.test(field)) ?? null,
    };
  });
}

/** Rejects when the system's registry can't be read. */
export async function readFxPlug(tools: ToolDeps): Promise<FxPlugIn[]> {
  const { apps = platform().apps } = tools;
  const args = ["-m", "-v", "-p", "com.apple.FxPlug"];
  const { stdout } = await apps.tool("pluginkit", args, {
    timeout: TOOL_MS,
    maxBuffer: MAX_OUTPUT,
  });
  const found: FxPlugIn[] = [];
  // The bundles are read one after another, and those past the first 400 are left out.
  for (const plugIn of parsePluginkit(stdout).slice(0, 400))
    found.push(...(await effectsOf(plugIn, tools)));
  return found;
}

/**
 * One bundle can publish several effects, and each becomes an entry that shares the bundle's id,
 * version and path.
 */
async function effectsOf(plugIn: RegisteredPlugIn, tools: ToolDeps): Promise<FxPlugIn[]> {
  const { bundle, version, path, uuid } = plugIn;
  const info = path ? await tryPlist(join(path, "Contents/Info.plist"), tools) : null;
  // A bundle without a readable property list goes on with an empty one, so it is still listed
  // under a name taken from its path or id.
  const read = isDict(info) ? info : {};
  // The steps are joined with || because firstText and basename give an empty string, not null,
  // when they find nothing. "/A/Haze.appex" gives "Haze".
  const name =
    firstText(read, ["CFBundleDisplayName", "CFBundleName"]) ||
    basename(path ?? "", ".appex") ||
    bundle;
  const shared = { bundle, version, path, verified: "static" as const };
  const effects = read["ProPlugPlugInList"];
  // Without a list of effects the bundle itself is the entry, with the UUID from pluginkit. Listed
  // effects carry their own UUID instead, and an empty list gives no entry.
  if (!Array.isArray(effects)) return [{ name: plain(name, 120), uuid, group: null, ...shared }];
  return effects
    .slice(0, 200)
    .filter(isDict)
    .map((effect) => ({
      name: plain(firstText(effect, ["displayName", "name"]) || name, 120),
      uuid: plain(effect["uuid"], 60) || null,
      group: plain(effect["group"], 80) || null,
      ...shared,
    }));
}

function firstText(dict: PlistDict, keys: readonly string[]): string {
  // The texts are cleaned before the choice, so a value that cleans to nothing passes the turn to
  // the next key.
  return keys.map((key) => plain(dict[key], 200)).find(Boolean) ?? "";
}

interface Component {
  type: string;
  subtype: string;
  mfr: string;
  name: string;
  vendor?: string;
}

/** Reads what `auval -a` prints. */
export function parseAuval(text: string): Component[] {
  return text.split("\n").flatMap((line) => {
    // The codes have a fixed width of four and may end in spaces, so the line can't be split at
    // spaces. "aufx dely appl  -  Apple: AUDelay" gives three codes and the text after the dash.
    const found = /^([ -~]{4}) ([ -~]{4}) ([ -~]{4}) {2}- {2}(.+)$/.exec(line);
    if (!found) return [];
    // unitsOf trims its codes in the same way. Without that the same unit would get two different
    // keys.
    const [type = "", subtype = "", mfr = ""] = found.slice(1, 4).map((code) => code.trimEnd());
    return { type, subtype, mfr, ...splitVendor(found[4] ?? "") };
  });
}

/** "Apple: AUDelay". A name can hold a colon of its own. */
function splitVendor(text: string): { name: string; vendor?: string } {
  // The split is at the first colon: "A: B: C" gives the vendor A and the name "B: C". Text
  // without a colon is all name.
  const [, vendor, name] = /^([^:]+):\s*(\S.*)$/.exec(plain(text, 200)) ?? [];
  return vendor && name ? { name, vendor: vendor.trim() } : { name: plain(text, 200) };
}

export async function readAudioUnits(
  tools: ToolDeps,
  {
    home,
    auRoots,
    auval = true,
  }: { home: string | null; auRoots?: readonly string[]; auval?: boolean },
): Promise<AudioUnit[]> {
  // Bundles fill the map first and the registry is laid over it, so details that auval doesn't
  // print, such as the version, survive.
  const units = new Map<string, AudioUnit>();
  for (const root of auRootsOf({ home, ...(auRoots && { auRoots }) })) {
    // A folder that is missing or can't be read counts as empty.
    const names = (await readdir(root).catch(() => [])).filter((name) =>
      name.endsWith(".component"),
    );
    // Sorted, so that the same bundle wins on every run when two hold the same unit; the first one
    // found is kept.
    for (const name of names.toSorted().slice(0, 1000))
      for (const unit of await unitsOf(join(root, name), tools))
        if (!units.has(keyOf(unit))) units.set(keyOf(unit), unit);
  }
  for (const listed of auval ? parseAuval(await registry(tools)) : []) {
    // A listed unit without a bundle entry is added as a system unit.
    const unit = units.get(keyOf(listed)) ?? unitFrom(listed, { source: "system" });
    // Units that auval doesn't list stay in the result, without this flag.
    units.set(keyOf(listed), { ...unit, registered: true });
  }
  return [...units.values()].toSorted(
    (a, b) => (a.vendor ?? "").localeCompare(b.vendor ?? "") || a.name.localeCompare(b.name),
  );
}

export function auRootsOf({
  home,
  auRoots,
}: {
  home: string | null;
  auRoots?: readonly string[];
}): readonly string[] {
  // Given roots replace the defaults, even when the list is empty.
  return auRoots ?? [...AU_ROOTS, ...(home ? [join(home, USER_AU_ROOT)] : [])];
}

/**
 * The three codes identify a unit. Its name is left out because a bundle and the registry may
 * spell it differently.
 */
const keyOf = ({ type, subtype, mfr }: Component): string => [type, subtype, mfr].join("\n");

async function unitsOf(bundle: string, tools: ToolDeps): Promise<AudioUnit[]> {
  const info = await tryPlist(join(bundle, "Contents/Info.plist"), tools);
  const components = isDict(info) ? info["AudioComponents"] : null;
  if (!isDict(info) || !Array.isArray(components)) return [];
  const version = plain(info["CFBundleShortVersionString"], 40) || null;
  const units = components.filter(isDict).flatMap((component) => {
    const { type, subtype, manufacturer: mfr } = component;
    // A component that lacks one of its codes has no usable key and is dropped.
    if (typeof type !== "string" || typeof subtype !== "string" || typeof mfr !== "string")
      return [];
    const named = firstText(component, ["name", "description"]) || basename(bundle, ".component");
    const codes = { type: type.trimEnd(), subtype: subtype.trimEnd(), mfr: mfr.trimEnd() };
    return unitFrom({ ...codes, ...splitVendor(named) }, { source: "component", bundle, version });
  });
  return units.slice(0, 64);
}

function unitFrom(
  component: Component,
  from: Pick<AudioUnit, "source"> & Partial<Pick<AudioUnit, "bundle" | "version">>,
): AudioUnit {
  const isEffect = FX_EFFECT_TYPES.has(component.type);
  // The order of the spreads matters: the nulls are defaults that a bundle's path and version in
  // "from" overwrite, while a system unit keeps them.
  return {
    ...component,
    version: null,
    bundle: null,
    ...from,
    fcp_effect: isEffect,
    verified: "static",
  };
}

/** At times auval prints its list and still exits with an error. */
async function registry({ apps = platform().apps }: ToolDeps): Promise<string> {
  try {
    return (await apps.tool("auval", ["-a"], { timeout: AUVAL_MS, maxBuffer: MAX_OUTPUT })).stdout;
  } catch (error) {
    // The list is taken from the error if it has one. Otherwise the empty text yields no rows, and
    // readAudioUnits still returns the units from the bundles.
    const printed = isRecord(error) ? error["stdout"] : "";
    return typeof printed === "string" ? printed : "";
  }
}
