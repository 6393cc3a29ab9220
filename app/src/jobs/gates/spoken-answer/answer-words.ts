/**
 * NAME     answer-words: what only a question about a video edit takes for a yes
 * NOTES    `said-words` knows the answers to all questions.
 */
/** Between bars, phrases that are a yes to this question alone. */
export const OWN_YES = {
  start: "start|start it|begin|edit it|start editing|do the edit|edit my video|edit the video",
  budget: "spend more|spend a bit more",
  open: "open it|show me|show it to me|show it|let me see|let me see it|i want to see it|let's see it|let's see",
  "by-hand": "show me|show me how|walk me through it|teach me|teach me how",
  add: "add|add it|add them|add those",
  import: "import it|bring it in|add it",
  export: "export|export it|save it",
  "carry-on": "carry on editing|keep editing|finish it|finish the edit",
  price: "start|start it|make it|start making it|make the film",
  storyboard: "make it|looks good|make the film|i love it|love it",
  broll: "use these|use them|use it|add them|use those|add those|add these|i like them|i love them",
} as const;
export type QuestionKind = keyof typeof OWN_YES;

export function isKind(kind: unknown): kind is QuestionKind {
  return Object.keys(OWN_YES).some((known) => known === kind);
}

/** "okay" alone starts nothing that costs. Moxel asks most of these by himself, so it may be said to something else. */
export const NO_FILLER: ReadonlySet<string> = new Set(
  "start|budget|carry-on|price|storyboard|broll".split("|"),
);

/** These name the edit, too. What a spoken line tells the user to say comes first. */
export const NAMED_PHRASES: Readonly<Record<QuestionKind, string>> = {
  start: "start the edit|start my edit|start the video edit|start editing the video",
  budget: "go on with the edit|go on with my edit|continue the edit|carry on with the edit",
  open: "open the edit|open my edit|open the finished edit|open the video",
  "by-hand": "show me the edit by hand",
  add: "add the edit",
  import: "import the edit",
  export: "export the edit",
  "carry-on": "carry on with the edit|go on with the edit|continue the edit|resume the edit",
  price: "start the film",
  storyboard: "make the film",
  broll: "use the b roll",
};
