/**
 * NAME     folder-ask: a typed question about one of the user's folders
 * PURPOSE  Answers it from that folder, like a spoken question, and handles the folder step's
 *          follow-up questions.
 * SCOPE    createTypedFolderAsk; `answer.parts.folderAsk` offers every typed question to it first
 */
import type { Send } from "#main/app/channel-registry.ts";
import { attempt } from "#main/shared/errors.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import type { AnswerLane, AskOptions, TypedTurnParts } from "./lane.ts";

const TYPED_VERDICT = { intent: "general", confidence: 0.5, reason: "typed" } as const;

/** The step that finds and reads a folder, for spoken and typed turns alike. */
export interface FolderStep {
  folderSource(words: string): unknown;
  /** True while a "Which one?" question awaits the user's reply. */
  folderChoicePending(): boolean;
  turnFolderStep(ask: {
    words: string;
    intent: typeof TYPED_VERDICT;
    say: (line: string) => void;
  }): Promise<FolderResult | null>;
  cancelFolderRead(): void;
}
export interface FolderResult {
  declined?: boolean;
  source?: { folder: UnknownRecord } | null;
  makeFrom?: { folder: UnknownRecord } | null;
  intent?: unknown;
}

interface Deps {
  step: () => FolderStep | undefined;
  /**
   * Returns the message for a video request that is unavailable here, or null for any other turn.
   */
  parkedVideo: (words: string) => string | null;
  answerLane: AnswerLane;
  send: Send;
  /** Shows a line as a card while the main window is hidden. */
  showAnswer: TypedTurnParts["showTypedAnswer"];
  deliver: TypedTurnParts["deliver"];
}

export interface TypedFolderAsk {
  /** Whether `ask` would take these words. */
  takes: (words: string) => boolean;
  /** Resolves once the folder has been read, or to false at once if the words are about none. */
  ask: (
    feature: string,
    text: string,
    asked?: Pick<AskOptions, "question" | "waited">,
  ) => Promise<boolean>;
  cancel: () => void;
}

export function createTypedFolderAsk(deps: Deps): TypedFolderAsk {
  const { send, answerLane } = deps;
  function takes(words: string): boolean {
    const step = deps.step();
    return !!step && !!words.trim() && (!!step.folderSource(words) || step.folderChoicePending());
  }
  return {
    takes,
    cancel: () => deps.step()?.cancelFolderRead(),
    async ask(feature, words, asked = {}) {
      const step = deps.step();
      if (!step || (feature !== "ask" && feature !== "moxel") || !takes(words)) return false;

      const say = (line: string): void => {
        attempt(() => send("answer:start", { feature, userMoxel: words }));
        attempt(() => send("answer:token", { text: line }));
        attempt(() => send("answer:done", { text: line }));
        attempt(() => deps.showAnswer(line, { canWait: true, to: words }));
        attempt(() => deps.deliver({ text: line }));
      };
      const answer = (options: AskOptions): void =>
        void answerLane(feature, words, { ...asked, ...options });
      const parked = deps.parkedVideo(words);
      if (parked) {
        say(parked);
        return true;
      }
      await step.turnFolderStep({ words, intent: TYPED_VERDICT, say }).then(
        (result) => {
          if (!result || result.declined) return;
          const { source, makeFrom, intent } = result;
          answer({
            folder: source?.folder,
            makeFrom: makeFrom ? { folder: makeFrom.folder, intent } : undefined,
          });
        },
        () => answer({}),
      );
      return true;
    },
  };
}
