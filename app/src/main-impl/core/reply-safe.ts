/**
 * NAME     reply-safe: replaces a secret in a reply with a description of it
 * PURPOSE  A notice can hold an answer, too. A streamed sentence is held back until it can no longer turn into a code, a number or a key.
 * SCOPE    createReplySafe, for the push door.
 * NOTES    A stopped turn sends no end event, so its held text is flushed before the next turn starts.
 */
import type { PushChannel } from "#bridge/channels.ts";
import type { SecretStream } from "#main/agents/gates/secret-text/index.ts";
import type { Secrets } from "#main/moxel/question/secrets.ts";
import { overlaySafe } from "#main/overlay/fleet/overlay-safe.ts";

type Stream = "talk" | "typed";
/** "closing" ends a reply with a payload that never contains the reply's text. */
type Role = "start" | "token" | "end" | "closing";

const _REPLY_STREAMS: ReadonlyMap<string, { stream: Stream; role: Role }> = new Map<
  PushChannel,
  { stream: Stream; role: Role }
>([
  ["moxel:talk:transcript", { stream: "talk", role: "start" }],
  ["moxel:talk:answer:token", { stream: "talk", role: "token" }],
  ["moxel:talk:answer:point", { stream: "talk", role: "closing" }],
  ["moxel:talk:answer:done", { stream: "talk", role: "end" }],
  ["answer:start", { stream: "typed", role: "start" }],
  ["answer:token", { stream: "typed", role: "token" }],
  ["answer:done", { stream: "typed", role: "end" }],
]);
const TOKEN_CHANNEL = { talk: "moxel:talk:answer:token", typed: "answer:token" } as const;

/** Returns the payload to deliver, or null to deliver nothing. */
export type ReplySafe = (channel: string, payload: unknown) => unknown;

export function createReplySafe(
  secrets: Pick<Secrets, "hide" | "stream">,
  sendHeld: (channel: (typeof TOKEN_CHANNEL)[Stream], payload: { text: string }) => void,
): ReplySafe {
  const _replyStreams = new Map<Stream, SecretStream>();
  let _replyTailPass = false;

  return function _replySafe(channel, payload) {
    if (channel === "notice") return overlaySafe(payload, secrets);
    const place = _replyTailPass ? undefined : _REPLY_STREAMS.get(channel);
    if (!place) return payload;
    const { stream, role } = place;
    const held = _replyStreams.get(stream) ?? secrets.stream();
    _replyStreams.set(stream, held);

    const text = textOf(payload);
    if (role === "token") {
      const safe = held.push(text ?? "");
      return safe ? { ...toRecord(payload), text: safe } : null;
    }
    const rest = held.flush();
    held.reset();
    const isWhole = role === "end" && text !== null;
    if (isWhole) return { ...toRecord(payload), text: secrets.hide(text) };
    if (rest) {
      _replyTailPass = true;
      try {
        sendHeld(TOKEN_CHANNEL[stream], { text: rest });
      } finally {
        _replyTailPass = false;
      }
    }
    return payload;
  };
}

function toRecord(payload: unknown): object {
  return typeof payload === "object" && payload !== null ? payload : {};
}

function textOf(payload: unknown): string | null {
  const record: { text?: unknown } = toRecord(payload);
  return typeof record.text === "string" ? record.text : null;
}
