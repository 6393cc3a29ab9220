/**
 * NAME     offerable: which of Final Cut's own features this computer's Final Cut can run
 * NOTES    Judged from the catalog alone: nothing is pressed, and the screen is not read.
 */
import { versionAtLeast } from "#main/editing/catalog/final-cut/features.ts";
import { menuSeenRecently } from "#main/editing/catalog/record/index.ts";
import {
  keyPressable,
  menuSearchText,
  seenCommand,
  slashProven,
} from "#main/editing/operator-flows/index.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { type NativeRecipe, RECIPES, whySaid } from "./table.ts";

/**
 * `why` is a code, not a sentence. `whySaid` turns a code into words for the plan card.
 */
export type Refused = { ok: false; why: string };
export interface Route {
  ok: true;
  route: "own-key" | "help-search";
  /**
   * Can be set on a "help-search" route too: the command has a chord, but the helper can't press
   * it. Look at `route` before pressing it.
   */
  keys: string | null;
  /** What is typed into the Help menu's search. */
  search: string | null;
  menu: string[];
}
interface Ask {
  recipe: string;
  lang?: string | null;
}
export interface RouteContext {
  caps: unknown;
  now: number;
}

/**
 * "en-US" passes; "en" and "en_US" don't.
 */
const LANGUAGE = /^[a-z]{2,3}-[A-Z]{2}$/;
/**
 * Takes the version out of a requirement: "final-cut-11.0" gives "11.0". It allows one to three
 * parts.
 */
const MINIMUM = /^final-cut-(\d{1,3}(?:\.\d{1,3}){0,2})$/;

/**
 * Anything that isn't a record becomes an empty one, so lookups can be chained over an unread
 * catalog and end in `undefined` instead of throwing.
 */
const recordIn = (record: unknown, key: string): UnknownRecord => {
  const value = isRecord(record) ? record[key] : null;
  return isRecord(value) ? value : {};
};
const textsIn = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((one): one is string => typeof one === "string") : [];

/**
 * A missing catalog or an unexpected value counts as "pending", which `offerable` refuses just as
 * it does "no".
 */
export function ownerRuling(catalog: unknown): "yes" | "no" | "pending" {
  const ruling = recordIn(catalog, "features")["owner_ruling"];
  return ruling === "yes" || ruling === "no" ? ruling : "pending";
}

/** A code when the recipe can't be planned on this Final Cut. */
export function offerable(
  recipe: string,
  catalog: unknown,
  { lang }: { lang?: string | null } = {},
): string | null {
  // The first check that fails gives the code, so the order decides which reason the user reads.
  // The table and the ruling come before the feature, and the feature's own entry before what its
  // effect needs.
  const row = RECIPES.get(recipe);
  if (!row) return "unknown-recipe";
  const ruling = ownerRuling(catalog);
  if (ruling !== "yes") return `owner-ruling-${ruling}`;
  const features = recordIn(catalog, "features");
  const feature = recordIn(features, row.catalogKey);
  if (feature["available"] !== true) return "feature-unavailable";
  if (row.effect === "captions") return captionsRefusal(feature, catalog, lang ?? null);
  // Enhance Audio is asked for to isolate the voice, so its own entry being available isn't
  // enough.
  if (row.effect === "audio-enhance" && recordIn(features, "voice_isolation")["available"] !== true)
    return "needs-voice-isolation";
  return null;
}

function captionsRefusal(
  feature: UnknownRecord,
  catalog: unknown,
  lang: string | null,
): string | null {
  const requires = textsIn(feature["requires"]);
  const app = recordIn(catalog, "app");
  const arch = (isRecord(catalog) ? catalog["arch"] : null) ?? app["arch"];
  // Refuses only a chip that is known to be wrong. An unread `arch` passes, and so does an unread
  // version below.
  if (requires.includes("apple-silicon") && typeof arch === "string" && arch !== "arm64")
    return "needs-apple-silicon";
  // Requirements of other kinds fall out of the list, and the first Final Cut version counts. With
  // "11.0" required, "11.1" passes and "10.8" is refused.
  const [minimum] = requires.flatMap((one) => MINIMUM.exec(one)?.[1] ?? []);
  const { version } = app;
  if (minimum && typeof version === "string" && !versionAtLeast(version, minimum))
    return "needs-newer-final-cut";
  const langs = textsIn(feature["langs"]);
  // Without a wish, the first listed language is judged. The match is exact: "en-GB" is refused
  // when only "en-US" is listed, and a feature that lists no language is refused for every wish.
  const wanted = lang ?? langs[0] ?? "";
  return LANGUAGE.test(wanted) && langs.includes(wanted) ? null : "language-unsupported";
}

export function commandOf(catalog: unknown, id: string): unknown {
  const commands: unknown = isRecord(catalog) ? catalog["commands"] : null;
  const list: readonly unknown[] = Array.isArray(commands) ? commands : [];
  return list.find((one) => isRecord(one) && one["id"] === id) ?? null;
}

/**
 * Takes the command's own chord if the helper can press it, else the Help menu's search. Both need
 * a menu reading that `seenCommand` accepts, so a stale command is refused even if its chord could
 * be pressed.
 */
export function commandRoute(command: unknown, { caps, now }: RouteContext): Route | Refused {
  if (!isRecord(command)) return { ok: false, why: "command-missing" };
  const seen = seenCommand(command, now);
  if (!seen.ok) return { ok: false, why: seen.why };
  const { menu, keys } = seen;
  if (keyPressable(keys, caps)) return { ok: true, route: "own-key", keys, search: null, menu };
  // The search is given the last part of the menu path, the item's own title: "Match Color…" for
  // Modify > Match Color….
  const search = menuSearchText(menu.at(-1));
  return search && slashProven(caps)
    ? { ok: true, route: "help-search", keys, search, menu }
    : { ok: false, why: "no-route" };
}

/** As `offerable`, and the command can be reached with the keyboard now. */
export function refusal(
  recipe: string,
  catalog: unknown,
  context: RouteContext & { lang?: string | null },
): string | null {
  const why = offerable(recipe, catalog, context);
  if (why) return why;
  // An unknown recipe has been refused above, so the empty fallback only satisfies the types. A
  // command the catalog lacks comes back as null, and `commandRoute` answers `command-missing`.
  const route = commandRoute(commandOf(catalog, RECIPES.get(recipe)?.command ?? ""), context);
  return route.ok ? null : route.why;
}

/** What can be offered now, for a catalog with live menus. */
export function offered(
  catalog: unknown,
  context: RouteContext,
): { recipe: string; name: string; feature: string; command: string }[] {
  // No language is asked for here, so captions are judged by the first one the catalog lists.
  return [...RECIPES]
    .filter(([recipe]) => refusal(recipe, catalog, context) === null)
    .map(([recipe, { name, catalogKey: feature, command }]) => ({
      recipe,
      name,
      feature,
      command,
    }));
}

export interface PlannedAsks {
  planned: { recipe: string }[];
  /** For the plan card. */
  notDone: { recipe: string; ask: string; why: string }[];
}

/** `byHand` plans none, and names each as not done. `isWindows`: no Final Cut Pro can be there. */
export function planAsks(
  asked: readonly Ask[],
  catalog: unknown,
  {
    now,
    byHand = false,
    isWindows = false,
  }: { now: number; byHand?: boolean; isWindows?: boolean },
): PlannedAsks {
  const answer: PlannedAsks = { planned: [], notDone: [] };
  // Asks only whether the menus showed the command lately. Whether it can be reached from the
  // keyboard is left to `commandRoute`, so an ask can be planned here and still be refused there.
  const isSeen = (command: unknown) => {
    const verified = recordIn(command, "verified");
    return verified["how"] === "ax-menu" && menuSeenRecently(verified["at"], now);
  };
  const commands: unknown = isRecord(catalog) ? catalog["commands"] : null;
  // A command's absence means something only if the menus were read lately. With no recent
  // reading, `not-in-menus` is not given as a reason.
  const hasMenus = Array.isArray(commands) && commands.some(isSeen);
  const taken = new Set<string>();
  // A request is read no further than the number of recipes. Strangers and repeats are skipped
  // inside the loop, so they take up places too.
  for (const { recipe, lang } of asked.slice(0, RECIPES.size)) {
    const row = RECIPES.get(recipe);
    if (!row || taken.has(recipe)) continue;
    taken.add(recipe);
    const isMissing = hasMenus && !isSeen(commandOf(catalog, row.command));
    // The first reason that isn't null wins. Windows comes first, since a missing catalog would
    // otherwise blame "this Mac"; by hand comes last, so that a real obstacle is told before it.
    const why =
      (isWindows ? "not-a-mac" : null) ??
      (isRecord(catalog) ? offerable(recipe, catalog, { lang: lang ?? null }) : "no-catalog") ??
      (isMissing ? "not-in-menus" : null) ??
      (byHand ? "by-hand" : null);
    if (why) answer.notDone.push({ recipe, ask: askOf(row, why === "by-hand"), why: whySaid(why) });
    else answer.planned.push({ recipe });
  }
  return answer;
}

/** A card's row holds 40 characters. */
export function askOf({ name, ask }: NativeRecipe, byHand: boolean): string {
  // By hand, Enhance Audio reads "Final Cut's Voice Isolation". A recipe without an `ask` keeps
  // its name.
  return `Final Cut's ${byHand ? (ask ?? name) : name}`;
}
