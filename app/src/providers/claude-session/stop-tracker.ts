/**
 * NAME     stop-tracker: distinguishes a model's refusal from an answer
 * PURPOSE  A refusal is an ordinary message with a different stop reason, and a later message may
 *          replace it.
 * SCOPE    cliStopTracker, one for each turn
 */
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { REFUSAL } from "../refusal.ts";

export interface Refusal {
  category: string | null;
}
export type StopTracker = ReturnType<typeof cliStopTracker>;

export function cliStopTracker() {
  let last: { reason: unknown; details: unknown } = { reason: null, details: null };
  let hasText = false;
  let afterText: Refusal | null = null;
  let swapped = false;

  function note(reason: unknown, details: unknown): void {
    last = { reason, details };
    if (reason === REFUSAL && hasText) afterText ??= { category: categoryOf(details) };
  }

  return {
    observe(event: UnknownRecord): void {
      const { type, message } = event;
      const inner = type === "stream_event" && isRecord(event["event"]) ? event["event"] : {};
      const delta = isRecord(inner["delta"]) ? inner["delta"] : {};
      if (textIn(event)) hasText = true;
      else if (inner["type"] === "message_delta" && "stop_reason" in delta)
        note(delta["stop_reason"], delta["stop_details"]);
      else if (type === "assistant" && isRecord(message) && message["stop_reason"])
        note(message["stop_reason"], message["stop_details"] ?? last.details);
      else if (isModelSwap(event) && event["scope"] !== "local") swapped = true;
    },
    /** Decides from the turn's result, or from the events seen so far. */
    refusal(result: UnknownRecord = {}): Refusal | null {
      if ((result["stop_reason"] ?? last.reason) !== REFUSAL) return null;
      return { category: categoryOf(result["stop_details"]) ?? categoryOf(last.details) };
    },
    /**
     * A refusal after output fails the turn even if another model continued: two halves would read
     * as one answer.
     */
    refusedAfterOutput: (): Refusal | null => afterText,
    /** The tool moved the whole conversation to another model. */
    swappedModel: (): boolean => swapped,
  };
}

/** Returns the answer text in an event. */
export function textIn(event: UnknownRecord): string {
  const inner = event["type"] === "stream_event" ? event["event"] : null;
  if (!isRecord(inner) || inner["type"] !== "content_block_delta") return "";
  const text = isRecord(inner["delta"]) ? inner["delta"]["text"] : "";
  return typeof text === "string" ? text : "";
}

export const isModelSwap = ({ type, subtype }: UnknownRecord): boolean =>
  type === "system" && subtype === "model_refusal_fallback";

function categoryOf(details: unknown): string | null {
  const category = isRecord(details) ? details["category"] : null;
  return typeof category === "string" && category ? category : null;
}
