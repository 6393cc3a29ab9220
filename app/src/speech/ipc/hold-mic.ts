/**
 * NAME     hold-mic: controls the hold microphone, which the main window captures
 * PURPOSE  One hold owns the microphone at a time, and its frames never reach the next hold.
 * SCOPE    registerHoldMicIpc, used by the talk hold and dictation.
 * NOTES    The last caller of `open` wins.
 */
import type { ChannelRegistry, Send, SenderCheck } from "#main/app/channel-registry.ts";
import { attempt } from "#main/shared/errors.ts";

/** 30 ms of 16 kHz mono, 16 bits a sample. */
export const FRAME_BYTES = 960;

export type HoldMicOwner = "talk" | "dictation";

export interface Hold {
  sink: (frame: Uint8Array) => void;
  onFailed?: () => void;
  /** Another owner has taken the microphone. */
  onReplaced?: () => void;
}

export interface HoldMic {
  /** Prepares the audio graph for a likely hold, without opening the microphone. */
  warm(): void;
  /** Undoes `warm` when no hold followed. */
  cool(): void;
  /** Returns the hold's id. If the page cannot capture, the hold is closed and `onFailed` is called. */
  open(owner: HoldMicOwner, hold: Hold): number;
  /** Returns false if `owner` does not have the microphone. */
  close(owner: HoldMicOwner): boolean;
  /** The page was loaded again during a hold, and no longer captures. */
  reopen(): void;
  owner(): HoldMicOwner | null;
  /** For a hold that captures natively: calls `onTaken` when an owner opens this microphone. Returns the unsubscribe. */
  watch(onTaken: () => void): () => void;
  /** Returns when the hold's first frame arrived, or null if it had none or a later hold has had one. */
  firstAt(id: number): number | null;
}

export interface HoldMicDeps {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  send: Send;
  now?: () => number;
}

export function registerHoldMicIpc(deps: HoldMicDeps): HoldMic {
  const { channels, fromTrustedFrame, send, now = Date.now } = deps;
  if (!channels || !fromTrustedFrame || !send)
    throw new TypeError("registerHoldMicIpc needs channels, fromTrustedFrame and send");
  let lastId = 0;
  let open: (Hold & { owner: HoldMicOwner; id: number }) | null = null;
  let isWarm = false;
  const watchers = new Set<() => void>();
  let first: { id: number; at: number } | null = null;

  channels.listen("audio:hold", fromTrustedFrame, (_event, id, frame) => {
    const bytes = bytesOf(frame);
    if (!open || id !== open.id || bytes?.byteLength !== FRAME_BYTES) return;
    const { sink } = open;
    if (first?.id !== open.id) first = { id: open.id, at: now() };
    attempt(() => sink(bytes));
  });

  channels.listen("audio:hold-failed", fromTrustedFrame, (_event, id) => {
    if (!open || id !== open.id) return;
    const { onFailed } = open;
    end();
    attempt(() => onFailed?.());
  });

  function end(): void {
    if (open) send("audio:hold-mic", { id: open.id, on: false });
    open = null;
  }

  return {
    warm() {
      isWarm = true;
      send("audio:hold-warm", { on: true });
    },
    cool() {
      if (!isWarm) return;
      isWarm = false;
      send("audio:hold-warm", { on: false });
    },
    open(owner, hold) {
      const replaced = open;
      end();
      if (replaced && replaced.owner !== owner) attempt(() => replaced.onReplaced?.());
      for (const onTaken of watchers) attempt(onTaken);
      open = { ...hold, owner, id: ++lastId };
      send("audio:hold-mic", { id: lastId, on: true });
      return lastId;
    },
    close(owner) {
      if (open?.owner !== owner) return false;
      end();
      return true;
    },
    reopen() {
      if (open) send("audio:hold-mic", { id: open.id, on: true });
    },
    owner: () => open?.owner ?? null,
    watch(onTaken) {
      watchers.add(onTaken);
      return () => void watchers.delete(onTaken);
    },
    firstAt: (id) => (first?.id === id ? first.at : null),
  };
}

function bytesOf(frame: unknown): Uint8Array | null {
  if (frame instanceof ArrayBuffer) return new Uint8Array(frame);
  if (!ArrayBuffer.isView(frame)) return null;
  return new Uint8Array(frame.buffer, frame.byteOffset, frame.byteLength);
}
