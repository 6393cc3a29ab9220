/**
 * NAME     ax-reader: stands in for the macOS accessibility reader
 * PURPOSE  Each run performs one read and prints one document.
 * SCOPE    [pid] and --frontmost, --scene, --all-roles, --selection, --front or --unwake; exits 0, 2 when not granted
 */
import type { RemoteDesktop } from "#dev/desktop/connect.ts";
import { frontDocument, frontmostDocument, sceneDocument, selectionDocument } from "./ax-tree.ts";
import { begin, finish } from "./helper.ts";

const REFUSED = 1;
const NOT_GRANTED = 2;
const WAKE_MOST_MS = 2000;

export async function axReader(args: string[]): Promise<void> {
  const { desk, refusal } = await begin("ax-reader");
  if (refusal) return finish({ error: refusal }, REFUSED);
  const { answer, code } = await readScreen(desk, args);
  return finish(answer, code);
}

/** Returns the document to print, and the exit code. */
export async function readScreen(
  desk: Pick<RemoteDesktop, "call">,
  args: string[],
): Promise<{ answer: object; code: number }> {
  const pid = /^\d+$/.test(args[0] ?? "") ? Number(args[0]) : null;
  const [mode = "--frontmost", ...flags] = pid === null ? args : args.slice(1);
  const done = (answer: object, code = 0) => ({ answer, code });
  if (mode === "--unwake")
    return done({ ok: pid !== null && (await desk.call("wake", pid, false)) });

  const { granted } = await desk.call("facts");
  const app = await desk.call("readApp", pid);
  if (!app) return done({ granted, error: "no-pid" }, REFUSED);
  if (!granted) return done({ ...frontDocument(app), granted }, NOT_GRANTED);
  if (mode === "--front") return done(frontDocument(app));
  if (mode === "--selection")
    return done(selectionDocument(app, await desk.call("readField", app.pid)));
  if (mode !== "--frontmost" && mode !== "--scene" && mode !== "--all-roles")
    return done({ error: "bad-args" }, REFUSED);

  const manualWas = app.chromium && (await desk.call("wake", app.pid, true));
  const woken = app.chromium && !manualWas;
  if (mode === "--frontmost") return done(frontmostDocument(app, woken));
  const allRoles = mode === "--all-roles";
  const menus = !allRoles && !flags.includes("--no-menus");
  const wait = flags.includes("--wake-wait") ? Number(flags[flags.indexOf("--wake-wait") + 1]) : 0;
  const answer = sceneDocument(app, { menus, allRoles, woken });
  if (!(wait > 0 && wait <= WAKE_MOST_MS)) return done(answer);
  const pageFound = app.windows.some((one) => one.elements.some(({ kind }) => kind === "page"));
  return done({ ...answer, pageFound, manualWas });
}
