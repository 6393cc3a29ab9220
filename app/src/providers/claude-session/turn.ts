/**
 * NAME     turn: one answer of the coding tool, read from its events
 * PURPOSE  Forwards text as it arrives, and interprets the result the same way for every kind of
 *          child.
 * SCOPE    createTurn for one-shots and warm sessions; userLine, which encodes the question
 */
import { attempt } from "#main/shared/errors.ts";
import type { Clock } from "#main/shared/clock.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { parseDataUrl } from "../dataurl.ts";
import { refusalError } from "../refusal.ts";
import { cliSearches } from "../search-log.ts";
import type { UsageReport } from "../types.ts";
import { isErrorResult, cliResultError } from "./result-errors.ts";
import { cliStopTracker, type StopTracker, textIn } from "./stop-tracker.ts";

export interface Question {
  prompt: string;
  /** A data URL. */
  image?: string | null | undefined;
  signal?: AbortSignal | undefined;
  onToken?: ((text: string) => void) | undefined;
  onUsage?: ((report: UsageReport) => void) | undefined;
}

/** Long thinking still sends events, so this long without any means that the tool has hung. */
const INACTIVITY_TIMEOUT_MS = 60_000;

export type Verdict = { ok: true; result: UnknownRecord } | { ok: false; error: Error };
export interface Turn {
  readonly text: string;
  readonly stops: StopTracker;
  /** Returns the verdict if this event ends the turn. */
  take(event: UnknownRecord): Verdict | null;
  /** Stops forwarding everything except the subscription state. */
  close(): void;
}

export function createTurn(
  { onToken, onUsage }: Pick<Question, "onToken" | "onUsage">,
  { clock, hangs }: { clock: Pick<Clock, "after">; hangs: () => void },
): Turn {
  const stops = cliStopTracker();
  const reported = new Set<string>();
  let text = "";
  let isOpen = true;
  let cancelTimer = clock.after(INACTIVITY_TIMEOUT_MS, hangs);
  const reportUsage = (report: UsageReport): void => attempt(() => onUsage?.(report));

  function resetInactivityTimer(): void {
    cancelTimer();
    cancelTimer = clock.after(INACTIVITY_TIMEOUT_MS, hangs);
  }

  function judge(result: UnknownRecord): Verdict {
    const refused = stops.refusal(result) ?? stops.refusedAfterOutput();
    // the tool may also flag a refusal as an error; the user needs the refusal's message
    if (refused) return { ok: false, error: refusalError(refused.category) };
    if (isErrorResult(result)) return { ok: false, error: cliResultError(result) };
    return { ok: true, result };
  }

  return {
    get text() {
      return text;
    },
    stops,
    take(event) {
      const { type, subtype } = event;
      if (type === "rate_limit_event") reportUsage(rateLimitOf(event));
      if (!isOpen) return null;
      stops.observe(event);
      if (type === "stream_event" || subtype === "api_retry") resetInactivityTimer();
      if (type === "assistant") {
        const searches = cliSearches(event, reported);
        if (searches.length > 0) reportUsage({ searches });
      }
      const piece = textIn(event);
      if (piece) {
        text += piece;
        attempt(() => onToken?.(piece));
      }
      return type === "result" ? judge(event) : null;
    },
    close() {
      isOpen = false;
      cancelTimer();
    },
  };
}

function rateLimitOf(event: UnknownRecord): UsageReport {
  const info = isRecord(event["rate_limit_info"]) ? event["rate_limit_info"] : {};
  const { rateLimitType, status, resetsAt } = info;
  return {
    ...(typeof rateLimitType === "string" && { rateLimitType }),
    ...(typeof status === "string" && { rateLimitStatus: status }),
    ...((typeof resetsAt === "string" || typeof resetsAt === "number") && { resetsAt }),
  };
}

/** Encodes the question as one line of the tool's input. */
export function userLine({ prompt, image }: Pick<Question, "prompt" | "image">): string {
  const picture = parseDataUrl(image);
  const source = picture && { type: "base64", media_type: picture.mime, data: picture.data };
  const content = [...(source ? [{ type: "image", source }] : []), { type: "text", text: prompt }];
  return `${JSON.stringify({ type: "user", message: { role: "user", content } })}\n`;
}
