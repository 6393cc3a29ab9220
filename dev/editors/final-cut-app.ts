/**
 * NAME     final-cut-app: an installed Final Cut Pro as files: who it is, its commands, DTDs and templates
 * SCOPE    writeFinalCutApp; plistText writes any property list
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import {
  EDITOR_STRINGS,
  EDITOR_STRINGS_FILE,
  MENU_TITLE_KEYS,
  MOTION_RESOURCES,
  RESOURCES,
  SHARE_MARK_KEY,
} from "#main/editing/catalog/final-cut/places.ts";
import { DTD_DIR } from "#main/editing/fcp/dtd-folder.ts";
import { dtdOf } from "./final-cut-dtd.ts";
import { escaped } from "./xml-text.ts";

/**
 * Relative to the app's Motion resources. writeFinalCutApp puts the title template there.
 */
export const SUBTITLE =
  "PETemplates.localized/Titles.localized/Captions.localized/Subtitle/Subtitle.moti";

/**
 * One entry feeds several files of the app: the names, the groups, the default keys and the menu
 * titles.
 */
interface Command {
  name: string;
  /** Of the menu item, where it has another. */
  title?: string;
  group: string;
  character?: string;
  /**
   * Needed wherever `character` is set. plistText would otherwise write the text "undefined" for
   * it.
   */
  modifiers?: string;
}
/**
 * The keys are the command ids that all the written lists share. An entry with a `title` also
 * needs its id in MENU_TITLE_KEYS, since the title is filed under the key found there.
 */
const COMMANDS: Readonly<Record<string, Command>> = {
  AddObjectMaskEffect: { name: "Add Object Mask", title: "Add Magnetic Mask", group: "Effects" },
  Blade: { name: "Blade", group: "Editing", character: "b", modifiers: "command" },
  CreateCaptions: { name: "Generate Captions", group: "Editing" },
  EnhanceAudio: { name: "Auto Enhance Audio", group: "Effects" },
  ExportXML: { name: "Export XML", group: "General" },
  Import: { name: "Import Media", group: "General", character: "i", modifiers: "command" },
  SceneDetectBlade: { name: "Detect Edits", group: "Editing" },
  ShareDefaultDestination: {
    name: "Share to Default Destination",
    group: "General",
    character: "e",
    modifiers: "command",
  },
};

/**
 * Arrays and objects keep their shape, but every other value is written as a string: the number 3
 * becomes <string>3</string>.
 */
export function plistText(value: unknown): string {
  return `<?xml version="1.0" encoding="UTF-8"?>\n<!DOCTYPE plist>\n<plist version="1.0">${element(value)}</plist>\n`;
}

function element(value: unknown): string {
  // Arrays come first because they are objects too, and would otherwise be written as a dict with
  // the keys "0", "1" and so on.
  if (Array.isArray(value)) return `<array>${value.map(element).join("")}</array>`;
  if (typeof value !== "object" || value === null)
    return `<string>${escaped(String(value))}</string>`;
  const entries = Object.entries(value).map(
    ([key, one]) => `<key>${escaped(key)}</key>${element(one)}`,
  );
  return `<dict>${entries.join("")}</dict>`;
}

/**
 * The publish targets point back into the scene by number: object 10012 is the Caption node, and
 * ./90, ./101 and ./2 are its parameters. Change an id in both places, or the target loses its
 * parameter.
 */
const titleText = `<?xml version="1.0" encoding="UTF-8"?>
<ozml version="5.12">
<scene>
<sceneSettings><width>1920</width><height>1080</height></sceneSettings>
<layer name="Group" id="10011">
 <scenenode name="Caption" id="10012">
  <parameter name="Size" id="2"><curve type="1" default="64"/></parameter>
  <parameter name="Font" id="83"><font>Avenir Next</font></parameter>
  <parameter name="Animation Style" id="90" value="1"><entry name="None"/><entry name="Pop"/></parameter>
  <parameter name="Position" id="101" default="0"/>
 </scenenode>
</layer>
<publishSettings>
 <target object="10012" channel="./90" name="Animation Style"/>
 <target object="10012" channel="./101" name="Position"/>
 <target object="10012" channel="./2" name="Size"/>
</publishSettings>
</scene>
</ozml>
`;

/**
 * Creates the folders it needs and overwrites files that exist, so it can run again on the same
 * path.
 */
export function writeFinalCutApp(
  appPath: string,
  { bundleId = "com.apple.FinalCut", version = "11.1", build = "430100" } = {},
): void {
  const write = (path: string, text: string) => {
    const file = join(appPath, path);
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, text);
  };
  const list = (path: string, value: unknown) => write(path, plistText(value));
  const commands = Object.entries(COMMANDS);
  // Maps each command id to what `text` returns, and leaves out commands for which that is empty.
  // For the default keys, Blade gives "b" with "command", while ExportXML has no character and
  // gets no entry.
  const texts = (text: (command: Command) => unknown) =>
    Object.fromEntries(
      commands.flatMap(([id, command]) => (text(command) ? [[id, text(command)]] : [])),
    );

  list("Contents/Info.plist", {
    CFBundleIdentifier: bundleId,
    CFBundleName: "Final Cut Pro",
    CFBundleShortVersionString: version,
    CFBundleVersion: build,
    OSAScriptingDefinition: "ProEditor.sdef",
  });
  list(
    `${RESOURCES}/NSProCommands.plist`,
    texts(() => ({ class: "command" })),
  );
  list(
    `${RESOURCES}/en.lproj/NSProCommandNames.strings`,
    texts(({ name }) => name),
  );
  // The groups come from the commands themselves, so a new group needs no list of its own.
  // "Effects", for example, gets AddObjectMaskEffect and EnhanceAudio.
  const groups = new Set(commands.map(([, { group }]) => group));
  list(
    `${RESOURCES}/NSProCommandGroups.plist`,
    Object.fromEntries(
      [...groups].map((group) => [
        group,
        { commands: commands.filter(([, one]) => one.group === group).map(([id]) => id) },
      ]),
    ),
  );
  list(
    `${RESOURCES}/en.lproj/Default.commandset`,
    texts(({ character, modifiers }) => character && { characterString: character, modifiers }),
  );
  list(`${EDITOR_STRINGS}/en.lproj/${EDITOR_STRINGS_FILE}`, {
    [SHARE_MARK_KEY]: "%@ (default)…",
    ...Object.fromEntries(
      commands.flatMap(([id, { title }]) => (title ? [[MENU_TITLE_KEYS.get(id), title]] : [])),
    ),
  });
  // The file name has an underscore for the dot: "1.10" gives FCPXMLv1_10.dtd.
  for (const known of ["1.10", "1.11"])
    write(`${DTD_DIR}/FCPXMLv${known.replace(".", "_")}.dtd`, dtdOf(known));
  write(`${MOTION_RESOURCES}/${SUBTITLE}`, titleText);
}
