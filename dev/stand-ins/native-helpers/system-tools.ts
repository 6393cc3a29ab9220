/**
 * NAME     system-tools: stand-ins for the macOS and Windows tools that act on the desktop
 * PURPOSE  An adapter can open an app, press a key and read the volume on any system.
 * SCOPE    open, say, osascript, ioreg, find, pgrep (for VoiceOver), and those of media-tools and editor-tools;
 *          explorer.exe, tasklist.exe and powershell.exe (speech, and starting a browser). install.ts puts them into `tools`, and
 *          `standInTool` maps a real path to its stand-in.
 */
import { spawnSync } from "node:child_process";
import { keyName, macKeyCodes } from "#dev/desktop/keys.ts";
import { accessTools } from "./access-lists.ts";
import { editorTools } from "./editor-tools.ts";
import { findTool } from "./find-tool.ts";
import { print, readInput, startIdOf } from "./helper.ts";
import { VOLUME_SCRIPT, volumeSettings } from "./reads.ts";
import { appPathIn, EDITORS_ENV, readFinalCut } from "#dev/editors/final-cut-desk.ts";
import { runScript } from "#dev/editors/final-cut.ts";
import { runLookup } from "#dev/editors/installs/resolve.ts";
import { FONTS_SCRIPT, LANG_SCRIPT } from "#main/editing/catalog/final-cut/scripts.ts";
import { APP_PATH_SCRIPT } from "#main/editing/catalog/resolve/lookup.ts";
import { LOOKUP_SCRIPT } from "#main/editing/fcp/find-final-cut.ts";
import { INVENTORY_SCRIPT } from "#main/editing/fcp/inventory/inventory-script.ts";
import { FIND_SCRIPT } from "#main/jobs/editor-app.ts";
import { editorOfBundle } from "#main/jobs/video-options/editors.ts";
import { HAS_WINDOW_JXA } from "#main/overlay/return-to.ts";
import { LAUNCH_SERVICES_JXA } from "#main/platform/mac/find-app.ts";
import { APP_BEHIND_JXA } from "#main/screen/ax/front-apps.ts";
import { connectDesktop, type RemoteDesktop } from "#dev/desktop/connect.ts";
import { mediaScript } from "./media-scripts.ts";
import { mediaTools } from "./media-tools.ts";

/** The app's own programs that ask about editors. */
const EDITOR_SCRIPTS: readonly string[] = [
  FIND_SCRIPT,
  FONTS_SCRIPT,
  INVENTORY_SCRIPT,
  LANG_SCRIPT,
  LOOKUP_SCRIPT,
];

/**
 * An empty string is a success that prints nothing, and differs from null, which makes the process
 * exit with 1.
 */
type Tool = (desk: RemoteDesktop, args: string[]) => Promise<string | null>;

/** Each tool returns its output, or null for a failure. */
const tools: Record<string, Tool> = {
  async open(desk, [flag = "", name = "", address]) {
    // Without `-a` or `-b`, the first argument is itself the address to open.
    if (flag !== "-a" && flag !== "-b") return (await desk.call("open", flag)) ? "" : null;
    const app = await findApp(desk, name);
    if (!app) return null;
    await desk.call("bringToFront", app.pid);
    // A third argument that starts with a slash is a file for this app, and any other is opened as
    // an address. The app is brought to the front first in both cases.
    if (address?.startsWith("/")) await desk.call("openFile", app.pid, address);
    else if (address) await desk.call("open", address);
    return "";
  },
  async "explorer.exe"(desk, [target = ""]) {
    // `shell:AppsFolder\Abc` becomes `abc`. Both sides are lowercased, so the case of the id makes
    // no difference.
    const id = target.replace(/^shell:AppsFolder\\/, "").toLowerCase();
    const apps = await desk.call("apps");
    const app = apps.find((one) => startIdOf(one.id).toLowerCase() === id);
    if (app) await desk.call("bringToFront", app.pid);
    return null; // the real one exits with 1 even on success
  },
  async "tasklist.exe"(desk) {
    const running = (await desk.call("apps")).filter((app) => app.running);
    const { screenReader } = await desk.call("facts");
    return [
      ...running.map(({ name, pid }) => [name, pid]),
      ["Ottervale", process.ppid], // the caller
      ...(screenReader ? [["Narrator", 412]] : []),
    ]
      .map(([name, pid]) => `"${name}.exe","${pid}","Console","1","80,000 K"\r\n`)
      .join("");
  },
  async "powershell.exe"(desk, args) {
    // A last argument of `Start-Process 'x.exe' 'address'` gives the program and the address.
    // Anything else leaves `program` undefined, and the call is then taken as speech whose text
    // comes on standard input.
    const [, program, address = ""] = /^Start-Process '(.+)' '(.+)'$/.exec(args.at(-1) ?? "") ?? [];
    if (program) {
      const browser = await findApp(desk, program.replace(/\.exe$/, ""));
      if (!browser) return null;
      await desk.call("bringToFront", browser.pid);
      await desk.call("open", address);
      return "";
    }
    await desk.call("setFacts", { spoken: await readInput() });
    return "";
  },
  async say(desk, args) {
    // Answered before standard input is read, since a request for the list of voices brings no
    // text to speak.
    if (args.includes("?")) return "Samantha            en_US    # Hello! My name is Samantha.\n";
    const spoken = await readInput();
    // With `-o`, the speech is written to the file named after it and the desktop's `spoken` fact
    // stays as it was. Without it, `file` is false and the text goes to the desktop.
    const file = args.includes("-o") && args[args.indexOf("-o") + 1];
    if (file)
      return spawnSync("espeak-ng", ["-w", file, "--stdin"], { input: spoken }).status === 0
        ? ""
        : null;
    await desk.call("setFacts", { spoken });
    return "";
  },
  async pgrep(desk) {
    // The arguments are not looked at: the answer depends on the screen reader fact alone. Null
    // gives exit code 1, which is how pgrep reports that nothing matched.
    return (await desk.call("facts")).screenReader ? "412\n" : null;
  },
  async ioreg(desk) {
    const field = await desk.call("readField");
    // The entry is added just for a secure field. With pid 70 the line contains
    // `,"kCGSSessionSecureInputPID"=70`, and otherwise the key is absent.
    const holder = field?.secure ? `,"kCGSSessionSecureInputPID"=${field.pid}` : "";
    return `    "IOConsoleUsers" = ({"kCGSSessionOnConsoleKey"=Yes${holder}})\n`;
  },
  async osascript(desk, args) {
    // The script is compared as a whole with the app's own constants below, so a changed script in
    // the app is still recognised as long as both import the same constant.
    const script = args[args.indexOf("-e") + 1] ?? "";
    const folder = process.env[EDITORS_ENV];
    if (script === APP_PATH_SCRIPT) return folder ? runLookup(folder, args) : "";
    const finalCut = EDITOR_SCRIPTS.includes(script) ? readFinalCut(folder) : null;
    // Null means that the script is not about editors or that there is no editors folder. An empty
    // string is a real answer and is returned as one.
    const found = finalCut && folder ? runScript(finalCut, appPathIn(folder), args) : null;
    // Handled before `found` is returned, because this answer joins two sources: what the Final
    // Cut script gave, and the desktop's apps that `editorOfBundle` knows. The filter drops a null
    // or empty `found`, so no blank line appears.
    if (script === FIND_SCRIPT) {
      const ids = (await desk.call("apps")).map(({ id }) => id);
      return [found, ...ids.filter((id) => editorOfBundle(id) !== null)].filter(Boolean).join("\n");
    }
    if (found !== null) return found;
    // An editor script without an answer succeeds with empty output. Falling through would take it
    // for a key press and end in a failure.
    if (EDITOR_SCRIPTS.includes(script)) return "";
    if (script === LAUNCH_SERVICES_JXA) {
      // The caller passes a name and then an id after the script. The id is tried first, and the
      // name is the fallback.
      const [name = "", id = ""] = args.slice(args.indexOf("-e") + 2);
      const app = (await findApp(desk, id)) ?? (await findApp(desk, name));
      return app ? `${JSON.stringify({ id: app.id })}\n` : "";
    }
    if (script === APP_BEHIND_JXA) {
      // The first window in the desktop's list counts as the front one, and its pid leads to the
      // app. With no windows, or no app of that pid, the output is empty.
      const [front] = await desk.call("windows");
      const app = (await desk.call("apps")).find(({ pid }) => pid === front?.pid);
      return app ? JSON.stringify({ id: app.id, pid: app.pid }) : "";
    }
    if (script === HAS_WINDOW_JXA) return String((await findApp(desk, args.at(-1) ?? ""))?.running);
    if (script === VOLUME_SCRIPT) return volumeSettings(await desk.call("facts"));
    if (script === "set volume output muted false") {
      await desk.call("setFacts", { muted: false });
      return "";
    }
    // What is left should be a key press. A script with no key that `keyOf` can find fails with
    // exit code 1.
    const key = keyOf(script);
    if (!key) return null;
    // The modifiers go ahead of the key in this fixed order, whatever their order in the script.
    // For `keystroke "v" using {shift down, command down}` the list is command, shift, then v.
    const held = ["command", "shift", "option", "control"]
      .filter((one) => script.includes(`${one} down`))
      .map(keyName);
    await desk.call("pressKeys", [...held, key]);
    return "";
  },
};

/**
 * run.ts registers a helper under each of these names, so a tool that is added to `systemTool`
 * must be listed here too, or it cannot be started.
 */
export const systemTools = [
  ...Object.keys(tools),
  ...accessTools.keys(),
  ...editorTools.keys(),
  ...mediaTools.keys(),
  "find",
];

/**
 * The lookups that need no desktop connection here come first, and `connectDesktop` is reached
 * just for the tools in the table above. A name found earlier wins over one in that table.
 */
export async function systemTool(name: string, args: string[]): Promise<void> {
  if (name === "find") return findTool(args);
  const access = accessTools.get(name);
  if (access) return access(args);
  const apart = mediaTools.get(name) ?? editorTools.get(name);
  if (apart) {
    const printed = apart(args);
    // Output is awaited before the exit, since `process.exit` can cut off writes that are still
    // pending. An empty string skips the print and still exits with 0.
    if (printed) await print(printed);
    process.exit(printed === null ? 1 : 0);
  }
  const script = name === "osascript" ? mediaScript(args) : null;
  if (script) return answerScript(script);
  const said = await tools[name]?.(await connectDesktop(), args);
  if (said) await print(said);
  // The type is tested, not the truth of the value, so that an empty string counts as success.
  // Null and undefined both exit with 1.
  process.exit(typeof said === "string" ? 0 : 1);
}

/** A script's own error reaches the caller on standard error, as osascript writes it. */
async function answerScript(script: () => string | Promise<string>): Promise<void> {
  try {
    await print(await script());
  } catch (error) {
    process.stderr.write(`execution error: Error: ${String(error)} (-2700)\n`);
    // Setting the code lets the process end by itself, after the error text has been written out.
    process.exitCode = 1;
  }
}

async function findApp(desk: RemoteDesktop, name: string) {
  // The whole name or the whole id has to match, without regard to case. Part of a name finds
  // nothing.
  const wanted = name.toLowerCase();
  const apps = await desk.call("apps");
  return apps.find((app) => [app.name, app.id].some((one) => one.toLowerCase() === wanted));
}

/** Returns the key in a System Events script such as `keystroke "v"` or `key code 36`. */
function keyOf(script: string): string | undefined {
  const typed = /keystroke "(.)"/.exec(script)?.[1];
  if (typed) return keyName(typed);
  // Without a key code in the script this is NaN, which equals no entry, so the result is
  // undefined. Otherwise the map from names to codes is searched backwards by its code.
  const code = Number(/key code (\d+)/.exec(script)?.[1]);
  return [...macKeyCodes].find(([, one]) => one === code)?.[0];
}
