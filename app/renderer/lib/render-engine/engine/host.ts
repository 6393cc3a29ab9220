/**
 * NAME     host: what a job may ask of the process that started it
 * PURPOSE  The page can't open files. It reads media by id and hands over what it made.
 * SCOPE    createHost checks the answers of the page's bridge; openOutput collects a job's output.
 */
import { recordOf } from "#page/lib/common/records.ts";
import type { MediaFiles } from "../media/index.ts";
import { RenderError } from "../spec/node.ts";
import type { RenderHelperLines } from "./lines.ts";

/** `renderEngineBridge`, whose answers could be anything. */
export interface EngineBridge {
  emit(line: unknown): void;
  stat(id: string): Promise<unknown>;
  read(id: string, offset: number, length: number): Promise<unknown>;
  checkOutput(output: { estimatedBytes: number }): Promise<unknown>;
  writePayload(bytes: Uint8Array): Promise<unknown>;
  finish(head: Uint8Array): Promise<unknown>;
}

export interface Host extends MediaFiles {
  emit: (line: RenderHelperLines) => void;
  /** Throws when the output can't be written there. */
  checkOutput(estimatedBytes: number): Promise<void>;
  writePayload(bytes: Uint8Array): Promise<void>;
  /** Puts the output in place, and returns its size. */
  finish(head: Uint8Array): Promise<number>;
  cancelled(): boolean;
}

export function createHost(bridge: EngineBridge, cancelled: () => boolean): Host {
  return {
    cancelled,
    emit: (line) => bridge.emit(line),
    async stat(id) {
      const { exists, isFile, size } = recordOf(await bridge.stat(id));
      const bytes = typeof size === "number" ? size : 0;
      return { exists: exists === true, isFile: isFile === true, size: bytes };
    },
    async read(id, offset, length) {
      if (length <= MAX_READ_BYTES) return readOnce(bridge, id, offset, length);
      const all = new Uint8Array(length);
      for (let filled = 0; filled < length;) {
        const wanted = Math.min(MAX_READ_BYTES, length - filled);
        const piece = await readOnce(bridge, id, offset + filled, wanted);
        all.set(piece, filled);
        filled += piece.length;
        if (piece.length < wanted) return all.subarray(0, filled); // the file's end
      }
      return all;
    },
    async checkOutput(estimatedBytes) {
      accepted(await bridge.checkOutput({ estimatedBytes }));
    },
    async writePayload(bytes) {
      const answer = await bridge.writePayload(bytes);
      if (answer !== true) accepted(answer); // the disk can fill up on the way
    },
    async finish(head) {
      const { bytes } = accepted(await bridge.finish(head));
      return typeof bytes === "number" ? bytes : 0;
    },
  };
}

/** The host refuses reads over 64 MiB. A long song has more. */
const MAX_READ_BYTES = 32 * 2 ** 20;

async function readOnce(
  bridge: EngineBridge,
  ...[id, offset, length]: Parameters<EngineBridge["read"]>
): Promise<Uint8Array> {
  const bytes = await bridge.read(id, offset, length);
  if (!(bytes instanceof Uint8Array)) throw new Error("a read without bytes");
  return bytes;
}

function accepted(answer: unknown): Record<string, unknown> {
  const fields = recordOf(answer);
  const { ok, code, message, needed } = fields;
  if (ok === true) return fields;
  throw new RenderError(
    typeof code === "string" ? code : "out_unwritable",
    typeof message === "string" ? message : "",
    typeof needed === "number" ? { needed } : {},
  );
}

export interface Output {
  /** Keeps the order of the calls. */
  write: (bytes: Uint8Array) => void;
  /** Waits while the host is behind. Throws when it could not write something. */
  settle(): Promise<void>;
  finish(head: Uint8Array): Promise<number>;
}

/** Encoded frames are small, and each call takes as long as a large one. */
const PIECE_BYTES = 2 ** 20;
const MAX_CALLS = 4;

export async function openOutput(host: Host, estimatedBytes: number): Promise<Output> {
  await host.checkOutput(estimatedBytes);
  let waiting: Uint8Array[] = [];
  let waitingBytes = 0;
  /** The host takes calls in order. */
  let calls: Promise<void>[] = [];

  function send(): void {
    if (waitingBytes === 0) return;
    const piece = new Uint8Array(waitingBytes);
    let at = 0;
    for (const bytes of waiting) {
      piece.set(bytes, at);
      at += bytes.length;
    }
    waiting = [];
    waitingBytes = 0;
    const call = host.writePayload(piece);
    call.catch(() => {}); // `settle` throws it
    calls.push(call);
  }

  async function settle(most = MAX_CALLS): Promise<void> {
    while (calls.length > most) await calls.shift();
  }

  return {
    write(bytes) {
      waiting.push(bytes);
      waitingBytes += bytes.length;
      if (waitingBytes >= PIECE_BYTES) send();
    },
    settle: () => settle(),
    async finish(head) {
      send();
      await settle(0);
      return host.finish(head);
    },
  };
}
