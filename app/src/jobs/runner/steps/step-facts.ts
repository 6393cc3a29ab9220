/**
 * NAME     step-facts: chooses the facts that a step carries
 * PURPOSE  A step has a size limit. What doesn't fit waits for the next one, in the order asked for.
 */
import {
  type Facts,
  MAX_UNMET,
  PILE_FACTS_MAX_BYTES,
  STEP_MAX_BYTES,
} from "#main/shared/video-wire.ts";
import { type Launch, sizeOf } from "../context.ts";
import { JobGrown } from "./send-step.ts";

const STEP_MARGIN_BYTES = 64 * 1024;
const PILE_MARGIN_BYTES = 16 * 1024;

export interface ChosenFacts {
  facts: Facts | null;
  /** What leaves the queue once the step is answered. */
  tags: string[];
}

export function nextFacts({ record, made, queue, written }: Launch): ChosenFacts {
  const facts: Record<string, unknown> = {};
  const tags: string[] = [];
  let room = STEP_MAX_BYTES - STEP_MARGIN_BYTES - sizeOf(record.state);
  let pile = record.kind === "video-edit" ? Infinity : PILE_FACTS_MAX_BYTES - PILE_MARGIN_BYTES;
  if (written) {
    facts["written"] = written;
    room -= sizeOf(written);
    pile -= sizeOf(written);
  }
  const unmet: unknown[] = [];
  for (const tag of queue) {
    const fact = made.get(tag);
    if (!fact) continue;
    if (fact.bytes > STEP_MAX_BYTES - STEP_MARGIN_BYTES) {
      throw new Error("this recording is too long to send in one step");
    }
    if (fact.bytes > room || (tags.length > 0 && fact.bytes > pile)) {
      if (tags.length === 0 && !written) throw new JobGrown();
      break; // what was written goes first
    }
    if (fact.group === "unmet") {
      if (unmet.length >= MAX_UNMET) continue;
      unmet.push(fact.value);
    } else
      facts[fact.group] = { ...(facts[fact.group] as object | undefined), [fact.key]: fact.value };
    room -= fact.bytes;
    pile -= fact.bytes;
    tags.push(tag);
  }
  if (unmet.length > 0) facts["unmet"] = unmet;
  return { facts: Object.keys(facts).length > 0 ? facts : null, tags };
}
