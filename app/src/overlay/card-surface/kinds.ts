/**
 * NAME     kinds: chooses the look of a card, a notice and a running edit
 * PURPOSE  Features supply the content; the balloon's style is derived from it.
 * SCOPE    Exports kindOf, noticeCard and progressItem. Pure.
 */
import type { PayloadOf } from "#bridge/channels.ts";
import type { CardKind } from "#bridge/types/say.ts";
import type { Card, CardContent } from "#main/notch/notch-helper/card-rules.ts";
import { cutText } from "#page/lib/common/cut-text.ts";

const NOTICE_KINDS = ["info", "warning", "error", "done"] as const;
const NOTICE_ICONS = {
  info: "info.circle",
  warning: "exclamationmark.triangle",
  error: "xmark.octagon",
  done: "checkmark.circle",
} as const;

export function kindOf({ kind, icon, actions }: Pick<Card, "kind" | "icon" | "actions">): CardKind {
  const isDecision = actions.length > 0;
  if (kind && !(kind === "progress" && isDecision)) return kind;
  if (isDecision) return "ask";
  if (icon.startsWith("exclamationmark.triangle")) return "warning";
  if (/^(xmark|exclamationmark)\.octagon/.test(icon)) return "error";
  return icon.startsWith("checkmark.circle") ? "done" : "info";
}

/** The card of a notice that any part of the app has sent. */
export function noticeCard({
  message,
  kind: wanted,
  timeoutMs,
}: Pick<PayloadOf<"notice">, "message" | "kind" | "timeoutMs">): CardContent {
  const kind = NOTICE_KINDS.find((known) => known === wanted) ?? "info";
  return { icon: NOTICE_ICONS[kind], text: message, kind, timeoutMs };
}

/** A running job, as its feature describes it. */
export interface WorkWish extends Pick<CardContent, "actions" | "rows" | "appIcon" | "detail"> {
  lead?: string | undefined;
  sub?: string | undefined;
  /** Used when `sub` is missing. */
  meta?: string | undefined;
  /** 0 to 1. */
  progress?: number | null | undefined;
  steps?: readonly { label: string; status?: string }[] | undefined;
}

export interface RunningEdit {
  runId: string;
  kind: "editing" | "reading" | "planning";
  /** The recording's name. */
  name?: string;
  done?: number;
  total?: number;
  eta_s?: number;
  /** What the team says it is doing. */
  team?: string;
}

const TEAM_MAX = 140;
const NAME_MAX = 40;

/** Returns null if the job's balloon should be removed. */
export function progressItem(line: string | null, edit: RunningEdit | null): WorkWish | null {
  if (!line || !edit?.runId) return null;
  const actions = [{ id: "video-run-stop", label: "Stop" }];
  if (edit.kind === "planning") {
    return { lead: line, sub: "The plan and its price come next", progress: null, actions };
  }
  const isReading = edit.kind === "reading";
  const { done = -1, total = 0 } = edit;
  const isCounted = [done, total].every(Number.isSafeInteger) && total > 0 && done >= 0;
  const waiting = isReading ? "Your assistant editor is going through them" : "Your team is on it";
  const left = timeLeft(edit.eta_s);
  return {
    lead: isReading ? "Reading your clips" : `Editing ${shortName(edit.name)}`,
    sub: printable(edit.team ?? "", TEAM_MAX) || (left ? `${waiting} · ${left}` : waiting),
    progress: isCounted ? Math.min(done, total) / total : null,
    actions,
  };
}

/** Returns the file name without folder and extension. */
function shortName(name = ""): string {
  const file = name.split(/[/\\]/).at(-1) ?? "";
  const bare = printable(file.replace(/\.[a-z0-9]{2,4}$/i, ""), NAME_MAX + 1);
  if (!bare) return "your recording";
  return bare.length > NAME_MAX ? `${cutText(bare, NAME_MAX - 1).trimEnd()}…` : bare;
}

function timeLeft(seconds: number | undefined): string | null {
  if (seconds === undefined || !Number.isFinite(seconds) || seconds <= 0) return null;
  if (seconds < 60) return "less than a minute left";
  const minutes = Math.round(seconds / 60);
  if (minutes < 90) return `about ${minutes} min left`;
  return `about ${Math.round(minutes / 60)} h left`;
}

const CONTROL = /[\p{Cc}\u2028\u2029]/gu;
/** Soft hyphens, zero-width characters and bidirectional controls. */
const UNSEEN = /[\u00ad\u200b-\u200f\u202a-\u202e\u2060-\u2069\ufeff]/g;

function printable(text: string, max: number): string {
  const line = text.replace(CONTROL, " ").replace(UNSEEN, "").replace(/\s+/g, " ").trim();
  return cutText(line, max).trim();
}
