/**
 * NAME     cue-run: has the model write one cue or brief
 * PURPOSE  Every way in which a call can end tells the cue engine so, exactly once.
 * SCOPE    createCueRun
 * NOTES    The engine stays silent for good after a `begin` without a settling call.
 */
import { TRANSCRIPT_TURNS } from "#main/answer/features.ts";
import { inlineCorpus } from "#main/answer/gates/inline-corpus.ts";
import { answerPrompt, type PromptMaterial } from "#main/answer/prompt.ts";
import type { Send } from "#main/app/channel-registry.ts";
import { plainAnswer } from "#main/moxel/gates/typed-answer.ts";
import type { GatewayPrompt, ProviderHandle } from "#main/providers/types.ts";
import type { Settings } from "#main/services/settings/types.ts";
import { withTimeout } from "#main/shared/async.ts";
import type { Clock } from "#main/shared/clock.ts";
import { createLog } from "#main/shared/log.ts";
import { cueFailureNotice, cueSessionPlan } from "../gates/cue-generation.ts";
import type { Decision } from "../proactive/engine.ts";
import { CUE_LINES } from "../words.ts";
import { createBriefPane, isRealReply } from "./brief-run.ts";
import type { CreateCueProvider, CueRecording } from "./recording.ts";

const log = createLog("cue");

/** Shorter than a transcription's wait, because a late cue is worth nothing. */
const CUE_SESSION_WAIT_MS = 3000;
/** Excerpts that are not found by then are left out. */
const SEARCH_WAIT_MS = 1500;
const MAX_TOKENS = { cue: 120, brief: 600 };
/** A call may never settle, as when the network changes, and no other cue is written meanwhile. */
const TIMEOUT_MS = { cue: 20_000, brief: 60_000 };

export interface CueRunDeps {
  clock: Pick<Clock, "after">;
  send: Send;
  state: { cueRun: AbortController | null };
  settings: () => Settings;
  createProvider: CreateCueProvider;
  /** Opens the recording's session with the gateway, if it is not open yet. */
  sessionId: () => Promise<string | null>;
  /** Shows a line in the balloon beside Moxel. Returns false if something else has that place. */
  showCue: (text: string) => boolean;
  /** The last turns, written for a prompt. */
  conversation: (turns: number) => string;
  account: () => PromptMaterial & { knowledgeText?: string | null };
  /** Search the user's documents and their past meetings. Both return "" for no match. */
  knowledgeExcerpts: (words: string) => Promise<string>;
  pastMeetings: (words: string) => Promise<string>;
}

/** "missed": the model passed, or the call was stopped or never sent. */
type Outcome = "delivered" | "missed" | "blank" | "failed";

export function createCueRun(deps: CueRunDeps) {
  const { clock, send, state } = deps;

  return async function runCue(decision: Decision, recording: CueRecording): Promise<void> {
    const { engine, retry } = recording;
    const run = new AbortController();
    const deadline = new AbortController();
    const cancel = clock.after(TIMEOUT_MS[decision.kind], () => deadline.abort());
    const signal = AbortSignal.any([run.signal, deadline.signal, recording.ended]);
    state.cueRun = run;
    recording.cueCount += 1;
    engine.begin();
    const outcome = await write(decision, recording, signal).catch((error: unknown) =>
      signal.aborted ? "missed" : failed(error, recording),
    );
    cancel();
    if (state.cueRun === run) state.cueRun = null;
    if (outcome === "failed" || outcome === "blank" || deadline.signal.aborted) retry.failed();
    if (outcome === "delivered") retry.succeeded();
    if (outcome === "delivered" || outcome === "failed") engine.settle(outcome === "delivered");
    else engine.settleMiss();
  };

  async function write(
    decision: Decision,
    recording: CueRecording,
    signal: AbortSignal,
  ): Promise<Outcome> {
    const { kind, ask } = decision;
    const settings = deps.settings();
    const provider = deps.createProvider(settings);
    if (!provider.ready) return "failed";
    const managed = provider.provider === "managed";
    const [sessionId, prompt] = await Promise.all([
      managed ? withTimeout(clock, CUE_SESSION_WAIT_MS, deps.sessionId()) : null,
      writePrompt(decision, recording, provider, settings),
    ]);
    if (signal.aborted || cueSessionPlan({ managed, sessionId }) === "skip") return "missed";

    const pane = kind === "brief" ? createBriefPane(ask, send) : null;
    const stopPane = () => pane?.end({ aborted: true });
    // At once, because the user's own question opens the pane next.
    signal.addEventListener("abort", stopPane, { once: true });
    let text = "";
    try {
      await provider.stream({
        prompt,
        feature: kind,
        maxTokens: MAX_TOKENS[kind],
        sessionId,
        signal,
        onToken(token) {
          text += token;
          pane?.push(token);
        },
        onUsage: recording.spend.noteCueSpend(provider),
      });
      if (signal.aborted) return "missed";
      pane?.end();
    } finally {
      stopPane();
      signal.removeEventListener("abort", stopPane);
    }
    if (text.trim() === "") return "blank";
    if (!isRealReply(text)) return "missed";
    // The pane draws an answer's Markdown, the balloon does not.
    return deps.showCue(pane ? plainAnswer(text) : text) || pane ? "delivered" : "missed";
  }

  async function writePrompt(
    { kind, ask, reason }: Decision,
    { brain }: CueRecording,
    { provider }: Pick<ProviderHandle, "provider">,
    settings: Settings,
  ): Promise<GatewayPrompt> {
    const { knowledgeText, ...material } = deps.account();
    const conversation = deps.conversation(TRANSCRIPT_TURNS[kind]);
    const words = ask || conversation.slice(conversation.lastIndexOf("\n") + 1);
    const corpusBytes = Buffer.byteLength(knowledgeText ?? "");
    const isInline = inlineCorpus({ provider, feature: kind, corpusBytes });
    const find = (search: Promise<string>): Promise<string | null> =>
      withTimeout(clock, SEARCH_WAIT_MS, search).catch(() => null);
    const excerpts = await Promise.all([
      isInline ? "" : find(deps.knowledgeExcerpts(words)),
      kind === "brief" ? find(deps.pastMeetings(words)) : "",
    ]);
    const turn = {
      settings,
      knowledgeText: isInline ? (knowledgeText ?? "") : "",
      conversation,
      meeting: brain.context(),
      urgent: reason === "urgent",
      ask,
      context: excerpts.filter(Boolean).join("\n\n"),
    };
    return answerPrompt(kind, turn, material);
  }

  function failed(error: unknown, { retry }: CueRecording): Outcome {
    const notice = cueFailureNotice(error);
    if (!notice) return "missed";
    log.warn("a cue was not written:", error);
    if (retry.mayTell()) send("notice", { message: CUE_LINES[notice], kind: "warning" });
    return "failed";
  }
}
