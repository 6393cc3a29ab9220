/**
 * NAME     resolve-scripting: lets Python scripts talk to the stand-in Resolve, as they do to the real one
 * PURPOSE  The app's own scripts run under a real Python against objects that know only documented methods.
 * SCOPE    writeScriptingModule for an install; serveScripting while that Resolve is open
 * NOTES    The module finds the open Resolve through the library that its environment names. Nothing answers
 *          while scripting is off, in the free edition, or once Resolve is closed.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { createServer, type Socket } from "node:net";
import { dirname, join } from "node:path";
import { createInterface } from "node:readline";
import {
  MODULE_FILE,
  MODULES,
  SCRIPT_LIB,
  scriptingFolder,
} from "#main/editing/catalog/resolve/places.ts";
import type { Resolve } from "./resolve.ts";

/**
 * One JSON line goes out for a call and one comes back. `__getattr__` accepts any method name, so
 * the server decides what exists; an unknown one raises the error that Python gives for calling
 * None. A dict in an answer becomes an `_Object` of that kind, also inside lists. When the server
 * hangs up before its greeting, `readline` gives an empty text, `json.loads` raises a ValueError,
 * and `scriptapp` returns None, as it does for a refused connection.
 */
const MODULE = `
import json, os, socket, time


class _Object:
    def __init__(self, link, kind):
        self._link, self._kind = link, kind

    def __getattr__(self, method):
        return lambda *args: self._link.call(self._kind, method, args)


class _Link:
    def __init__(self, port):
        self._lines = socket.create_connection(("127.0.0.1", port)).makefile("rw")
        if json.loads(self._lines.readline())["hurry"]:
            time.sleep = lambda seconds: None

    def call(self, kind, method, args):
        self._lines.write(json.dumps([kind, method, args]) + "\\n")
        self._lines.flush()
        answer = json.loads(self._lines.readline())
        if "missing" in answer:
            raise TypeError("'NoneType' object is not callable")
        return self._made(answer.get("value"))

    def _made(self, value):
        if isinstance(value, list):
            return [self._made(one) for one in value]
        return _Object(self, value["kind"]) if isinstance(value, dict) else value


def scriptapp(name):
    try:
        with open(os.environ["RESOLVE_SCRIPT_LIB"]) as library:
            return _Object(_Link(int(library.read())), "Resolve")
    except (OSError, ValueError):
        return None
`;

/** The file of every clip. */
export const RECORDING = "/Movies/Talk.mov";

/** What each object of Resolve's can be asked. */
type Methods = Readonly<Record<string, (...args: never[]) => unknown>>;

/**
 * Building the table must not read the state or call `resolve`, because SCRIPTING_METHODS builds
 * it from an empty state just to list the names.
 */
function objectsOf(resolve: Resolve): Readonly<Record<string, Methods>> {
  const { state } = resolve;
  // Only the kind crosses the wire, with no identity. Two timeline items are therefore the same to
  // the server, and a call on either acts on the open timeline.
  const object = (kind: string) => ({ kind });
  // The function itself, not its result, so a call finds the timeline that is open at that moment.
  const timeline = resolve.open;
  // The script gets false when no timeline is open. Running a tool twice lists it twice.
  const tool = (name: string) => () => {
    const open = timeline();
    return open !== null && resolve.addTool(open, name);
  };
  // The checks run from left to right and the LUT is set only if all pass. The path must have been
  // found by the last RefreshLUTList; before the first one, no LUT is known.
  const setLut = (node: number, path: string): boolean => {
    const open = timeline();
    return open !== null && node === 1 && resolve.takesLut(path) && resolve.setLut(open, path);
  };
  return {
    Resolve: {
      GetProductName: () => `DaVinci Resolve${state.studio ? " Studio" : ""}`,
      GetVersionString: () => "20.2.1",
      GetProjectManager: () => object("ProjectManager"),
    },
    ProjectManager: {
      GetCurrentProject: () => (state.project === null ? null : object("Project")),
    },
    Project: {
      GetName: () => state.project,
      GetCurrentTimeline: () => (timeline() ? object("Timeline") : null),
      RefreshLUTList: () => {
        resolve.refreshLuts();
        return true;
      },
      SetRenderSettings: resolve.setRender,
      AddRenderJob: resolve.addRender,
      StartRendering: resolve.startRender,
    },
    Timeline: {
      GetName: () => timeline()?.name ?? "",
      GetTrackCount: (kind: string) => (kind === "audio" ? 2 : 1),
      // Track 2 holds the song for either kind. On track 1, a timeline of three clips gives four
      // video items, the title last, but three audio items.
      GetItemListInTrack: (kind: string, track: number) =>
        track === 2
          ? [object("Song")]
          : [
              ...(timeline()?.clips ?? []).map(() => object("TimelineItem")),
              ...(kind === "video" ? [object("Title")] : []),
            ],
      GetNodeGraph: () => object("Graph"),
      // The amount becomes part of the tool's name: 40 is recorded as "voice isolation 40".
      SetVoiceIsolationState: (_: number, { amount }: { amount: number }) =>
        tool(`voice isolation ${amount}`)(),
      DetectSceneCuts: tool("scene cuts"),
    },
    /** A timeline item, too, which has no footage. */
    Title: {
      GetMediaPoolItem: () => null,
      SetLUT: () => false,
      Stabilize: () => false,
      SmartReframe: () => false,
    },
    Song: { GetMediaPoolItem: () => object("SongFile") },
    SongFile: { GetClipProperty: () => "/Music/Song.m4a" },
    MediaPoolItem: { GetClipProperty: () => RECORDING },
    TimelineItem: {
      GetMediaPoolItem: () => object("MediaPoolItem"),
      SetLUT: setLut,
      Stabilize: tool("stabilize"),
      SmartReframe: tool("smart reframe"),
    },
    Graph: { SetLUT: setLut },
  };
}

/** As the install's documentation lists them. */
export const SCRIPTING_METHODS: readonly string[] = Object.entries(
  objectsOf({ state: {} } as Resolve),
).flatMap(([kind, methods]) => Object.keys(methods).map((method) => `${kind}.${method}`));

export function writeScriptingModule(root: string): void {
  const modules = join(scriptingFolder(root), MODULES);
  mkdirSync(modules, { recursive: true });
  writeFileSync(join(modules, MODULE_FILE), MODULE);
}

/** `hurry`: scripts don't wait between their looks. */
export async function serveScripting(
  resolve: Resolve,
  appPath: string,
  { hurry = false } = {},
): Promise<{ close: () => void }> {
  const library = join(appPath, SCRIPT_LIB);
  const objects = objectsOf(resolve);
  // Kept for `close`, since closing a server only stops new connections and leaves open ones
  // running.
  const sockets = new Set<Socket>();
  const server = createServer((socket) => {
    sockets.add(socket);
    // Without a listener, a socket's "error" event would be thrown and could end the process.
    socket.on("error", () => undefined).on("close", () => sockets.delete(socket));
    // Looked up when a script connects, before the greeting, so that `scriptapp` returns None.
    if (!resolve.state.scripting || !resolve.state.studio) return void socket.destroy();
    socket.write(`${JSON.stringify({ hurry })}\n`);
    createInterface({ input: socket }).on("line", (line) => {
      const [kind, method, args]: [string, string, never[]] = JSON.parse(line);
      const act = objects[kind]?.[method];
      // JSON leaves out undefined, so a method without a result answers null. A result of false is
      // kept.
      const answer = act ? { value: act(...args) ?? null } : { missing: method };
      socket.write(`${JSON.stringify(answer)}\n`);
    });
  });
  // Port 0 lets the system pick a free one. The address is known only once the server listens,
  // hence the wait.
  await new Promise<void>((done) => server.listen(0, "127.0.0.1", done));
  // An open server alone must not keep the process alive.
  server.unref();
  const at = server.address();
  mkdirSync(dirname(library), { recursive: true });
  // Written last, so that the port which scripts read here already answers.
  writeFileSync(library, String(typeof at === "object" && at ? at.port : 0));
  return {
    close() {
      for (const socket of sockets) socket.destroy();
      server.close();
    },
  };
}
