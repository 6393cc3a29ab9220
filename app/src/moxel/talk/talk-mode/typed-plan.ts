/**
 * NAME     typed-plan: plans a typed lesson before it is drawn
 * PURPOSE  A typed lesson gets the same roadmap as a spoken one.
 * SCOPE    planTypedLesson, called by the typed answer lane when lessons are split
 */
import { effortForIntent, PLAN_EFFORT } from "#main/moxel/gates/lane-effort.ts";
import type { Question } from "#main/moxel/question/question.ts";
import type { ProviderHandle } from "#main/providers/types.ts";
import type { Clock } from "#main/shared/clock.ts";
import { streamRoadmap } from "./roadmap.ts";
import { isImageDataUrl, METER_FEATURE } from "./turn-input.ts";

/** The roadmap is neither shown nor spoken, so the user only waits through it. */
export const TYPED_PLAN_DEADLINE_MS = 12_000;

interface TypedLesson {
  question: Pick<Question, "id" | "words" | "signal">;
  image: string | null;
  /** The inventory of the screen's elements. */
  context: string;
}

interface TypedLessonRoute {
  intent: string;
  effort?: string;
  meterFeature: string | null;
  plan: string;
}

interface Deps {
  clock: Pick<Clock, "after">;
  /** Removes the line that asks for the teaching board, which a typed lesson never gets. */
  stripRoom: (plan: string) => string;
}

/** Rejects only when the question is aborted. */
export async function planTypedLesson(
  provider: Pick<ProviderHandle, "stream">,
  { question, image, context }: TypedLesson,
  { clock, stripRoom }: Deps,
): Promise<TypedLessonRoute> {
  const roadmap = await streamRoadmap({
    provider,
    clock,
    prompt: { id: "talk.typed-plan", input: { words: question.words, inventory: context } },
    image: isImageDataUrl(image) ? image : null,
    effort: PLAN_EFFORT,
    question,
    deadlineMs: TYPED_PLAN_DEADLINE_MS,
  });
  return typedLessonRoute(stripRoom(roadmap).trim());
}

/** How a typed lesson is drawn. An empty plan means the single call. */
export function typedLessonRoute(plan: string): TypedLessonRoute {
  const intent = plan ? "teach-draw" : "teach";
  const effort = effortForIntent(intent, { typed: true });
  return {
    intent,
    ...(effort && { effort }),
    meterFeature: METER_FEATURE.get(intent) ?? null,
    plan,
  };
}
