/**
 * NAME     typed-words: where typed words go
 * PURPOSE  Words typed in any box reach the same lane, and a task starts only on words the user
 *          typed.
 * SCOPE    routeTyped for every typing box; typedMoxelWords and bindTypedWords for the answer lane
 */
export type TypedFeature = "agent" | "moxel" | "ask";
export interface TypedRoute {
  feature: TypedFeature;
  text: string;
}

const AGENT_ADDRESS = /^\s*@agent\b[\s,:]*/i;
const MOXEL_ADDRESS =
  /^\s*(?:@moxel\b|moxel\s*,|(?:hey|hi|hiya|hello|okay|ok)[\s,]+moxel\b)[\s,:]*/i;
const ACT = /^do\s+/i;
/** After "do" these make it a question's verb, or forbid an act. */
const NO_TASK = /^(?:you|i|we|they|people|any|these|those|both|most|all|not|nothing)\b/i;

export function routeTyped(message: string | null | undefined): TypedRoute {
  const whole = message ?? "";
  const agent = AGENT_ADDRESS.exec(whole);
  if (agent) {
    return { feature: "agent", text: whole.slice(agent[0].length).trim() || whole };
  }
  const addressed = typedMoxelWords(whole);
  if (addressed === null) return { feature: "ask", text: whole };
  const task = ACT.test(addressed) ? addressed.replace(ACT, "").trim() : "";
  if (task && !/\?\s*$/.test(whole) && !NO_TASK.test(task)) {
    return { feature: "agent", text: task };
  }
  // "Hey Moxel!" is passed on whole, so that the greeting is not lost
  return { feature: "moxel", text: /[\p{L}\p{N}]/u.test(addressed) ? addressed : whole };
}

/** Returns the text after the address to Moxel; null when the message is not addressed to Moxel. */
export function typedMoxelWords(message: string): string | null {
  const address = MOXEL_ADDRESS.exec(message);
  return address && message.slice(address[0].length).trim();
}

/** The last text sent from the home surface. */
export interface TypedRecord {
  raw: string;
  /** Epoch milliseconds. */
  at: number;
}
export const TYPED_WORDS = Object.freeze({ freshMs: 15_000 });

/** The turn's words when the user typed them just now, else none. */
export function bindTypedWords(
  record: TypedRecord | null,
  feature: string,
  userText: string,
  now: number,
): string {
  if (feature !== "moxel" || !record) return "";
  const age = now - record.at;
  if (!(age >= 0 && age <= TYPED_WORDS.freshMs)) return "";
  const words = userText.trim();
  return routeTyped(record.raw).text.trim() === words ? words : "";
}
