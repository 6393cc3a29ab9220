/**
 * NAME     final-cut-files: what Final Cut Pro and its user keep on disk, and the tools that list it
 * SCOPE    createFinalCutFiles writes a home folder and plug-ins into `folder`
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { pickAdapter } from "#main/platform/index.ts";
import type { AppsArea, Runner } from "#main/platform/types.ts";
import { editorTools } from "#dev/stand-ins/native-helpers/editor-tools.ts";

/** The Info.plist of an audio unit, in the binary form that most bundles have. Saved by Python. */
const UNIT_INFO =
  "YnBsaXN0MDDSAQIDDV8QD0F1ZGlvQ29tcG9uZW50c18QGkNGQnVuZGxlU2hvcnRWZXJzaW9uU3RyaW5noQTUBQYHCA" +
  "kKCwxcbWFudWZhY3R1cmVyVG5hbWVXc3VidHlwZVR0eXBlVE90dHNfEBJPdHRlcnM6IFRpZHkgVm9pY2VUdGlkeVRh" +
  "dWZ4UzIuMQgNHzw+R1RZYWZrgIWKAAAAAAAAAQEAAAAAAAAADgAAAAAAAAAAAAAAAAAAAI4=";

/**
 * The body goes in as it stands, so a caller has to escape any & or < in its texts first.
 */
const PLIST = (body: string) =>
  `<?xml version="1.0" encoding="UTF-8"?>\n<!DOCTYPE plist>\n<plist version="1.0">${body}</plist>\n`;
/**
 * Stands both in the plug-in's Info.plist and in the line that pluginkit prints, so that the two
 * can be matched. Change it in one place and the listed plug-in no longer leads to its entry.
 */
const UUID = "4D1E6C2A-0B7F-4C55-9B0E-7A1C5D3E2F10";

/**
 * Relative to the home folder, with forward slashes. Join it to the returned `home` to reach the
 * file.
 */
export const USER_TITLE =
  "Movies/Motion Templates.localized/Titles.localized/Ours/Lower/Lower.moti";

/** A text in a group with a behavior, and a rig with a pop-up. */
const TITLE = `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE ozxmlscene>
<ozml version="5.12">
<factory id="1" uuid="a"><description>Text</description></factory>
<factory id="2" uuid="b"><description>Rig</description></factory>
<factory id="3" uuid="c"><description>Widget</description></factory>
<scene>
<sceneSettings><width>3840</width><height>2160</height><frameRate>29.97</frameRate></sceneSettings>
<layer name="Group" id="10011">
 <scenenode name="Name &amp; role" id="10012" factoryID="1">
  <parameter name="Size" id="2"><parameter name="Points" id="100"><curve type="1" default="48" value="64"/></parameter></parameter>
  <parameter name="Font" id="83"><font>Avenir Next</font></parameter>
  <behavior name="Fade" id="10013"><parameter name="In" id="200" default="20" value="12"/></behavior>
 </scenenode>
 <filter name="Blur" id="10017"/>
</layer>
<scenenode name="Looks" id="10014" factoryID="2">
 <scenenode name="Look" id="10015" factoryID="3">
  <parameter name="Snapshot" id="2" value="1"><entry name="Light"/><entry name="Dark"/></parameter>
 </scenenode>
</scenenode>
<sourceChannelRef>./4/10013/200</sourceChannelRef>
<publishSettings>
 <target object="10012" channel="./2/100" name="Size"/>
 <target object="10013" channel="./200" name="Fade in"/>
 <target object="10015" channel="./2" name="Look"/>
 <target object="10099" channel="./1" name="Lost"/>
</publishSettings>
</scene>
</ozml>
`;

/**
 * All files are written before it returns, so a caller can read them at once. The returned apps
 * use the runner below, which answers plutil from editorTools and makes up the output of the other
 * tools; none of them starts a process.
 */
export function createFinalCutFiles(folder: string): {
  home: string;
  auRoots: string[];
  apps: AppsArea;
} {
  // Takes a path relative to `folder` and makes the parent folders itself. A second call with the
  // same path overwrites the file.
  const write = (path: string, text: string) => {
    mkdirSync(dirname(join(folder, path)), { recursive: true });
    writeFileSync(join(folder, path), text);
  };
  const support = "home/Library/Application Support/ProApps";
  // The template publishes four targets, matched to nodes by id. Three exist; 10099 belongs to no
  // node, so a reader has to cope with a target that leads nowhere. The text's size also has a
  // default of 48 beside a value of 64, which shows whether a reader takes the right one.
  write(`home/${USER_TITLE}`, TITLE);
  // Has Windows line ends and a single row of values, though a size of 33 would call for 33 × 33 ×
  // 33 = 35937. It serves readers of the header, not of the colours.
  write(
    `${support}/Custom LUTs/Sea/AppleLogToRec709-v1.0.cube`,
    'TITLE "Apple Log"\r\nLUT_3D_SIZE 33\r\n0 0 0\r\n',
  );
  // The harder header: no TITLE, a comment first, and a space before the keyword. A reader that
  // looks at the first line alone, or doesn't trim, misses the 1024.
  write(`${support}/Camera LUTs/Flat.cube`, "# by hand\n LUT_1D_SIZE 1024\n");
  // Empty, like the share destination and the loops below: what can be learned from these files is
  // their name and their place.
  write(`${support}/Effects Presets/Warm skin.effectsPreset`, "");
  write(`${support}/Share Destinations/For the web.fcpxdest`, "");
  for (const loop of [
    "Apple/Jam Pack/Drums/Beat 1.caf",
    "Apple/Jam Pack/Drums/Beat 2.caf",
    "Mine.aif",
  ])
    write(`home/Library/Audio/Apple Loops/${loop}`, "");

  const units = join(folder, "Components");
  const info = join(units, "Tidy.component/Contents/Info.plist");
  mkdirSync(dirname(info), { recursive: true });
  // Written directly, because `write` takes text, and bytes passed through a UTF-8 string would
  // not survive.
  writeFileSync(info, Buffer.from(UNIT_INFO, "base64"));

  const plugIn = join(folder, "Plug-Ins", "Glow.appex");
  write(
    "Plug-Ins/Glow.appex/Contents/Info.plist",
    PLIST(
      "<dict><key>CFBundleName</key><string>Glow</string><key>ProPlugPlugInList</key><array>" +
        `<dict><key>displayName</key><string>Soft Glow</string><key>uuid</key><string>${UUID}</string>` +
        "<key>group</key><string>Light</string></dict></array></dict>",
    ),
  );
  // Picks the answer by the last part of the program's path, so a bare name and a full path count
  // as the same tool.
  const run: Runner = async (program, args) => {
    const tool = program.split("/").at(-1);
    if (tool === "plutil") {
      // The arguments are copied since the tool gets an array of its own, while the runner's are
      // read-only. An unknown tool and an empty output both end as a failed command.
      const stdout = editorTools.get(tool)?.([...args]);
      if (!stdout) throw new Error("Command failed: plutil");
      return { stdout, stderr: "" };
    }
    // Four fields parted by tabs: identifier with version, UUID, date and path. The path is that
    // of the bundle written above, so its Info.plist can be opened from here.
    if (tool === "pluginkit")
      return { stdout: `+    com.otters.glow(1.4)\t${UUID}\t2026-01-05\t${plugIn}\n`, stderr: "" };
    // The real one lists its units, and at times fails all the same.
    const listed = "aufx tidy Otts  -  Otters: Tidy Voice\naufx dely appl  -  Apple: AUDelay\n";
    // The listing travels on the error as `stdout`, so a caller has to look there before it gives
    // up. Any program besides plutil and pluginkit ends here as well.
    throw Object.assign(new Error("Command failed: auval"), { code: 1, stdout: listed });
  };
  // The adapter is asked for by name, so the macOS one is used whatever system this runs on.
  return {
    home: join(folder, "home"),
    auRoots: [units],
    apps: pickAdapter("darwin", { run }).apps,
  };
}
