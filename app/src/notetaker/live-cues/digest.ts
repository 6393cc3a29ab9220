/**
 * NAME     digest: keeps a running summary of the meeting
 * PURPOSE  Every cue, brief and question about the meeting uses it, so its cost is shared.
 * SCOPE    createDigest, one for each recording
 */
import type { Send } from "#main/app/channel-registry.ts";
import type { Settings } from "#main/services/settings/types.ts";
import type { Clock } from "#main/shared/clock.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { createStrikeGate } from "#main/shared/gates/strike-gate.ts";
import { createLog } from "#main/shared/log.ts";
import { CUE_LINES } from "../words.ts";
import { type CreateCueProvider, type CueRecording, createRetryWait } from "./recording.ts";

const log = createLog("brain");

const DIGEST_TIMEOUT_MS = 60_000;
const TIMED_OUT = "no answer within a minute";

export interface DigestDeps {
  clock: Pick<Clock, "after" | "monotonic">;
  send: Send;
  settings: () => Settings;
  createProvider: CreateCueProvider;
}

export interface Digest {
  /** Writes the summary again if that is due. Never rejects. */
  readonly refreshDigest: () => Promise<void>;
  /** The user may have mended the cause of the failures. */
  readonly rearm: () => void;
}

export function createDigest({ brain, spend, ended }: CueRecording, deps: DigestDeps): Digest {
  const digestGate = createStrikeGate();
  const retry = createRetryWait(deps.clock);
  let isRunning = false;

  async function refreshDigest(): Promise<void> {
    if (isRunning || digestGate.paused() || retry.isWaiting() || !brain.needsDigest()) return;
    isRunning = true;
    const deadline = new AbortController();
    const cancel = deps.clock.after(DIGEST_TIMEOUT_MS, () => deadline.abort());
    try {
      const reply = (await write(AbortSignal.any([deadline.signal, ended]))).trim();
      deadline.signal.throwIfAborted(); // an aborted call may still resolve
      if (ended.aborted) return;
      if (!reply) return retry.failed();
      brain.setDigest(reply);
      digestGate.noteSuccess();
      retry.succeeded();
      log.debug(`digest refreshed (${reply.length} chars)`);
    } catch (error) {
      if (!ended.aborted) failed(deadline.signal.aborted ? TIMED_OUT : errorMessage(error));
    } finally {
      cancel();
      isRunning = false;
    }
  }

  /** Returns "" if there is nobody to ask. */
  async function write(signal: AbortSignal): Promise<string> {
    const provider = deps.createProvider(deps.settings());
    const transcript = brain.digestSource();
    if (!provider.ready || !transcript.trim()) return "";
    let reply = "";
    await provider.stream({
      prompt: { id: "notetaker.digest", input: { transcript } },
      feature: "digest",
      signal,
      onToken: (token) => void (reply += token),
      onUsage: spend.noteCueSpend(provider),
    });
    return reply;
  }

  function failed(cause: string): void {
    retry.failed();
    if (!digestGate.noteFailure(cause).justPaused) return;
    log.warn("digest paused:", cause);
    const message = cause === TIMED_OUT ? CUE_LINES.digestTimedOut : CUE_LINES.digestPaused;
    deps.send("notice", { message, kind: "warning" });
  }

  return {
    refreshDigest,
    rearm() {
      digestGate.reset();
      retry.succeeded();
    },
  };
}
