/**
 * NAME     folder-step: answers a turn from the folder that it names
 * PURPOSE  Finds the folder, asks which one is meant when that is unclear, and reads it.
 * SCOPE    createFolderStep, for spoken and typed turns alike
 */
import {
  type FolderCandidate,
  folderReply,
  folderSource,
  type NamedFolder,
  pickFolder,
} from "#main/moxel/gates/turn-sources/index.ts";
import { helperDeadline } from "#main/platform/io.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import { wordCount } from "#main/shared/patterns.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import type { WordPlatform } from "#page/lib/words/word-table.ts";
import { FOLDER_LINES, ROUTING_LINES } from "../lines.ts";
import type { FolderSources, Neighbours } from "../neighbours.ts";
import {
  actsAlone,
  classifyTalkIntent,
  normalize,
  type TalkIntentVerdict,
  type TalkLane,
  VIDEO_INTENT,
} from "../talk-intent/index.ts";
import {
  createFolderReader,
  folderData,
  type FolderReaderDeps,
  folderWhichLine,
  type FrontFolderDeps,
  frontFinderFolder,
  readFailureLine,
} from "./folder-read.ts";

const log = createLog("folder");

/**
 * How long an open question can be answered, counted from the moment it was asked.
 */
const CHOICE_MS = 2 * 60_000;
/**
 * Candidates beyond the fifth are neither read out nor kept, so a reply cannot pick them.
 */
const CHOICES_MAX = 5;

export interface FolderAsk {
  words: string;
  intent: TalkIntentVerdict;
  say: (line: string) => void;
  /** When the talk keys went down. */
  sinceAt?: number;
}

/** Holds only `intent`, unchanged, when the words are not about a folder. */
export interface FolderOutcome {
  intent: TalkIntentVerdict;
  /**
   * Set when the turn ends here without a folder's contents, whether a line was said or, after a
   * cancel, nothing.
   */
  declined?: true;
  /**
   * A successful read fills either this, for a question, or makeFrom, for something to be made;
   * not both.
   */
  source?: { folder: UnknownRecord };
  makeFrom?: { folder: UnknownRecord };
}

export interface FolderStep {
  /** The folder that typed words name. A video request takes its clips by itself. */
  readonly folderSource: (words: string) => NamedFolder | null;
  turnFolderStep(ask: FolderAsk): Promise<FolderOutcome>;
  /** True while a question about which folder awaits its answer. */
  folderChoicePending(): boolean;
  /** Cancels the search or read in flight, which then says nothing. */
  readonly cancelFolderRead: () => void;
  /** Also drops the open question and the last folder. */
  forget(): void;
}

export interface FolderStepDeps extends FolderReaderDeps, FrontFolderDeps {
  neighbours: Pick<Neighbours, "folders">;
  /**
   * Monotonic time keeps a change of the system clock from prolonging or ending an open question.
   */
  clock: Pick<Clock, "monotonic">;
  platform: WordPlatform;
}

interface Request extends FolderAsk {
  folders: FolderSources;
  /**
   * True when something is to be made from the folder: the excerpts are then asked for whole and
   * returned as makeFrom.
   */
  make: boolean;
  /** The user's question, when the words only answer which folder. */
  asked?: string;
  isCancelled: () => boolean;
}

/**
 * Three values outlive a turn: the open question, the last folder read and a generation number.
 * Turns may overlap, so a search compares its generation after waiting, and reads are cancelled
 * through the reader.
 */
export function createFolderStep(deps: FolderStepDeps): FolderStep {
  const { clock } = deps;
  const reader = createFolderReader(deps);
  /** Without candidates, the question was "Which folder do you mean?". */
  let choice: { asked: string; make: boolean; at: number; among: FolderCandidate[] } | null = null;
  let lastRead: FolderCandidate | null = null;
  let generation = 0;

  // An expired question counts as none, although `choice` keeps it until the next turn or
  // forget().
  const liveChoice = () =>
    choice && clock.monotonic() - choice.at < helperDeadline(CHOICE_MS) ? choice : null;

  function cancelFolderRead(): void {
    // findFolders gets no abort signal, so a search is cancelled by making its generation stale;
    // reader.cancel() covers only the read.
    generation += 1;
    reader.cancel();
  }

  async function turnFolderStep(ask: FolderAsk): Promise<FolderOutcome> {
    const { words, intent } = ask;
    const open = liveChoice();
    // Cleared before any return, so a question gets one turn to be answered, and even a request
    // that was taken back uses it up.
    choice = null;
    if (intent.reason === "taken-back") return { intent };
    const named = intent.intent === VIDEO_INTENT ? null : folderSource(words);
    const { folders } = deps.neighbours;
    // Without folder sources, only a definite mention of a folder earns the apology; loose wording
    // goes on as an ordinary turn.
    if (!folders) return named && !named.loose ? decline(ask, ROUTING_LINES.noFolders) : { intent };

    // Makes an older search stale even when this turn names no folder. A read already under way
    // goes on until another read or cancelFolderRead aborts it.
    const started = ++generation;
    const turn = { ...ask, folders, isCancelled: () => generation !== started };
    if (open) {
      // The reply only says which folder, so the purpose and the question are carried over from
      // the turn that was asked about.
      const request = { ...turn, make: open.make, asked: open.asked };
      const picked = pickFolder(open.among, words);
      if (picked) return answerFromFolder(picked, request);
      // A bare name is accepted only after "Which folder do you mean?", which has no candidates.
      // After a list, words that pick nothing are handled as a new turn.
      const isAnswer = open.among.length === 0 && !named && !isNewRequest(words);
      const reply = isAnswer ? folderReply(words) : null;
      // Not loose, so a name that matches nothing is answered with a line and not passed over.
      if (reply) return find({ ...reply, make: open.make, loose: false }, request);
    }
    return named ? find(named, { ...turn, make: named.make }) : { intent };
  }

  // One match is read at once, several lead to a question, and none depends on the wording. The
  // order of the checks matters: cancellation comes first, and loose wording is let go before any
  // failure is spoken.
  async function find(named: NamedFolder, request: Request): Promise<FolderOutcome> {
    const found = await candidatesFor(named, request).catch((error: unknown) => {
      log.warn("the search failed:", error);
      return "failed" as const;
    });
    if (request.isCancelled()) return decline(request, null);
    // Destructuring a string would yield its letters, so "denied" and "failed" are swapped for an
    // empty list.
    const [first, second] = typeof found === "string" ? [] : found;
    if (first && !second) return answerFromFolder(first, request);
    if (!first && named.loose) return { intent: request.intent };
    if (found === "denied") return askWhich(request, [], FOLDER_LINES.frontDenied);
    if (named.name && !first) {
      const line = found === "failed" ? FOLDER_LINES.failed : FOLDER_LINES.notFound;
      return decline(request, line(named.name));
    }
    // What remains is either several matches or, when no name was given, none. Seven matches would
    // be offered as the first five.
    const among = found === "failed" ? [] : found.slice(0, CHOICES_MAX);
    return askWhich(request, among, first ? folderWhichLine(among) : FOLDER_LINES.whichFolder);
  }

  async function candidatesFor(
    { name, again }: NamedFolder,
    { folders, sinceAt }: Request,
  ): Promise<readonly FolderCandidate[] | "denied"> {
    // A name wins over "again", which wins over the front window. "Again" with nothing read yet
    // falls through to the window.
    if (name) return folders.findFolders(name, { places: deps.places() });
    if (again && lastRead) return [lastRead];
    const front = await frontFinderFolder(deps, sinceAt);
    if (!front) return [];
    return "denied" in front ? "denied" : [front];
  }

  function askWhich(request: Request, among: FolderCandidate[], line: string): FolderOutcome {
    // `asked` falls back to the words on the first question and is kept on later ones, so a chain
    // of questions still ends in the original request.
    const { make, words, asked = words } = request;
    choice = { asked, make, among, at: clock.monotonic() };
    return decline(request, line);
  }

  async function answerFromFolder(
    found: FolderCandidate,
    request: Request,
  ): Promise<FolderOutcome> {
    const { folders, intent, make, asked, words } = request;
    const read = await reader.readNamedFolder(folders, found);
    // A cancelled read has a null line, so this declines in silence.
    if (!read?.ok) return decline(request, readFailureLine(read, found.name, deps.platform));
    // Set only after a successful read, so a failed one leaves "that folder" pointing at the
    // previous folder.
    lastRead = found;
    const question = asked ?? words;
    // Spreading an undefined result below gives an empty record, and folderData then fills in its
    // defaults.
    const excerpts = attempt(() => folders.excerptsFor(read.source, question, { whole: make }));
    const folder = folderData(found.name, { ...excerpts }, read.source, asked);
    const { confidence } = intent;
    if (!make)
      return { intent: { intent: "general", confidence, reason: "folder" }, source: { folder } };
    // A turn that is already a task keeps its own verdict; any other is turned into one with the
    // same confidence.
    const task: TalkIntentVerdict =
      intent.intent === "task" ? intent : { intent: "task", confidence, reason: "folder-make" };
    // After a question, the words are just the pick, such as "the old one", so the task text is
    // replaced by the original request.
    return { intent: asked ? { ...task, task: asked } : task, makeFrom: { folder } };
  }

  return {
    folderSource: (words) =>
      classifyTalkIntent(words).intent === VIDEO_INTENT ? null : folderSource(words),
    turnFolderStep,
    cancelFolderRead,
    folderChoicePending: () => liveChoice() !== null,
    forget() {
      cancelFolderRead();
      choice = null;
      lastRead = null;
    },
  };
}

const REQUEST_LANES: readonly TalkLane[] = ["task", "guide", "point", "teach", VIDEO_INTENT];

/** "Search for flights" is a request. "Book club" and "the one called Print jobs" are names. */
function isNewRequest(words: string): boolean {
  const { text } = normalize(words);
  // These words mark a reply about a folder, so they outrank whatever lane the classifier would
  // give.
  if (/\b(?:folder|called|named|mean)\b/.test(text)) return false;
  const { intent, reason } = classifyTalkIntent(words);
  if (reason === "small-talk") return true;
  // "Search for flights" has three words and passes by length. "Book club" has two, so it would
  // count as a request only if actsAlone said so.
  return REQUEST_LANES.includes(intent) && (wordCount(text) > 2 || actsAlone(words));
}

/**
 * The intent goes back unchanged, and a null line means that nothing is said.
 */
function decline({ intent, say }: FolderAsk, line: string | null): FolderOutcome {
  if (line) say(line);
  return { intent, declined: true };
}
