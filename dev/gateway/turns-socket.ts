/**
 * NAME     turns-socket: live speech recognition, turn by turn
 * PURPOSE  A minted voice token opens a real WebSocket that speaks the speech vendor's protocol.
 * SCOPE    serveTurns, on the gateway's server.
 * NOTES    A turn is recognised only after it ends, so its words arrive in one piece.
 */
import { randomUUID } from "node:crypto";
import type { Server } from "node:http";
import { WebSocketServer, type WebSocket } from "ws";
import { machineSlowness } from "#dev/machine-slowness.ts";
import type { Grants } from "./grants.ts";
import type { Speech } from "./speech.ts";

export const TURNS_PATH = "/stt/turns/websocket";

const HEARD_RATE = 16_000;
/** As a fraction of full scale. A quiet room stays well below it. */
const VOICE_LEVEL = 0.01;
const QUIET_ENDS_MS = 700;
/** A gap without any audio, not even silence, means that the key was released. */
const NOTHING_ENDS_MS = 400;
/** Audio from just before the level rose belongs to the first word. */
const LEAD_MS = 300;

export function serveTurns(server: Server, grants: Grants, speech: Speech): () => void {
  const sockets = new WebSocketServer({ noServer: true });
  server.on("upgrade", (request, socket, head) => {
    const { pathname, searchParams } = new URL(request.url ?? "/", "http://127.0.0.1");
    const isMinted =
      pathname === TURNS_PATH && grants.admits(searchParams.get("access_token") ?? "");
    if (!isMinted) return void socket.end("HTTP/1.1 401 Unauthorized\r\nconnection: close\r\n\r\n");
    const rate = Number(searchParams.get("sample_rate")) || HEARD_RATE;
    sockets.handleUpgrade(request, socket, head, (opened) => listen(opened, rate, speech));
  });
  return () => {
    for (const socket of sockets.clients) socket.terminate();
  };
}

function listen(socket: WebSocket, rate: number, speech: Speech): void {
  const gone = new AbortController();
  let lead: Buffer[] = [];
  let turn: Buffer[] | null = null;
  let quietMs = 0;
  let silence: NodeJS.Timeout | undefined;
  // Turns are reported in the order they were spoken.
  let telling = Promise.resolve();

  const send = (message: object): void => {
    if (socket.readyState === socket.OPEN) socket.send(JSON.stringify(message));
  };
  const lengthMs = (sound: Buffer): number => (sound.length / 2 / rate) * 1000;

  function end(): void {
    clearTimeout(silence);
    if (!turn) return;
    const samples = resample(Buffer.concat(turn), rate);
    turn = null;
    telling = telling.then(async () => {
      const transcript = await speech.hear(samples, gone.signal);
      if (transcript) send({ type: "turn.update", transcript });
      send({ type: "turn.end", transcript });
    });
    telling = telling.catch((error: unknown) => {
      if (!gone.signal.aborted) send({ type: "error", message: String(error) });
    });
  }

  function take(sound: Buffer): void {
    const isVoice = levelOf(sound) >= VOICE_LEVEL;
    quietMs = isVoice ? 0 : quietMs + lengthMs(sound);
    if (!turn && isVoice) {
      turn = lead;
      lead = [];
      send({ type: "turn.start" });
    }
    if (!turn) {
      lead.push(sound);
      while (lead.length > 1 && lengthMs(Buffer.concat(lead.slice(1))) >= LEAD_MS) lead.shift();
      return;
    }
    turn.push(sound);
    clearTimeout(silence);
    if (quietMs >= QUIET_ENDS_MS) end();
    else silence = setTimeout(end, NOTHING_ENDS_MS * machineSlowness());
  }

  send({ type: "connected", request_id: randomUUID() });
  socket.on("message", (message, isBinary) => {
    if (!Buffer.isBuffer(message)) return;
    if (isBinary) take(message);
    else if (message.includes('"close"')) socket.close();
  });
  socket.on("close", () => {
    clearTimeout(silence);
    gone.abort();
  });
}

function levelOf(sound: Buffer): number {
  let sum = 0;
  for (let at = 0; at + 1 < sound.length; at += 2) sum += (sound.readInt16LE(at) / 32_768) ** 2;
  return Math.sqrt(sum / Math.max(1, sound.length / 2));
}

function resample(sound: Buffer, rate: number): Buffer {
  if (rate === HEARD_RATE) return sound;
  const count = Math.floor(((sound.length / 2) * HEARD_RATE) / rate);
  const result = Buffer.alloc(count * 2);
  const last = sound.length / 2 - 1;
  for (let index = 0; index < count; index += 1) {
    const place = (index * rate) / HEARD_RATE;
    const before = Math.floor(place);
    const [a, b] = [before, Math.min(last, before + 1)].map((it) => sound.readInt16LE(it * 2));
    result.writeInt16LE(Math.round((a ?? 0) + ((b ?? 0) - (a ?? 0)) * (place - before)), index * 2);
  }
  return result;
}
