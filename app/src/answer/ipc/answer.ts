/**
 * NAME     answer: the channels of the ask box
 * PURPOSE  Routes typed questions to their lane. Stop aborts every stream.
 * SCOPE    registerAnswerIpc, called once by the composition root
 */
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { QUESTION_MAX } from "#page/lib/words/question-length.ts";
import { isRecord, toText } from "#main/shared/values.ts";

export interface PageQuestion {
  feature: string;
  text: string;
  /** "" without a document. */
  dropSessionId: string;
}

export interface AnswerIpcDeps {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  /** Documents that were dropped on the ask box. */
  dropIngest: { getSession(id: string): { chunks: readonly string[] } | null };
  cancelFolderRead(): void;
  /** Takes whether there is text in the main window's question box. */
  typing(isTyping: boolean): void;
  /**
   * Keeps the question until its answer begins, as a sign-out may end it. Returns a function to call once the folder that
   * it is about has been read.
   */
  keepQuestion(question: PageQuestion): () => void;
  /** Resolves true if the question was about a folder and has been handled. */
  typedFolderAsk(
    feature: string,
    text: string,
    dropChunks: readonly string[] | undefined,
  ): boolean | Promise<boolean>;
  answerLane(
    feature: string,
    text: string,
    options: { dropChunks?: readonly string[] | undefined },
  ): Promise<void>;
  getActiveRun(): AbortController | null;
  getCueRun(): AbortController | null;
  setCueRun(run: null): void;
}

export function registerAnswerIpc(deps: AnswerIpcDeps): void {
  const { channels, fromTrustedFrame } = deps;
  if (!channels || !fromTrustedFrame)
    throw new TypeError("registerAnswerIpc needs channels and fromTrustedFrame");

  channels.listen("answer:ask", fromTrustedFrame, async (_event, ask) => {
    if (!isRecord(ask)) return;
    const feature = toText(ask["feature"]);
    const text = cutText(toText(ask["text"]), QUESTION_MAX);
    if (feature === "ask" && !text.trim()) return; // the model service refuses an empty turn
    const dropSessionId = toText(ask["dropSessionId"]);
    const dropChunks = chunksOf(dropSessionId);
    deps.cancelFolderRead();
    const folderRead = deps.keepQuestion({ feature, text, dropSessionId });
    if (await deps.typedFolderAsk(feature, text, dropChunks)) return folderRead();
    await deps.answerLane(feature, text, { dropChunks });
  });

  channels.listen("answer:typing", fromTrustedFrame, (_event, isTyping) =>
    deps.typing(isTyping === true),
  );

  channels.listen("cancel", fromTrustedFrame, () => {
    deps.getActiveRun()?.abort();
    deps.getCueRun()?.abort();
    deps.setCueRun(null);
  });

  function chunksOf(sessionId: string): readonly string[] | undefined {
    if (!sessionId) return undefined;
    const chunks = deps.dropIngest.getSession(sessionId)?.chunks;
    return chunks?.length ? chunks : undefined;
  }
}
