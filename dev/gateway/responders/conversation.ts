/**
 * NAME     conversation: the scripted responder's answers that draw nothing
 * PURPOSE  A question without a scripted answer is never a dead end: the user learns what does work.
 * SCOPE    smallTalk, offerHelp
 */
import { teach } from "./lessons.ts";
import { FIELD_ROLES, type Screen, WINDOW_BUTTON } from "./screen.ts";

const ADD_MODEL = "To add a model, set OTTERVALE_MODEL_KEY and start me again.";
const ABILITIES =
  "I can point at anything on your screen, read out a value, explain a chart or a form, and type what you dictate.";
const ASKS_FOR_ABILITIES =
  /\bwhat (else )?(can|do|could) (you|moxel) do\b|\bwhat can i (ask|say|try)\b|\bhow do(es)? (you|this|moxel) work\b|^\W*(can you )?help( me)?\W*$/i;

const SMALL_TALK: readonly (readonly [RegExp, string])[] = [
  [
    /^\s*(hi|hey|hello|good (morning|afternoon|evening))(\W+(there|moxel))?\W*$/i,
    "Hello. What are we looking at?",
  ],
  [
    /\b(who|what) are you\b|\byour name\b/i,
    "I’m Moxel. I live on your screen and show you how things work.",
  ],
  [/^\s*(thanks|thank you|cheers)\b/i, "Any time."],
  [/\bhow are you\b/i, "All well here. And you?"],
  [/^\s*(bye|goodbye|good night)\b/i, "See you soon."],
  [/\b(add|use|connect|get) an? (\w+ )?model\b/i, ADD_MODEL],
];

export function smallTalk(words: string, screen: Screen): string | null {
  if (ASKS_FOR_ABILITIES.test(words)) return `${ABILITIES} ${suggest(screen)}`;
  return SMALL_TALK.find(([asked]) => asked.test(words))?.[1] ?? null;
}

export function offerHelp(screen: Screen): string {
  return `I need a model for that one. ${suggest(screen)} ${ADD_MODEL}`;
}

/** Offers two questions. Each is tried on this screen first, so it is sure to get an answer. */
function suggest(screen: Screen): string {
  const usable = screen.elements.filter((it) => it.enabled && !WINDOW_BUTTON.test(it.name));
  const button = usable.findLast(({ role }) => role === "AXButton");
  const field = usable.find(({ role, value }) => FIELD_ROLES.has(role) && value);
  const questions = [
    "Which month was the best?",
    "What do these add up to?",
    button && `Where is ${button.name}?`,
    field && `What is in ${field.name}?`,
    "Why is the sky blue?",
    "What is 15% of 80?",
  ].filter((question) => question && teach(question, screen));
  return `Ask me “${questions[0]}” Or try “${questions[1]}”`;
}
