/**
 * NAME     uia-reader: stands in for ottervale-uia.exe
 * PURPOSE  Reads the simulated desktop as Windows UI Automation would, over helper protocol 1.
 * SCOPE    Exports uiaReader.
 */
import { once } from "node:events";
import { lstat } from "node:fs/promises";
import type { AppReading } from "#dev/desktop/accessibility.ts";
import { MACHINE_GUID_VERB } from "#main/platform/windows/helpers/helper-verbs.ts";
import { beginSoon, MACHINE_ID, startIdOf } from "./helper.ts";
import { Refusal, serveVerbs } from "./protocol.ts";
import { sceneOf, selectionOf } from "./uia-tree.ts";

/**
 * How many characters before the start of the selection `read.field` sends along.
 */
const BEFORE_CARET = 2000;
const FILE_ATTRIBUTE_NORMAL = 128;

/**
 * A missing pid, or one that is not a number, becomes null. `read.front` passes no arguments and
 * so relies on this.
 */
const pidOf = ({ pid }: Record<string, unknown>) => (typeof pid === "number" ? pid : null);

export async function uiaReader(): Promise<void> {
  // Only a synchronous caller writes its request before the hello.
  const begun = await beginSoon("ottervale-uia", once(process.stdin, "readable"));
  const { desk } = begun;

  // The checks that the app verbs share. The lock is tested before an app is read, so a locked
  // desktop is refused as `secure-desktop` even if the pid is unknown. Each refusal reaches the
  // caller as its code through `serveVerbs`.
  async function read(args: Record<string, unknown>): Promise<AppReading> {
    const { locked } = await desk.call("facts");
    if (locked) throw new Refusal("secure-desktop");
    const app = await desk.call("readApp", pidOf(args));
    if (!app) throw new Refusal("no-pid");
    if (app.elevated) throw new Refusal("elevated-target");
    return app;
  }

  const speaker = serveVerbs(
    begun,
    { helper: "ottervale-uia", hello: "uia-reader" },
    {
      "read.scene": async (args) => {
        const app = await read(args);
        const scene = sceneOf(app, {
          menus: args["menus"] === true,
          frontOnly: args["frontOnly"] === true,
          allRoles: args["allRoles"] === true,
        });
        // This looks through all the app's windows, even when `frontOnly` limits the scene to the
        // first one.
        const hasPage = app.windows.some((one) => one.elements.some(({ kind }) => kind === "page"));
        // The presence of `wakeMs` decides, not its value: a caller that sends it gets `pageFound`
        // in addition.
        return "wakeMs" in args ? { ...scene, pageFound: hasPage } : scene;
      },
      "read.front": async () => {
        const { id, name, pid } = await read({});
        return { app: id, appName: name, pid };
      },
      "read.selection": async (args) => {
        // The field is asked for by the pid of the app just read, so both parts of the reply
        // describe the same app.
        const app = await read(args);
        return selectionOf(app, await desk.call("readField", app.pid));
      },
      "read.field": async (args) => {
        // The own field is tried first, and when there is one the checks in `read` are not run.
        // Otherwise `read` may refuse before a field is looked up.
        const own = await desk.call("readOwnField", pidOf(args));
        const field = own
          ? { ...own, secure: false }
          : await desk.call("readField", (await read(args)).pid);
        if (!field)
          return { field: { secure: false, source: "none", text: "", caret: 0, selLength: 0 } };
        // The caret is counted from the cut. With a selection from 2500 to 2510, `from` is 500,
        // the text has 2010 characters, the caret is 2000 and the length is 10. A start below 2000
        // leaves the beginning uncut.
        const from = Math.max(0, field.start - BEFORE_CARET);
        return {
          field: {
            secure: field.secure,
            source: "text-pattern",
            text: field.value.slice(from, field.end),
            caret: field.secure ? 0 : field.start - from,
            selLength: field.secure ? 0 : field.end - field.start,
          },
        };
      },
      "probe.secure": async () => {
        const field = await desk.call("readField");
        return { secure: field?.secure ?? false, pid: field?.pid ?? 0 };
      },
      // the simulated desktop already uses points
      "display.set": () => null,
      "apps.list": async () =>
        (await desk.call("apps")).map(({ name, id }) => ({ name, aumid: startIdOf(id) })),
      "sys.processes": async () => [
        { pid: 4, ppid: 0, exe: "System" },
        ...(await desk.call("apps"))
          .filter((app) => app.running)
          .map(({ pid, name }) => ({ pid, ppid: 4, exe: `${name}.exe` })),
      ],
      "sys.front-folder": () => {
        throw new Refusal("no-folder");
      },
      "fs.flags": ({ paths }) =>
        Promise.all(
          (Array.isArray(paths) ? paths.slice(0, 200).map(String) : []).map(async (path) => {
            // A failed lookup becomes null and gives `attrs: 0`, so one missing path does not
            // reject the whole list. `lstat` does not follow links, so a link counts as found even
            // if its target is gone.
            const found = await lstat(path).catch(() => null);
            return { path, attrs: found ? FILE_ATTRIBUTE_NORMAL : 0 };
          }),
        ),
      [MACHINE_GUID_VERB]: () => ({ guid: MACHINE_ID }),
    },
  );
  await speaker.ended;
  process.exit(0);
}
