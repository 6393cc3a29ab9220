/**
 * NAME     turn-selection: decides what a spoken turn is answered from
 * PURPOSE  A question about the selected text, or about a named folder, carries that source.
 * SCOPE    turnSourcesStep, run before the commit; completedRead and selectionStep, also for typed questions
 */
import { asksForRewrite, isEditable } from "#main/moxel/gates/rewrite/index.ts";
import {
  refusedAsPasswordField,
  selectionAppName,
  selectionUnseen,
} from "#main/moxel/gates/selection-read.ts";
import {
  actsElsewhere,
  asksForAnswer,
  pointsAtSelection,
} from "#main/moxel/gates/turn-sources/selection-words.ts";
import type { Question, Work } from "#main/moxel/question/question.ts";
import type { AxScene, AxSelection } from "#main/screen/ax/reader/types.ts";
import { saysOfText } from "#main/shared/said-words/text-words.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import type { TalkIntentVerdict } from "../talk-intent/index.ts";

/** A completed read, or the record of one that broke (`failed`). */
export type TurnSelection = Pick<
  AxSelection,
  "available" | "text" | "truncated" | "secure" | "source"
> &
  Partial<AxSelection> & { failed?: true };

const PASSWORD_FIELD = "That’s a password field, so I won’t read it.";
const FAILED_READ: TurnSelection = {
  available: false,
  failed: true,
  text: "",
  truncated: false,
  secure: false,
  source: "none",
};

/** Returns null when there is no read, or the reader is not permitted. */
export function completedRead(selection: AxSelection | null | undefined): TurnSelection | null {
  if (selection && !selection.available && selection.error) return FAILED_READ;
  return selection?.available && selection.granted ? selection : null;
}

/** A selection that the rewrite lane may type over. */
export interface RewriteCandidate {
  source: UnknownRecord;
  selection: TurnSelection;
}

export interface SourcesStep {
  /** The verdict as it now stands. */
  intent: TalkIntentVerdict;
  source?: UnknownRecord;
  /** The folder that a task makes something from. */
  makeFrom?: { folder: UnknownRecord };
  /** The turn ended at this step. */
  declined?: true;
  candidate?: RewriteCandidate;
  /** The words refer to a selection whose text could not be read. */
  unread?: true;
}

export interface SourcesTurn {
  words: string;
  intent: TalkIntentVerdict;
  /** The bundle id of the app in front. */
  app: string;
}

export interface AskedTurn extends Omit<SourcesTurn, "words"> {
  question: Pick<Question, "words"> & { readonly work: Pick<Work, "selection"> | null };
}

export interface FolderTurn extends SourcesTurn {
  say: (line: string, lang?: string) => void;
  /** When the hold began. */
  sinceAt: number;
}

export interface SourcesDeps {
  sayTurnLine: FolderTurn["say"];
  holdAt: () => number;
  /** False once a newer turn has begun. */
  isLive: () => boolean;
  scene: () => Pick<AxScene, "pid" | "appName"> | null;
  /** Whether these words, with this selection, may ask for a rewrite in place. */
  isRewriteCandidate: (selection: TurnSelection, turn: SourcesTurn) => boolean;
  /** Returns only `intent`, unchanged, when the words name no folder. */
  folderStep: (turn: FolderTurn) => Promise<SourcesStep>;
}

/** The selection comes first, then a folder. A superseded turn is declined without a word. */
export async function turnSourcesStep(
  { question, ...asked }: AskedTurn,
  deps: SourcesDeps,
): Promise<SourcesStep> {
  const turn = { ...asked, words: question.words };
  const selection = completedRead(await question.work?.selection);
  if (!deps.isLive()) return { intent: turn.intent, declined: true };
  const selected = selectionStep(selection, turn, deps);
  if (selected.declined || selected.intent !== turn.intent) return selected;

  const { intent } = selected;
  const folder = await deps.folderStep({
    ...turn,
    intent,
    say: deps.sayTurnLine,
    sinceAt: deps.holdAt(),
  });
  const isUntouched = folder.intent === intent && Object.keys(folder).length === 1;
  return isUntouched ? selected : folder;
}

export function selectionStep(
  selection: TurnSelection | null,
  turn: SourcesTurn,
  deps: Pick<SourcesDeps, "sayTurnLine" | "scene" | "isRewriteCandidate">,
): SourcesStep {
  const { words, intent } = turn;
  if (!selection) return { intent };
  const isElsewhere = intent.reason === "taken-back" || actsElsewhere(words);
  const reference = isElsewhere ? null : pointsAtSelection(words);
  if (reference === "named" && refusedAsPasswordField(selection)) {
    deps.sayTurnLine(PASSWORD_FIELD, "en");
    return { intent, declined: true };
  }
  if (selection.secure || !selection.text.trim()) {
    // "This" may as well mean something on the screen, which the turn answers without a selection.
    return reference === "named" && selectionUnseen(selection)
      ? { intent, unread: true }
      : { intent };
  }

  const { text, truncated } = selection;
  const source = { selection: { text, truncated, app: selectionAppName(selection, deps.scene()) } };
  // "Translate this into French" is answered in words only where it cannot be typed.
  const isChange = isEditable(selection) && (asksForRewrite(words) || saysOfText("reword", words));
  // "How do I make this bold?" is about the app.
  const isAboutApp = ["guide", "point", "video"].includes(intent.intent);
  const isTask = intent.intent === "task" && !/\btranslate\b/i.test(words);
  if (reference && asksForAnswer(words) && !isChange && !isAboutApp && !isTask) {
    return { intent: { intent: "general", confidence: 0.9, reason: "selection" }, source };
  }
  // Later steps decide whether the other words want an answer. An order makes no use of the source.
  return {
    intent,
    ...(reference && !isAboutApp && { source }),
    ...(deps.isRewriteCandidate(selection, turn) && { candidate: { source, selection } }),
  };
}
