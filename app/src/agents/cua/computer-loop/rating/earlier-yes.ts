/**
 * NAME     earlier-yes: uses up the user's last yes
 * PURPOSE  One yes lets one step run, or as many as its question named. A second send always asks again.
 * SCOPE    coverByEarlierYes, rememberStepYes, rememberQuestionYes, forgetYes
 */
import {
  askedOnce,
  consequenceGroups,
  type EffectGroup,
  stepGroup,
  thingCount,
} from "#main/agents/gates/common-sense/index.ts";
import type { TierVerdict } from "#main/agents/gates/cu-action-tier/index.ts";
import { runsCommand } from "#main/agents/gates/job-permits.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import { draftFingerprint, windowPart } from "../../scene-evidence/index.ts";
import type { Run } from "../run-state.ts";
import { offersChoice } from "../../screen-control/computer-cards.ts";
import type { MappedAction } from "../../screen-control/map-member.ts";
import type { Answered } from "../types.ts";
import { readScene } from "../settle-read.ts";
import { actsOnFocus, frontWindow, type StepReads } from "./step-reads.ts";

/** These never extend to a second step. */
const ONE_AT_A_TIME: ReadonlySet<EffectGroup> = new Set(["out", "del-forever"]);

/** How many steps later the app's own confirmation of an approved step can come. */
const FOLLOW_STEPS = 3;

/** Returns the decision, lowered if the user has already said yes to exactly this step. */
export function coverByEarlierYes(
  run: Run,
  decision: TierVerdict,
  { action, reads, dialog }: { action: MappedAction; reads: StepReads; dialog: Box | null },
): TierVerdict {
  const yes = run.answered;
  if (!yes) return decision;
  if (yes.followOnly) run.answered = yes.left > 1 ? { ...yes, left: yes.left - 1 } : null;
  // A yes to "Should I publish it?" has seen no command.
  if (decision.tier !== "confirm" || runsCommand(decision)) return decision;
  const { windowId, focused, scene } = reads;
  const covered = askedOnce(decision, yes, {
    focused,
    windowId,
    windowUnknown: actsOnFocus(action) && windowId === null,
    inDialog: dialog !== null && !(yes.followOnly && isSameDialog(dialog, yes.takenIn)),
    fingerprint: draftFingerprint(scene, run.target.pid),
  });
  if (covered.tier === "covered") {
    const group = stepGroup(decision, { focused });
    const count = decision.detail.count ?? 1;
    run.answered = group && afterUse(yes, group, { windowId, count, dialog });
  }
  return covered;
}

/** What is left of a yes once a step of this group, which did `count` things, has been taken on it. */
function afterUse(
  yes: Answered,
  group: EffectGroup,
  { windowId, count, dialog }: { windowId: number | null; count: number; dialog: Box | null },
): Answered | null {
  if (yes.followOnly) return null;
  const remaining = ONE_AT_A_TIME.has(group) ? 0 : yes.remaining - count;
  if (remaining > 0) return { ...yes, remaining, count: remaining };
  // The app may still ask for confirmation of the step just taken.
  return {
    effects: new Set([group]),
    count: yes.count,
    windowId: windowId ?? yes.windowId,
    fingerprint: null,
    followOnly: true,
    remaining: 1,
    left: FOLLOW_STEPS,
    takenIn: dialog,
  };
}

/** A dialog that lists people or devices can get shorter with each step. */
const isSameDialog = (now: Box, was: Box | null): boolean => now.x === was?.x && now.w === was.w;

/** Remembers the yes to a step's own card. That step uses it up, but for the app's own confirmation of it. */
export function rememberStepYes(
  run: Run,
  decision: TierVerdict,
  { reads, dialog }: { reads: StepReads; dialog: Box | null },
): void {
  const group = stepGroup(decision, { focused: reads.focused });
  const count = decision.detail.count ?? 1;
  if (!group) return;
  const given = yesOf(run, new Set([group]), count, reads);
  run.answered = afterUse(given, group, { windowId: reads.windowId, count, dialog });
}

/**
 * Remembers the yes to a question that the model asked. It covers what the question named, in the front window as it is
 * now, and nothing else. A yes to "this or that?" names neither, so the step asks.
 */
export async function rememberQuestionYes(run: Run, question: string): Promise<void> {
  const effects = consequenceGroups(question);
  run.answered = null;
  if (effects.size === 0 || offersChoice(question)) return;
  const scene = (await readScene(run)).scene ?? run.lastScene;
  const window = await frontWindow(run);
  const seen = { scene: scene && windowPart(scene, window?.bounds), windowId: window?.id ?? null };
  run.answered = yesOf(run, effects, thingCount(question), seen);
}

/** For any answer but a yes: it also takes back what an earlier yes still covers. */
export function forgetYes(run: Run): void {
  run.answered = null;
  run.menuYes = null;
}

function yesOf(
  run: Run,
  effects: ReadonlySet<EffectGroup>,
  count: number,
  { scene, windowId }: Pick<StepReads, "scene" | "windowId">,
): Answered {
  const fingerprint = draftFingerprint(scene, run.target.pid);
  const left = { remaining: count, left: FOLLOW_STEPS, takenIn: null };
  return { effects, count, windowId, fingerprint, ...left };
}
