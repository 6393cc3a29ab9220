/**
 * NAME     moods: how Moxel moves and looks while saying a fixed line
 * PURPOSE  The words are read for body language in English only, but a hello is one in every language.
 * SCOPE    registerLineMoods, called once at start-up
 */
import { type Energy, type Gesture, registerFixedLine, type Tone } from "../expression/index.ts";
import { SPOKEN_LINES, textsIn } from "./index.ts";

interface Mood {
  tone: Tone;
  energy: Energy;
  gesture: Gesture;
}
type LineKind = keyof typeof SPOKEN_LINES;

const HELLO: Mood = { tone: "happy", energy: "normal", gesture: "greet" };
const WILL_DO: Mood = { tone: "confident", energy: "normal", gesture: "agree" };
const CANNOT: Mood = { tone: "apologetic", energy: "normal", gesture: "apologize" };

/** Any other line is read like an answer. */
const MOODS: Readonly<Partial<Record<LineKind, Mood>>> = {
  ack: WILL_DO,
  taskStart: WILL_DO,
  runItOffer: { tone: "warm", energy: "normal", gesture: "offer" },
  tasksOffActing: CANNOT,
  tasksOffSpoken: CANNOT,
  selectionUnread: CANNOT,
  rewriteNotTyped: CANNOT,
  greetFirst: HELLO,
  greetFirstPc: HELLO,
  greetStart: HELLO,
  greetStartPc: HELLO,
};

export function registerLineMoods(): void {
  for (const [kind, mood] of Object.entries(MOODS))
    for (const line of textsIn(SPOKEN_LINES[kind as LineKind])) registerFixedLine(line, mood);
}
