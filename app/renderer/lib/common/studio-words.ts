/**
 * NAME     studio-words: tells which button of the Edit Studio words ask for, if they ask for nothing else
 * PURPOSE  The Studio takes them as a press of that button, whether they are typed or spoken.
 * SCOPE    Exports studioStep
 */
export type StudioStep =
  | "undo"
  | "redo"
  | "export"
  | "play"
  | "replay"
  | "pause"
  | "next"
  | "prev"
  | "close"
  | "final-cut";

const EDIT =
  "(?:it|this|that|(?:the|my|this|that) (?:(?:whole|finished|last) )?(?:movie|video|edit|film|cut))";
const OPENER =
  "(?:(?:ok|okay|oh|hmm|well|so|now|then|and|also|actually|right|great|just),? )*(?:please |(?:can|could) (?:you|we|i) (?:please |just )?)?";
const END = "(?: now| after all)*(?:,? please)?[.!?]*$";
const FROM_START = "(?: (?:from|at) the (?:very )?(?:start|beginning|top)| (?:over )?again)";
const PLAY = `(?:play|watch|preview)(?: ${EDIT})?(?: back)?|let me (?:see|watch) ${EDIT}`;
const PROJECT =
  "(?:final cut(?: pro)?|fcp|fcpx|(?:my|the) (?:final cut )?(?:project|library|timeline))";

const asks = (words: string) => new RegExp(`^${OPENER}(?:${words})${END}`, "i");

/** The first that matches counts. */
const STEPS: readonly (readonly [StudioStep, RegExp])[] = [
  // "Go back to the version before". A version named by its number may be further back.
  [
    "undo",
    asks(
      "(?:(?:go|switch) back to|return to|bring back|restore) (?:the |my )" +
        "(?:(?:previous|last|old|earlier) version|version before(?: (?:this|that)(?: one)?)?)",
    ),
  ],
  ["undo", asks("undo(?: (?:it|that|this|(?:the |my )?last (?:change|edit|one)))?")],
  ["redo", asks("redo(?: (?:it|that|this|(?:the |my )?last (?:change|edit|one)))?")],
  [
    "export",
    asks(
      `(?:export|save|render)(?: ${EDIT})?(?: as (?:an? )?(?:mp4|mov|movie|video|file)(?: file)?)?` +
        "(?: (?:to|on) (?:(?:the|my) )?(?:desktop|downloads|movies|computer|mac|pc|disk|(?:usb )?(?:stick|drive)))?",
    ),
  ],
  ["replay", asks(`(?:${PLAY}|start(?: ${EDIT})?)${FROM_START}`)],
  ["play", asks(PLAY)],
  ["pause", asks(`pause(?: ${EDIT})?|stop (?:playing|playback)(?: ${EDIT})?`)],
  ["next", asks("(?:(?:go|jump|skip) to )?the next cut|next cut")],
  ["prev", asks("(?:(?:go|jump|skip) (?:back )?to )?the (?:previous|last) cut|previous cut")],
  ["close", asks("close (?:this|it|(?:the |this )?(?:window|(?:edit )?studio|editor))")],
  [
    "final-cut",
    asks(
      `(?:put|add|send|bring|move|get|take|import|export|open|show) ${EDIT}(?: over)? (?:in|into|to) ${PROJECT}`,
    ),
  ],
];

export function studioStep(words: string): StudioStep | null {
  const said = words.trim();
  return STEPS.find(([, asked]) => asked.test(said))?.[0] ?? null;
}
