/**
 * NAME     planner: what the user should do next
 * PURPOSE  Makes one short model call per step and converts the response into a paintable scene.
 * SCOPE    planNext, companionInput, sceneToOverlayBeats
 * NOTES    No picture is sent: the model names a control by its label, and the overlay finds that
 *          on the screen.
 */
import type { GatewayPrompt } from "#main/providers/types.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { isRecord, toText } from "#main/shared/values.ts";
import type { Beat } from "#page/lib/moxel/script/beats/beat.ts";
import { type GroundTarget, rankAxTargets } from "../grounding/ax-ground/index.ts";
import type { PlanAnswer, PlanContext, StepScene } from "./types.ts";
import { extractJson } from "./lenient-json.ts";

export const STEP_EFFORT = "low";
export const STEP_TIMEOUT_MS = 20_000;
const TARGETS_MAX = 40;
const LABEL_MAX = 60;
const DOCS_MAX = 12_288;

/** One model request, which resolves with the complete response. */
export interface AskRequest {
  gatewayPrompt: GatewayPrompt;
  imageDataUrl?: string | null;
  /** Picks the model. */
  feature?: string;
  /** The lane to meter the call on, if different. */
  meterFeature?: string | null;
  effort?: string | null;
  timeoutMs?: number | null;
  signal?: AbortSignal | null;
  turnId?: string | null;
}
export type Ask = (request: AskRequest) => Promise<string>;

/** Never rejects. */
export async function planNext(context: PlanContext, ask?: Ask | null): Promise<PlanAnswer> {
  const { signal, turnId } = context;
  if (!ask) return { action: "hold", reason: "no-ask" };
  if (signal.aborted) return { action: "hold", reason: "aborted" };
  try {
    const answer = await ask({
      gatewayPrompt: { id: "talk.companion", input: companionInput(context) },
      effort: STEP_EFFORT,
      timeoutMs: STEP_TIMEOUT_MS,
      signal,
      turnId,
    });
    return readAnswer(extractJson(answer));
  } catch (error) {
    if (signal.aborted) return { action: "hold", reason: "aborted" };
    return { action: "hold", reason: "ask-failed", detail: errorMessage(error) };
  }
}

export function companionInput(context: PlanContext): Record<string, unknown> {
  const { goal, currentStep, completed, observation, ragDocs, voiceHint } = context;
  const { app = "", url = "", targets, cursorPos } = observation ?? {};
  return {
    goal,
    stepIndex: context.stepIndex,
    stepBudget: context.stepBudget,
    currentStep: currentStep ? JSON.stringify(currentStep) : "",
    completed: completed.map(({ title }) => title),
    observation: {
      app,
      url,
      ...(targets && {
        targets: shortList(targets, goal).map(({ role = "", label = "" }) => ({
          role,
          label: cutText(label, LABEL_MAX),
        })),
      }),
      ...(cursorPos && { cursor: { x: cursorPos.x, y: cursorPos.y } }),
    },
    ragDocs: cutText(ragDocs?.text ?? "", DOCS_MAX),
    ...(voiceHint && { voiceHint }),
  };
}

/** Trims a busy window's controls, keeping those that the goal names and the read's order. */
function shortList(targets: readonly GroundTarget[], goal: string): readonly GroundTarget[] {
  if (targets.length <= TARGETS_MAX) return targets;
  const chosen = new Set(rankAxTargets(targets, TARGETS_MAX, goal));
  return targets.filter((target) => chosen.has(target));
}

// ---- the answer -----------------------------------------------------------------------------------------------------

function readAnswer(answer: unknown): PlanAnswer {
  if (!isRecord(answer)) return { action: "hold", reason: "unparseable" };
  const action = toText(answer["action"]).toLowerCase();
  if (action === "hold") return { action };
  if (action === "end") {
    return { action, reason: toText(answer["reason"]) || "model-signalled-done" };
  }
  if (action !== "advance" && action !== "restate") {
    return { action: "hold", reason: "unknown-action" };
  }
  const scene = sceneToOverlayBeats(answer["scene"]);
  return scene?.beats?.length ? { action, scene } : { action: "hold", reason: "empty-scene" };
}

export function sceneToOverlayBeats(scene: unknown): StepScene | null {
  if (!isRecord(scene)) return null;
  const [label, narrate] = [toText(scene["targetLabel"]), toText(scene["narrate"])];
  const msg = cutText(withoutPoint(toText(scene["msg"])), 240);
  const beats: Beat[] = [];
  // no element has this token, so the overlay looks for the label
  const token = `_plan_${Math.floor(Math.random() * 1_000_000).toString(36)}`;
  if (label) beats.push({ kind: "target", token, label: cutText(label, 120) });
  if (narrate) beats.push({ kind: "narrate", text: cutText(narrate, 200) });
  if (label) beats.push({ kind: "point", anchor: "target", label: cutText(label, 40) });
  if (msg) beats.push({ kind: "msg", text: msg });
  return { title: toText(scene["title"]), beats };
}

/** Coordinates in a message never move the cursor. */
function withoutPoint(message: string): string {
  const text = message.trim();
  const tag = text.endsWith("]") ? text.slice(text.lastIndexOf("[")) : "";
  return /^\[point\b[^\]]*\]$/i.test(tag) ? text.slice(0, -tag.length).trim() : text;
}
