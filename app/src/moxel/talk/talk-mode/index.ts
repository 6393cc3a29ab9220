/**
 * NAME     talk-mode: answers a talk turn with the screen as its context
 * PURPOSE  The answer is spoken and drawn while the model is still writing it.
 * SCOPE    The public names of this folder.
 */
export { splitNarrateSentences, warmEarlySpeech } from "./early-speech.ts";
export { TalkMode, type TalkModeDeps } from "./engine.ts";
export { planLineForSpeech } from "./roadmap.ts";
export { planTypedLesson, typedLessonRoute } from "./typed-plan.ts";
export type * from "./types.ts";
