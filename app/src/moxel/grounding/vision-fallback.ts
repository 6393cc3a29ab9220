/**
 * NAME     vision-fallback: finds an element on a picture of the screen
 * PURPOSE  An app that exposes no accessibility elements can still be pointed at.
 * SCOPE    locateElement; main's `tryVisionFallback` hands it the picture
 * NOTES    Never rejects. An implausible box counts as a miss, since a wrong ring misleads.
 */
import { cutText } from "#page/lib/common/cut-text.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { isNumber, isRecord, toText } from "#main/shared/values.ts";
import { clamp, type Box } from "#page/lib/common/geometry.ts";
import { extractJson } from "../walkthrough/lenient-json.ts";
import type { AskRequest } from "../walkthrough/planner.ts";

export const LOCATE_EFFORT = "low";
export const LOCATE_TIMEOUT_MS = 15_000;
/** A larger share of the picture is the whole window, not one element. */
export const MAX_BBOX_VIEWBOX_FRACTION = 0.8;
const MIN_CONFIDENCE = 0.5;
const UNSTATED_CONFIDENCE = 0.5;
const RAW_MAX = 200;

export interface LocateRequest {
  /** Of one display, in its native pixels. */
  screenshotDataUrl: string | null;
  label: string;
  /** As the accessibility read names it. */
  app?: string;
  /** The picture's size. */
  viewBox?: { w: number; h: number } | null;
  ask: ((what: Pick<AskRequest, "gatewayPrompt" | "imageDataUrl">) => Promise<string>) | null;
  minConfidence?: number;
}

export type LocateResult =
  | { bbox: Box; confidence: number }
  | {
      bbox: null;
      /** 0, except for a box rejected for low confidence. */
      confidence: number;
      /** One of our reason codes, or the model's own reason. */
      reason: string;
      /** What went wrong with the call. */
      detail?: string;
      /** The start of a response that could not be parsed. */
      raw?: string;
      bbox_rejected?: Box;
    };

export async function locateElement(request: LocateRequest): Promise<LocateResult> {
  const { screenshotDataUrl, app = "", viewBox, ask, minConfidence = MIN_CONFIDENCE } = request;
  if (!request.label.trim()) return miss("no-label");
  if (!ask) return miss("no-ask");
  if (!screenshotDataUrl) return miss("no-screenshot");
  const input = {
    label: request.label,
    app,
    ...(viewBox && { viewBox: { w: viewBox.w, h: viewBox.h } }),
  };
  let reply: string;
  try {
    const gatewayPrompt = { id: "talk.locate", input } as const;
    reply = await ask({ gatewayPrompt, imageDataUrl: screenshotDataUrl });
  } catch (error) {
    return miss("ask-failed", { detail: errorMessage(error) });
  }
  const answer = extractJson(reply);
  if (answer === null) return miss("unparseable", { raw: cutText(reply, RAW_MAX) });
  return judge(isRecord(answer) ? answer : {}, viewBox ?? null, minConfidence);
}

function judge(
  { bbox: sent, confidence: stated, reason }: Record<string, unknown>,
  viewBox: { w: number; h: number } | null,
  minConfidence: number,
): LocateResult {
  if (sent === null || sent === undefined) return miss(toText(reason) || "model-said-missing");
  const { x, y, w, h } = isRecord(sent) ? sent : {};
  if (!isNumber(x) || !isNumber(y) || !isNumber(w) || !isNumber(h)) return miss("bad-shape");
  if (w <= 0 || h <= 0) return miss("zero-area");
  const bbox = { x, y, w, h };
  const refused = (why: string, confidence = 0) => miss(why, { confidence, bbox_rejected: bbox });
  if (viewBox && isNumber(viewBox.w) && isNumber(viewBox.h)) {
    if (x < 0 || y < 0 || x + w > viewBox.w || y + h > viewBox.h) return refused("out-of-bounds");
    const most = MAX_BBOX_VIEWBOX_FRACTION * viewBox.w * viewBox.h;
    if (w * h > most) return refused("matched-whole-window");
  }
  const confidence = isNumber(stated) ? clamp(stated, 0, 1) : UNSTATED_CONFIDENCE;
  return confidence < minConfidence ? refused("low-confidence", confidence) : { bbox, confidence };
}

function miss(reason: string, more: Partial<LocateResult & { bbox: null }> = {}): LocateResult {
  return { confidence: 0, ...more, bbox: null, reason };
}
