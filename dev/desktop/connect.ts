/**
 * NAME     connect: a client for a simulated desktop in another process
 * PURPOSE  Helpers and journeys make the same calls as the desktop's own process.
 * SCOPE    connectDesktop
 */
import { connect } from "node:net";
import type { DesktopCalls, HelperFault, HelperName, InterceptedKeys } from "./calls.ts";
import type { DesktopEvent } from "./contract.ts";
import { DESKTOP_ADDRESS_ENV, readLines } from "./protocol.ts";

export type RemoteEvent =
  | DesktopEvent
  | { is: "fault"; helper: HelperName; fault: HelperFault | null };

export interface RemoteDesktop {
  call<Name extends keyof DesktopCalls>(
    name: Name,
    ...args: Parameters<DesktopCalls[Name]>
  ): Promise<Awaited<ReturnType<DesktopCalls[Name]>>>;
  /** Intercepts keys until this connection closes. */
  hold(holdings: Partial<InterceptedKeys>): Promise<void>;
  on(listener: (event: RemoteEvent) => void): () => void;
  readonly gone: Promise<void>;
  close(): void;
}

const GONE = "The simulated desktop has gone";

export async function connectDesktop(
  address = process.env[DESKTOP_ADDRESS_ENV],
): Promise<RemoteDesktop> {
  if (!address) throw new Error(`No simulated desktop: ${DESKTOP_ADDRESS_ENV} is not set`);
  const [host = "", port] = address.split(":");
  const socket = connect({ host, port: Number(port) });
  socket.setNoDelay(true);
  await new Promise<void>((done, fail) => {
    socket.once("connect", done);
    socket.once("error", fail);
  });
  const waiting = new Map<number, (line: string) => void>();
  const listeners = new Set<(event: RemoteEvent) => void>();
  let last = 0;
  socket.on("error", () => undefined);
  const gone = new Promise<void>((done) =>
    socket.once("close", () => {
      for (const answer of waiting.values()) answer(JSON.stringify({ error: GONE }));
      waiting.clear();
      done();
    }),
  );
  readLines(socket, (line) => {
    const message: { id?: number; event?: RemoteEvent } = JSON.parse(line);
    if (message.event) for (const listener of listeners) listener(message.event);
    const answer = waiting.get(message.id ?? 0);
    waiting.delete(message.id ?? 0);
    answer?.(line);
  });
  const ask = <T>(name: string, args: unknown[]): Promise<T> =>
    new Promise((done, fail) => {
      if (socket.destroyed) return fail(new Error(GONE));
      waiting.set(++last, (line) => {
        const answer: { value: T; error?: string } = JSON.parse(line);
        if (answer.error) fail(new Error(answer.error));
        else done(answer.value);
      });
      socket.write(`${JSON.stringify({ id: last, name, args })}\n`);
    });
  return {
    call: (name, ...args) => ask(name, args),
    hold: (holdings) => ask("hold", [holdings]),
    on(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    gone,
    close: () => void socket.destroy(),
  };
}
