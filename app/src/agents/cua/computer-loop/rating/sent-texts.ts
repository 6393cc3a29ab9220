/**
 * NAME     sent-texts: what the task has written that a press would send or run
 * PURPOSE  The user is asked with the whole text. Once it is sent, it is no draft any more.
 * SCOPE    sentTexts, wroteIntoPage
 */
import { stepGroup } from "#main/agents/gates/common-sense/index.ts";
import type { TierVerdict } from "#main/agents/gates/cu-action-tier/index.ts";
import {
  isAddressField,
  isBesideMessage,
  isChat,
  isSearchField,
  isTerminal,
} from "#main/agents/gates/step-effect/index.ts";
import type { AxScene } from "#main/screen/ax/reader/types.ts";
import { boxCenter } from "#page/lib/common/geometry.ts";
import type { MappedAction } from "../../screen-control/map-member.ts";
import { fieldIn, fieldShows } from "../../scene-evidence/index.ts";
import type { Written } from "../../task-record/index.ts";
import type { Run } from "../run-state.ts";
import { pointsOf, type StepReads } from "./step-reads.ts";

/** Returns the texts, oldest first, or null for a step that sends nothing. */
export function sentTexts(
  run: Run,
  decision: TierVerdict,
  { action, reads }: { action: MappedAction; reads: StepReads },
): readonly Written[] | null {
  const { focused, typedAt, windowId, scene } = reads;
  if (stepGroup(decision, { focused }) !== "out") return null;
  const { pid, bundle } = run.target;
  const at = pointsOf(action).at ?? (typedAt && boxCenter(typedAt));
  // A message goes out by itself. Elsewhere all fields of the window are sent together.
  const isOneField = isTerminal(bundle) || isChat({ bundle, url: scene?.url });
  const beside = run.record.unsentAt({ pid, windowId, at });
  const texts = isOneField && beside.length > 0 ? beside : run.record.unsentIn({ pid, windowId });
  return texts.filter((text) => isStillThere(text, texts, scene));
}

/** True if a field of the page in front holds a text of the task. What was searched for is none. */
export function wroteIntoPage(run: Run, { windowId, scene }: StepReads): boolean {
  return run.record.unsentIn({ pid: run.target.pid, windowId }).some(({ field }) => {
    const element = field && fieldIn(scene, field);
    return field === null || (!!element && !isBesideMessage(element));
  });
}

/** Leaves out whom the message goes to, which the card says anyway, what was searched for, and what was written anew. */
function isStillThere(
  { text, field }: Written,
  all: readonly Written[],
  scene: AxScene | null,
): boolean {
  const element = field && fieldIn(scene, field);
  if (!element || text === null) return true;
  if (isAddressField(element) || isSearchField(element)) return false;
  const shows = (typed: string | null) => fieldShows({ known: true, ...element }, typed ?? "");
  if (shows(text) !== false) return true;
  return !all.some((other) => other.field && shows(other.text) === true);
}
