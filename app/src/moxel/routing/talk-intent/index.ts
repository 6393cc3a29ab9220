/**
 * NAME     talk-intent: reads the words of one turn, in English, Hinglish or Devanagari
 * PURPOSE  One vocabulary decides a turn's lane and every narrower question that callers ask about it.
 * SCOPE    Pure and synchronous: no input or output, clock, settings or state. No export throws on any words.
 * NOTES    Files of this folder import each other directly, never this file.
 */
export { classifyTalkIntent } from "./classify.ts";
export {
  isDrawFollowUp,
  isFollowUp,
  LESSON_FOLLOWUP_MS,
  lessonFollowUpIntent,
  orderForAnswer,
} from "./follow-up.ts";
export { hindi, type HindiVerdict } from "./hindi/index.ts";
export { laneLanguage } from "./hindi/words.ts";
export { normalize, type Transcript } from "./normalize.ts";
export { isCapabilityQuestion } from "./questions/capability.ts";
export { isAppHowTo, isHowTo } from "./questions/how-to.ts";
export { goesSomewhere } from "./questions/places.ts";
export { actsAlone } from "./requests/acts.ts";
export { isConsequentialTask } from "./requests/consequential.ts";
export { isInkAsk } from "./requests/drawing.ts";
export { notesCommand, notesStopWhileRecording } from "./requests/notes-command.ts";
export { taskWordsFor } from "./requests/purchase.ts";
export { storyAsk } from "./requests/story-ask.ts";
export { smallTalkKind, smallTalkLead } from "./small-talk/index.ts";
export {
  classifyInterjection,
  INTERJECTIONS,
  type InterjectionVerdict,
} from "./small-talk/interjection.ts";
export { SMALL_TALK_KINDS, type SmallTalkKind } from "./small-talk/phrases.ts";
export {
  type Directive,
  directiveKey,
  DIRECTIVES,
  type DrawMark,
  INTENTS,
  isDrawnLane,
  type TalkIntentOptions,
  type TalkIntentVerdict,
  type TalkLane,
  type TalkReason,
  VIDEO_INTENT,
} from "./verdict.ts";
