/**
 * NAME     parse-inventory: checks what the inventory script printed, and why it failed
 */
import { AUTOMATION_REFUSED } from "#main/platform/io.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { isRecord, parseRecord, type UnknownRecord } from "#main/shared/values.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { mediaTime, type Rational } from "../media-time.ts";
import { plainPath } from "./names.ts";

export interface InventoryProject {
  name: string;
  id: string;
  frameDuration: Rational | null;
  duration: Rational | null;
  start: Rational | null;
  tcFormat: string;
}
export interface InventoryEvent {
  name: string;
  projects: InventoryProject[];
}
export interface InventoryLibrary {
  name: string;
  /** The package, or "" when the dictionary gave none. */
  path: string;
  events: InventoryEvent[];
}
export type InventoryFailure =
  | "bad-target"
  | "unavailable"
  | "not-running"
  | "not-installed"
  | "unreadable"
  | "no-osascript"
  | "automation-denied"
  | "timeout"
  | "error";
/**
 * Only a failed script call brings a line for the log; a reply that was printed but can't be used
 * has just its reason.
 */
export type FinalCutInventory =
  | { ok: true; truncated: boolean; libraries: InventoryLibrary[] }
  | { ok: false; why: InventoryFailure; line?: string };

/**
 * The limits apply to each list by itself: 400 events per library, not in all.
 */
const MAX_LIBRARIES = 32;
const MAX_EVENTS = 400;
const MAX_PROJECTS = 2000;
const MAX_TEXT = 1020;

/**
 * A reply that names a known state without libraries is told apart from one that makes no sense.
 * Below the top level nothing is refused: bad entries are dropped and bad values become "" or
 * null.
 */
export function parseInventory(stdout: string): FinalCutInventory {
  const printed = parseRecord(stdout);
  const state = printed?.["state"];
  if (state === "not-running" || state === "not-installed") return { ok: false, why: state };
  if (!printed || state !== "ok" || !Array.isArray(printed["libraries"]))
    return { ok: false, why: "unreadable" };
  return {
    ok: true,
    truncated: printed["truncated"] === true,
    libraries: records(printed["libraries"], MAX_LIBRARIES).map((library) => ({
      name: text(library["name"]),
      path: plainPath(library["file"]),
      events: records(library["events"], MAX_EVENTS).map((event) => ({
        name: text(event["name"]),
        projects: records(event["projects"], MAX_PROJECTS).map(projectOf),
      })),
    })),
  };
}

function projectOf(project: UnknownRecord): InventoryProject {
  const frameDuration = mediaTime(project["frameDuration"]);
  const duration = mediaTime(project["duration"]);
  // A frame duration of zero becomes null, since no length can be counted in it. A duration of
  // zero is kept, because verifyProject tells an empty sequence from an unread one by it.
  return {
    name: text(project["name"]),
    id: text(project["id"]),
    frameDuration: frameDuration && frameDuration.num > 0 ? frameDuration : null,
    duration: duration && duration.num >= 0 ? duration : null,
    start: mediaTime(project["start"]),
    tcFormat: text(project["tcFormat"]),
  };
}

/**
 * The cut comes before the filter, so entries that aren't records also use up the limit.
 */
function records(value: unknown, max: number): UnknownRecord[] {
  return Array.isArray(value) ? value.slice(0, max).filter(isRecord) : [];
}

/**
 * Names must leave here in NFC, because findProject and isLibrary compare them with plain
 * equality.
 */
function text(value: unknown): string {
  return typeof value === "string" ? cutText(value.normalize("NFC"), MAX_TEXT) : "";
}

export function classifyScriptError(error: unknown): { why: InventoryFailure; line: string } {
  const { code, killed, stderr } = isRecord(error) ? error : {};
  // Blank stderr falls back to the error's own message.
  const said = typeof stderr === "string" && stderr.trim() ? stderr : errorMessage(error);
  const lines = said.split("\n").filter((one) => one.trim());
  // eslint-disable-next-line no-control-regex -- they would break the log's line
  const line = cutText((lines.at(-1) ?? "").trim().replace(/[\u0000-\u001f\u007f]/g, " "), 200);
  // The order decides when several signs are present: a refusal is reported even if the call was
  // also killed. The patterns search the whole text, not just the last line that is kept for the
  // log.
  const why = () => {
    if (code === "ENOENT") return "no-osascript";
    if (AUTOMATION_REFUSED.test(said)) return "automation-denied";
    if (killed === true || code === "ETIMEDOUT" || /\(-1712\)|timed out/i.test(said))
      return "timeout";
    // The dot in "isn.t" accepts both the straight and the curly apostrophe.
    return /\(-600\)|isn.t running|is not running/i.test(said) ? "not-running" : "error";
  };
  return { why: why(), line };
}
