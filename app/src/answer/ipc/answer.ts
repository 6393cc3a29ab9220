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
}

export interface AnswerIpcDeps {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  cancelFolderRead(): void;
  /** Takes whether there is text in the main window's question box. */
  typing(isTyping: boolean): void;
  /**
   * Keeps the question until its answer begins, as a sign-out may end it. Returns a function to call once the folder that
   * it is about has been read.
   */
  keepQuestion(question: PageQuestion): () => void;
  /** Resolves true if the words answered a card, or were a question about a folder and have been handled. */
  takeTyped(feature: string, text: string): Promise<boolean>;
  answerLane(feature: string, text: string): Promise<void>;
  getActiveRun(): Pick<AbortController, "abort"> | null;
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
    deps.cancelFolderRead();
    const folderRead = deps.keepQuestion({ feature, text });
    if (await deps.takeTyped(feature, text)) return folderRead();
    await deps.answerLane(feature, text);
  });

  channels.listen("answer:typing", fromTrustedFrame, (_event, isTyping) =>
    deps.typing(isTyping === true),
  );

  channels.listen("cancel", fromTrustedFrame, () => {
    deps.getActiveRun()?.abort();
    deps.getCueRun()?.abort();
    deps.setCueRun(null);
  });
}
