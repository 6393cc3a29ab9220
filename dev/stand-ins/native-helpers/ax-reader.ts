/**
 * NAME     ax-reader: stands in for the macOS accessibility reader
 * PURPOSE  Each run performs one read and prints one document.
 * SCOPE    [pid] and --frontmost, --scene, --all-roles, --selection, --front or --unwake; exits 0, 2 when not granted
 */
import { frontDocument, frontmostDocument, sceneDocument, selectionDocument } from "./ax-tree.ts";
import { begin, finish } from "./helper.ts";

const REFUSED = 1;
const NOT_GRANTED = 2;
const WAKE_MOST_MS = 2000;

export async function axReader(args: string[]): Promise<void> {
  const { desk, facts, refusal } = await begin("ax-reader");
  const pid = /^\d+$/.test(args[0] ?? "") ? Number(args[0]) : null;
  const [mode = "--frontmost", ...flags] = pid === null ? args : args.slice(1);
  if (refusal) return finish({ error: refusal }, REFUSED);
  if (mode === "--unwake")
    return finish({ ok: pid !== null && (await desk.call("wake", pid, false)) });

  const app = await desk.call("readApp", pid);
  if (!app) return finish({ granted: facts.granted, error: "no-pid" }, REFUSED);
  if (!facts.granted) return finish({ ...frontDocument(app), granted: false }, NOT_GRANTED);
  if (mode === "--front") return finish(frontDocument(app));
  if (mode === "--selection")
    return finish(selectionDocument(app, await desk.call("readField", app.pid)));
  if (mode !== "--frontmost" && mode !== "--scene" && mode !== "--all-roles")
    return finish({ error: "bad-args" }, REFUSED);

  const manualWas = app.chromium && (await desk.call("wake", app.pid, true));
  const woken = app.chromium && !manualWas;
  if (mode === "--frontmost") return finish(frontmostDocument(app, woken));
  const allRoles = mode === "--all-roles";
  const menus = !allRoles && !flags.includes("--no-menus");
  const wait = flags.includes("--wake-wait") ? Number(flags[flags.indexOf("--wake-wait") + 1]) : 0;
  const answer = sceneDocument(app, { menus, allRoles, woken });
  if (!(wait > 0 && wait <= WAKE_MOST_MS)) return finish(answer);
  const pageFound = app.windows.some((one) => one.elements.some(({ kind }) => kind === "page"));
  return finish({ ...answer, pageFound, manualWas });
}
