/**
 * NAME     menu-overlay: what the live menus of Final Cut Pro say about its commands and share destinations
 * PURPOSE  Users change their keys. A key is only pressed as the menus showed it in the last 30 days.
 * SCOPE    menuOverlay reads a scene with menus; applyMenuOverlay lays the result over a catalog
 */
import { isRecord, recordsIn, type UnknownRecord } from "#main/shared/values.ts";
import { changedCatalog } from "../record/digest.ts";
import { bareTitle, foldTitle, type MenuItem, menuItems, type MenuScene } from "../live-menus.ts";
import { glyphsOf, KEYSPEC_RE } from "../record/key-chords.ts";
import { menuSeenRecently, plain } from "../record/plain-text.ts";
import type { CatalogCommand, EditorCatalog, ShareDestination } from "../record/types.ts";

/**
 * menuOverlay writes this number and applyMenuOverlay ignores an overlay with any other, so a
 * change to the stored shape needs a new number.
 */
const OVERLAY_V = 1;
export type MatchedBy = "name" | "key" | "share-default";
export const MATCHED_BY: ReadonlySet<unknown> = new Set<MatchedBy>([
  "name",
  "key",
  "share-default",
]);
export const SHARE_MARK_EN = "(default)";
const SHARE_COMMAND = "ShareDefaultDestination";
const MAX_ITEMS = 2000;
const MAX_DESTINATIONS = 64;
const DAY = /^\d{4}-\d\d-\d\d$/;

export interface SeenCommand {
  keys: string | null;
  glyphs: string | null;
  menu: string[];
  enabled: boolean;
  matched_by: MatchedBy;
}
export interface MenuOverlay {
  v: number;
  bundle: string | null;
  build: string | null;
  lang: string | null;
  /** The day. */
  at: string;
  commands: Record<string, SeenCommand>;
  share: { destinations: Pick<ShareDestination, "name" | "is_default" | "menu" | "enabled">[] };
}

/**
 * Pairs menu items with commands in three passes, from the surest sign to the weakest: the share
 * mark, the title, then the key. An item goes to one command at most, and a command whose match is
 * ambiguous is left out of the overlay.
 */
export function menuOverlay(
  catalog: EditorCatalog | null,
  scene: MenuScene | null,
  { at }: { at: string },
): { ok: true; overlay: MenuOverlay } | { ok: false; reason: string } {
  if (!catalog || !scene || !catalog.bundle || scene.app !== catalog.bundle)
    return { ok: false, reason: "Final Cut is not the app in front" };
  const items = menuItems(scene, MAX_ITEMS);
  if (items.length === 0) return { ok: false, reason: "no menus were read" };
  if (!DAY.test(at)) return { ok: false, reason: "no day" };

  const { commands } = catalog;
  // Shared by the three passes: take removes an item here, so a later pass can't give it to a
  // second command.
  const free = new Set(items);
  const taken = new Map<string, { item: MenuItem; by: MatchedBy }>();
  const take = (id: string, item: MenuItem, by: MatchedBy) => {
    free.delete(item);
    taken.set(id, { item, by });
  };
  const { destinations, first } = shareOf(items, catalog);
  // The default destination's item carries the destination's name, so it is claimed by its mark
  // before titles are compared.
  if (first && commands.some(({ id }) => id === SHARE_COMMAND))
    take(SHARE_COMMAND, first, "share-default");

  const byTitle = new Map<string, MenuItem[]>();
  for (const item of free) {
    const title = foldTitle(leafOf(item));
    byTitle.set(title, [...(byTitle.get(title) ?? []), item]);
  }
  const waiting: CatalogCommand[] = [];
  for (const command of commands) {
    if (taken.has(command.id)) continue;
    // A set, because a name and a menu title that fold to the same text would list one item twice,
    // and onlyOne would take that for two rivals. Empty titles fall out through the empty list.
    const titles = new Set(
      [command.name, command.menu_title].flatMap((name) => foldTitle(name) || []),
    );
    const candidates = [...titles].flatMap((title) => byTitle.get(title) ?? []);
    const found = onlyOne(candidates, free, command.keys);
    if (found) take(command.id, found, "name");
    else if (command.keys) waiting.push(command);
  }
  // Keys are tried after all the titles, so an item that a title can claim is not lost to a
  // command that merely has the same key.
  for (const { id, keys } of waiting) {
    const [item, another] = [...free].filter((one) => one.keys === keys);
    // Two unmatched commands with one key block each other: neither gets the item, since nothing
    // tells which of them it belongs to.
    const isShared = waiting.some(
      (one) => one.id !== id && one.keys === keys && !taken.has(one.id),
    );
    if (item && !another && !isShared) take(id, item, "key");
  }

  return {
    ok: true,
    overlay: {
      v: OVERLAY_V,
      bundle: catalog.bundle,
      build: catalog.app?.build ?? null,
      lang: catalog.lang ?? null,
      at,
      commands: Object.fromEntries(
        [...taken].map(([id, { item, by }]) => [
          id,
          {
            keys: item.keys,
            glyphs: glyphsOf(item.keys) ?? (item.shortcut || null),
            menu: item.path,
            enabled: item.enabled,
            matched_by: by,
          },
        ]),
      ),
      share: { destinations },
    },
  };
}

/** Of several items with a command's title, the one that carries its key. */
function onlyOne(
  candidates: readonly MenuItem[],
  free: ReadonlySet<MenuItem>,
  keys: string | null,
): MenuItem | null {
  // The title lists are built once and not updated, so items claimed since then are filtered out
  // here.
  const open = candidates.filter((item) => free.has(item));
  const [first, second] = open;
  if (first && !second) return first;
  // Several open items need a key to decide. A command without a key, or a key that two of them
  // carry, gives null.
  const [keyed, another] = keys ? open.filter((item) => item.keys === keys) : [];
  return keyed && !another ? keyed : null;
}

/** The item with the mark tells which submenu holds the destinations. */
function shareOf(
  items: readonly MenuItem[],
  { share }: EditorCatalog,
): { destinations: MenuOverlay["share"]["destinations"]; first: MenuItem | null } {
  const mark = plain(share?.default_mark, 40) || SHARE_MARK_EN;
  // A destination's path has three titles: the menu, the submenu and the item.
  const nested = items.filter(({ path }) => path.length === 3);
  const [first, another] = nested.filter((item) => unmarked(leafOf(item), mark) !== null);
  // With no marked item, or with two, the submenu can't be told, so no destinations are reported.
  if (!first || another) return { destinations: [], first: null };
  const [menu, submenu] = first.path;
  // The marked item's neighbours in the same submenu are the other destinations. The item that
  // adds a destination is dropped, and so are empty names.
  const destinations = nested
    .filter(({ path }) => path[0] === menu && path[1] === submenu)
    .map((item) => ({
      name: plain(item === first ? unmarked(leafOf(item), mark) : bareTitle(leafOf(item)), 80),
      is_default: item === first,
      menu: item.path,
      enabled: item.enabled,
    }))
    .filter(({ name }) => name && foldTitle(name) !== "add destination");
  return { destinations, first };
}

const leafOf = ({ path }: MenuItem): string => path.at(-1) ?? "";

/** Null for a title that doesn't end in the mark. */
function unmarked(title: string, mark: string): string | null {
  // With the mark "(default)", "Web (default)" gives "Web" and "Web" gives null. The null is what
  // tells an unmarked title from one that is nothing but the mark, which gives an empty string.
  const text = bareTitle(title);
  return text.endsWith(mark) ? text.slice(0, -mark.length).trim() : null;
}

/** An overlay comes from a file, so a field that is out of form is left out. */
export function applyMenuOverlay(
  catalog: EditorCatalog,
  overlay: unknown,
  nowMs: number,
): EditorCatalog {
  if (!isRecord(overlay) || overlay["v"] !== OVERLAY_V) return catalog;
  const { bundle, build, lang, at, commands, share } = overlay;
  // Keys and titles hold for one build in one language, so all three must agree. Absent values are
  // compared as null, the form in which menuOverlay stores them.
  const isOwn =
    bundle === catalog.bundle &&
    build === (catalog.app?.build ?? null) &&
    lang === (catalog.lang ?? null);
  if (!isOwn || typeof at !== "string" || !menuSeenRecently(at, nowMs)) return catalog;

  const verified = { how: "ax-menu", at } as const;
  // A map of the overlay's own entries, so a command id that is also the name of a built-in object
  // property finds nothing by accident.
  const seen = new Map(Object.entries(isRecord(commands) ? commands : {}));
  const changes: Partial<EditorCatalog> = {
    commands: catalog.commands.map((command) => {
      const entry = seen.get(command.id);
      const menu = isRecord(entry) ? menuPath(entry["menu"]) : null;
      // Without a complete menu path the command keeps everything that the catalog said about it.
      if (!isRecord(entry) || !menu) return command;
      const { keys: given, enabled, matched_by: by } = entry;
      // Null here replaces the catalog's key, because a menu that showed no key overrules the
      // default. A key that is out of form is treated the same way.
      const keys = typeof given === "string" && KEYSPEC_RE.test(given) ? given : null;
      return {
        ...command,
        keys,
        glyphs: glyphsOf(keys),
        keys_from: "ax-menu",
        menu,
        enabled: enabled !== false,
        matched_by: MATCHED_BY.has(by) ? by : null,
        verified,
      };
    }),
    menus_seen_at: at,
  };
  const destinations = destinationsOf(isRecord(share) ? share["destinations"] : null, verified);
  // An empty list leaves the catalog's own share section in place and doesn't erase it.
  if (destinations.length > 0)
    changes.share = {
      default_mark: catalog.share?.default_mark ?? null,
      destinations,
      from: "ax-menu",
    };
  return changedCatalog(catalog, changes);
}

function destinationsOf(
  given: unknown,
  verified: ShareDestination["verified"],
): ShareDestination[] {
  const list: readonly UnknownRecord[] = recordsIn(given);
  // Nameless entries are removed before the cut, so they don't use up the limit.
  return list
    .map(({ name, is_default: isDefault, menu, enabled }) => ({
      name: plain(name, 80),
      is_default: isDefault === true,
      menu: menuPath(menu),
      enabled: enabled !== false,
      verified,
    }))
    .filter(({ name }) => name)
    .slice(0, MAX_DESTINATIONS);
}

function menuPath(value: unknown): string[] | null {
  const titles: readonly unknown[] = Array.isArray(value) ? value : [];
  const path = titles.filter((title): title is string => typeof title === "string" && title !== "");
  // One bad title spoils the whole path: ["File", 3] keeps one title of two and gives null, since
  // a path with a gap would point to another item.
  return path.length > 0 && path.length === titles.length ? path : null;
}
