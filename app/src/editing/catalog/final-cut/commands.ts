/**
 * NAME     commands: Final Cut Pro's commands, with their names and the keys that they come with
 * NOTES    The user's own keys are only known from the live menus.
 */
import { join } from "node:path";
import {
  isDict,
  lprojPlist,
  type PlistDict,
  type PlistIo,
  type PlistValue,
  readPlist,
  tryPlist,
} from "../plist.ts";
import { commandsetKeys } from "../record/key-chords.ts";
import { plain } from "../record/plain-text.ts";
import { COMMAND_ID_RE } from "../record/template-forms.ts";
import type { CatalogCommand } from "../record/types.ts";
import {
  EDITOR_STRINGS,
  EDITOR_STRINGS_FILE,
  MENU_TITLE_KEYS,
  RESOURCES,
  SHARE_MARK_KEY,
} from "./places.ts";

const MAX_COMMANDS = 4000;
const MAX_BINDINGS = 8;

/** Rejects without the list of commands. Other files may be missing. */
export async function readCommands(
  appPath: string,
  lang: string,
  io: PlistIo,
): Promise<CatalogCommand[]> {
  const folder = join(appPath, RESOURCES);
  const commands = await readPlist(join(folder, "NSProCommands.plist"), io);
  if (!isDict(commands)) throw new Error("NSProCommands.plist is not a dictionary");
  const more = await tryPlist(join(folder, "NSProCommandsAdditional.plist"), io);

  // The Additional file is spread last, so its text replaces one of the same name in the main
  // file.
  const texts = async (name: string) => ({
    ...(await lprojPlist(folder, lang, `${name}.strings`, io)),
    ...(await lprojPlist(folder, lang, `${name}Additional.strings`, io)),
  });
  const names = new Map(Object.entries(await texts("NSProCommandNames")));
  const descriptions = new Map(Object.entries(await texts("NSProCommandDescriptions")));
  const groups = new Map<string, string>();
  // The main file must come first, because addGroups keeps the first group that it meets for a
  // command.
  for (const file of ["NSProCommandGroups.plist", "NSProCommandGroupsAdditional.plist"])
    addGroups(groups, await tryPlist(join(folder, file), io));
  const bindings = new Map(
    Object.entries(await lprojPlist(folder, lang, "Default.commandset", io)),
  );
  const titles = await menuTexts(appPath, lang, io);

  // A command can be in both lists, and the set keeps it from being told twice.
  const ids = new Set([...Object.keys(commands), ...(isDict(more) ? Object.keys(more) : [])]);
  // Sorting comes before the cut, so the limit keeps the same commands whatever the order of the
  // files.
  return [...ids]
    .filter((id) => COMMAND_ID_RE.test(id))
    .toSorted()
    .slice(0, MAX_COMMANDS)
    .map((id) => {
      const menuTitle = plain(titles.get(MENU_TITLE_KEYS.get(id) ?? ""), 160);
      // A command without a readable name is called by its id. `menu` and `enabled` stay null, as
      // these files don't tell the state of the running app.
      return {
        id,
        name: plain(names.get(id), 160) || id,
        ...(menuTitle && { menu_title: menuTitle }),
        description: plain(descriptions.get(id), 300) || null,
        group: groups.get(id) ?? null,
        ...keysOf(bindings.get(id)),
        keys_from: "default-commandset",
        menu: null,
        enabled: null,
        verified: { how: "static" },
      };
    });
}

/** A command belongs to the first group that lists it. */
function addGroups(groups: Map<string, string>, read: PlistValue | null): void {
  // Anything that isn't a dictionary, such as the null of a missing file, adds no groups.
  for (const [name, group] of Object.entries(isDict(read) ? read : {})) {
    const ids = isDict(group) ? group["commands"] : null;
    for (const id of Array.isArray(ids) ? ids : [])
      if (typeof id === "string" && !groups.has(id)) groups.set(id, plain(name, 60));
  }
}

/**
 * Takes one binding or a list of them. The command's main keys are those of the first binding that
 * has keys, and failing that the first binding gives its `glyphs`. The choice is made over all of
 * them, before the list is cut to 8.
 */
function keysOf(given: PlistValue | undefined) {
  // A binding that commandsetKeys can't turn into keys is dropped here, so a command may end with
  // an empty list and null keys.
  const bindings = [given].flat().flatMap((binding) => commandsetKeys(binding) ?? []);
  const { keys = null, glyphs = null } = bindings.find((one) => one.keys) ?? bindings[0] ?? {};
  return { keys, glyphs, bindings: bindings.slice(0, MAX_BINDINGS) };
}

/**
 * Serves both the commands' menu titles and the Share mark, which lie in the same table of
 * strings.
 */
async function menuTexts(
  appPath: string,
  lang: string,
  io: PlistIo,
): Promise<Map<string, PlistDict[string]>> {
  const folder = join(appPath, EDITOR_STRINGS);
  return new Map(Object.entries(await lprojPlist(folder, lang, EDITOR_STRINGS_FILE, io)));
}

/** What the Share menu writes after the name of the default destination, such as " (default)". */
export async function readShareMark(
  appPath: string,
  lang: string,
  io: PlistIo,
): Promise<string | null> {
  const format = plain((await menuTexts(appPath, lang, io)).get(SHARE_MARK_KEY), 80);
  // Keeps what follows the place of the name, written "%@" or "%1$@". From "%@ (default)…" this
  // takes " (default)…", and the next line drops the ellipsis and the spaces to leave "(default)".
  const [, mark = ""] = /%(?:\d\$)?@(.*)$/.exec(format) ?? [];
  // The ellipsis may be one character or three dots. If nothing is left, or the format has no
  // place for a name, the result is null.
  return mark.replace(/\s*(?:…|\.{3})$/, "").trim() || null;
}
