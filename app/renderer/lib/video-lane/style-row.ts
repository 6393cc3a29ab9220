/**
 * NAME     style-row: the user's editing style, in Settings
 * PURPOSE  The main process asks for the files to learn from. This row only tells what came of it.
 * SCOPE    MyStyle. Pure: the elements and the bridge are handed in.
 */
import { isRecord } from "../common/records.ts";
import { toText } from "../common/to-text.ts";
import { counted, listOf, oneLine } from "./text.ts";

const MAX_NAME = 60;
const MAX_WHY = 200;
/** The app's own words, which tell a user nothing. */
const NO_REASON = ["unavailable", "untrusted", "parked"];

const IDS = { saved: "video-style", note: "video-style-note", learn: "video-style-learn" } as const;

const LINES = {
  none: "None yet",
  learning: "Learning your style…",
  saved: "Saved.",
  skipped: (count: number, why: string) =>
    `${count === 1 ? "One file" : `${count} files`} couldn’t be read${why ? `: ${why}` : "."}`,
  cancelled: "Nothing was chosen, so nothing changed.",
  signedOut: "Sign in to Ottervale to learn your style.",
  busy: "Your style is already being learned.",
  failed: (why: string) => `No style was learned${why ? `: ${why}` : ". Try again."}`,
} as const;

export interface StyleOutcome {
  kind: "saved" | "cancelled" | "signed-out" | "busy" | "failed";
  note: string;
  /** The new style's line. */
  saved?: string;
}

export interface StyleRowDeps {
  byId: (id: string) => HTMLElement;
  learnStyle: (name: undefined, via: "click") => Promise<unknown>;
  styles: () => Promise<unknown>;
}

function create({ byId, learnStyle, styles }: StyleRowDeps) {
  let isLearning = false;

  /** Shows the newest style, which edits "in my style" use. Returns null if it can't be read. */
  async function fill(): Promise<string | null> {
    const answer = await styles().catch(() => null);
    const saved: unknown = isRecord(answer) && answer["ok"] === true ? answer["styles"] : null;
    if (!Array.isArray(saved)) return null;
    const line = savedLine(saved.at(-1)) ?? LINES.none;
    byId(IDS.saved).textContent = line;
    return line;
  }

  async function learn(): Promise<void> {
    if (isLearning) return;
    isLearning = true;
    const button = byId(IDS.learn);
    button.toggleAttribute("disabled", true);
    button.setAttribute("aria-busy", "true");
    byId(IDS.note).textContent = LINES.learning;
    const answer = await learnStyle(undefined, "click").catch((error: unknown) => ({
      ok: false,
      error: error instanceof Error ? error.message : "",
    }));
    const { note, saved } = outcome(answer);
    byId(IDS.note).textContent = note;
    if (saved) byId(IDS.saved).textContent = saved;
    button.toggleAttribute("disabled", false);
    button.removeAttribute("aria-busy");
    isLearning = false;
  }

  return { fill, learn, wire: () => byId(IDS.learn).addEventListener("click", () => void learn()) };
}

function outcome(answer: unknown): StyleOutcome {
  const { ok, style, code, error, errors } = isRecord(answer) ? answer : {};
  const unread = listOf(errors).filter((why) => typeof why === "string");
  const first = sentence(unread[0]);
  if (ok === true && isRecord(style)) {
    const skipped = unread.length > 0 ? ` ${LINES.skipped(unread.length, first)}` : "";
    const saved = savedLine(style) ?? LINES.none;
    return { kind: "saved", note: LINES.saved + skipped, saved };
  }
  const reason = toText(error);
  if (code === "busy") return { kind: "busy", note: LINES.busy };
  if (reason === "cancelled") return { kind: "cancelled", note: LINES.cancelled };
  if (/^sign in\b/i.test(reason)) return { kind: "signed-out", note: LINES.signedOut };
  const why = first || (NO_REASON.includes(reason) ? "" : sentence(reason));
  return { kind: "failed", note: LINES.failed(why) };
}

/** "“My style”, learned from 2 projects and 1 video" */
function savedLine(style: unknown): string | null {
  if (!isRecord(style)) return null;
  const { name, samples, evidence } = style;
  const kinds = Array.isArray(samples)
    ? samples
    : listOf(evidence).map((sample) => (isRecord(sample) ? sample["kind"] : null));
  const sources = ["project", "video"].flatMap((kind) => {
    const count = kinds.filter((it) => it === kind).length;
    return count > 0 ? [counted(count, kind)] : [];
  });
  const plain = Array.from(oneLine(name, Infinity)).slice(0, MAX_NAME).join("");
  const quoted = `“${plain || "My style"}”`;
  return sources.length > 0 ? `${quoted}, learned from ${sources.join(" and ")}` : quoted;
}

function sentence(text: unknown): string {
  const why = oneLine(text, Infinity).slice(0, MAX_WHY).trim();
  return !why || /[.!?]$/.test(why) ? why : `${why}.`;
}

export const MyStyle = Object.freeze({ create, outcome, savedLine, IDS, LINES });
