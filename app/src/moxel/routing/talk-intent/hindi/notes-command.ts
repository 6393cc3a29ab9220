/**
 * NAME     notes-command: starting and stopping the Notetaker in Hindi
 * PURPOSE  Reads the kinds of the words, so that every spelling and word order of a command counts.
 * SCOPE    hiParts, hiNotesCommand, hiStopWhileRecording
 */
import {
  keepsGoing,
  type Kind,
  naTag,
  saidKey,
  saidSentences,
  type SaidToken,
} from "#main/shared/said-words/index.ts";
import type { Transcript } from "../normalize.ts";
import { wordSet } from "#main/shared/patterns.ts";

type Tokens = readonly SaidToken[];

const OUTSIDE_COMMANDS: readonly (Kind | null)[] = [null, "ask", "thing", "consent"];
const HI_NOTES_OBJ = wordSet("notes note");
const HI_REC_WORDS = wordSet(
  "recording record transcript transcription transcribe notetaker notetaking",
);
const HI_NOTES_IN = wordSet("mein me par pe se");
const HI_THIS_TALK = wordSet("is ye iska this");
const THAT_TALK = wordSet("us wo woh vo uss that");
/** What kind of call or meeting it is says nothing about the command. */
const TALK_KINDS: ReadonlySet<string> = new Set(
  "zoom teams team video phone client sales ज़ूम टीम्स टीम वीडियो फ़ोन क्लाइंट सेल्स"
    .split(" ")
    .map(saidKey),
);
const THIS_ONE = wordSet("ise isko ye is");
const MINE = wordSet("main mera meri");
const COMMAND_MAX_TOKENS = 18;
const WIND_UP_MAX_TOKENS = 14;

/** The turn's clauses, or null when it carries no Hindi. */
export function hiParts(transcript: Transcript): Tokens[] | null {
  const parts = saidSentences(transcript).flat();
  return parts.some((part) => part.some(({ hi }) => hi)) ? parts.map(withoutTalkKind) : null;
}

/** "Client call ke notes le lo" is read as "call ke notes le lo". */
function withoutTalkKind(tokens: Tokens): Tokens {
  return tokens.filter(
    ({ said }, at) => !TALK_KINDS.has(saidKey(said)) || tokens[at + 1]?.c !== "talk",
  );
}

export function hiNotesCommand(transcript: Transcript): "start" | "stop" | null {
  const parts = hiParts(transcript) ?? [];
  for (const tail of tails(parts, COMMAND_MAX_TOKENS)) {
    const command = hiNotesSays(withoutPoliteKya(tail));
    if (command) return command === "stop" && parts.some(keepsGoing) ? null : command;
  }
  return null;
}

/** Words that wind a talk up without naming the notes. The vaguest count only with no `otherWork`. */
export function hiStopWhileRecording(parts: readonly Tokens[], otherWork: boolean): boolean {
  if (parts.some(keepsGoing)) return false;
  for (const tail of tails(parts, WIND_UP_MAX_TOKENS)) {
    if (tail.some(({ c }) => OUTSIDE_COMMANDS.includes(c)) || saysNot(tail)) return false;
    if (endsTalk(tail) || (!otherWork && windsUp(tail))) return true;
  }
  return false;
}

function hiNotesSays(tokens: Tokens): "start" | "stop" | null {
  if (tokens.some(({ c, w }) => OUTSIDE_COMMANDS.includes(c) && w !== "dont")) return null;
  if (tellsOfNone(tokens)) return null;
  const recording = tokens.some(({ w }) => HI_REC_WORDS.has(w));
  const stop = hasKind(tokens, "stop");
  if (stop || saysNot(tokens)) {
    if (keepsGoing(tokens)) return null;
    const notes = tokens.some(({ w }) => HI_NOTES_OBJ.has(w));
    const doing = hasKind(tokens, "take", "make", "write", "listen");
    return notes || recording || (stop && doing) ? "stop" : null;
  }
  return startsNotes(tokens, recording) ? "start" : null;
}

/** "Recording nahi ho rahi" complains, and must not stop a recording. */
function tellsOfNone(tokens: Tokens): boolean {
  const no = tokens.findIndex(({ w }) => w === "nahi");
  const rest = tokens.slice(no + 1);
  return (
    no >= 0 && rest.length > 0 && rest.every(({ c, said }) => c === "be" && !/n[aei]$/.test(said))
  );
}

function startsNotes(tokens: Tokens, recording: boolean): boolean {
  // "May I record the meeting?" and "tomorrow" ask for nothing now.
  if (hasKind(tokens, "can") && hasWord(tokens, "hoon", "hum", "main")) return false;
  if (hasWord(tokens, "kal")) return false;
  // "Notes mein likho" names the Notes app, and "note bana do" one note.
  const notesAsked = tokens.some(
    ({ w }, at) =>
      HI_NOTES_OBJ.has(w) &&
      !HI_NOTES_IN.has(tokens[at + 1]?.w ?? "") &&
      (w !== "note" || hasKind(tokens, "talk")),
  );
  if (notesAsked && hasKind(tokens, "take", "make", "write", "start", "on", "keep")) return true;

  const thisTalk = tokens.some(
    ({ c }, at) => c === "talk" && HI_THIS_TALK.has(tokens[at - 1]?.w ?? ""),
  );
  if (notesAsked && thisTalk && hasKind(tokens, "want")) return true;

  const talk = tokens.findIndex(({ c, w }) => c === "talk" && w !== "baat");
  const isLive = talk >= 0 && !THAT_TALK.has(tokens[talk - 1]?.said ?? "");
  if (recording && isLive && hasKind(tokens, "do", "take", "start", "make", "keep")) return true;
  if (thisTalk && hasKind(tokens, "gist") && hasKind(tokens, "write", "take", "make", "rec"))
    return true;

  const jo = tokens.findIndex(({ w }) => w === "jo");
  const whatIsSaid =
    jo >= 0 && tokens.slice(jo + 1).some(({ c, w }) => c === "say" || w === "baat");
  return (
    whatIsSaid && (hasKind(tokens, "write") || recording) && !tokens.some(({ w }) => MINE.has(w))
  );
}

function endsTalk(tokens: Tokens): boolean {
  const talk = tokens.findIndex(({ c }) => c === "talk");
  if (talk >= 0 && tokens.slice(talk + 1).some(({ c, w }) => w === "khatam" || c === "over"))
    return true;
  const thatIsAll = tokens.some(({ w }, at) => w === "itna" && tokens[at + 1]?.w === "hi");
  if (thatIsAll && !(hasWord(tokens, "abhi") && hasWord(tokens, "liye"))) return true;
  const stop = tokens.findIndex(({ c }) => c === "stop");
  return THIS_ONE.has(tokens[stop - 1]?.w ?? "");
}

function windsUp(tokens: Tokens): boolean {
  const only = (...kinds: (Kind | null)[]) => tokens.every(({ c }) => kinds.includes(c));
  if (hasKind(tokens, "stop")) {
    if (only("fill", "time", "do", "give", "be", "stop")) return true;
    if (hasWord(tokens, "karte") && hasWord(tokens, "hain")) return true;
    if (hasWord(tokens, "karein", "karen", "yahin", "yahan")) return true;
  }
  return (
    hasWord(tokens, "ho") && hasWord(tokens, "gaya", "gaye") && only("fill", "be", "time", "stop")
  );
}

/** The last part, then the last two together, and so on. */
function* tails(parts: readonly Tokens[], maxTokens: number): Generator<Tokens> {
  let tail: Tokens = [];
  for (const part of parts.toReversed()) {
    tail = [...part, ...tail];
    if (tail.length > maxTokens) return;
    yield tail;
  }
}

/** In "kya aap notes le sakte ho", "kya" is only the question mark of a polite ask. */
function withoutPoliteKya(tokens: Tokens): Tokens {
  if (!hasKind(tokens, "can")) return tokens;
  return tokens.filter(({ w }, at) => w !== "kya" || (at > 0 && at < tokens.length - 1));
}

function saysNot(tokens: Tokens): boolean {
  return tokens.some(
    ({ c, w }, at) =>
      c === "mat" || c === "no" || w === "dont" || (c === "na" && !naTag(tokens, at)),
  );
}

function hasKind(tokens: Tokens, ...kinds: (Kind | null)[]): boolean {
  return tokens.some(({ c }) => kinds.includes(c));
}

function hasWord(tokens: Tokens, ...words: string[]): boolean {
  return tokens.some(({ w }) => words.includes(w));
}
