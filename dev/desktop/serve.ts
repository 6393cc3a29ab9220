/**
 * NAME     serve: shares a simulated desktop with other processes
 * PURPOSE  The app, its helpers and the test driver are separate processes that must see the same screen.
 * SCOPE    serveDesktop. connect.ts is the client.
 * NOTES    One JSON object per line, over loopback. Child processes get the address in their environment. A helper's launcher
 *          can ask for what the helper would print.
 */
import { createServer, type Socket } from "node:net";
import { createCalls, type HelperFault, type InterceptedKeys } from "./calls.ts";
import type { Desktop } from "./contract.ts";
import { isModifier } from "./keys.ts";
import { readLines } from "./protocol.ts";
import { answerRead, isRead } from "#dev/stand-ins/native-helpers/reads.ts";
import type { Painter } from "./picture.ts";

export interface DesktopServer {
  readonly address: string;
  /** Returns what answerRead does, or null if the helper itself must run. */
  read(helper: string, args: readonly string[]): Promise<string> | null;
  close(): Promise<void>;
}

export async function serveDesktop(
  desktop: Desktop,
  painter: Painter | null = null,
): Promise<DesktopServer> {
  const faults = new Map<string, HelperFault>();
  const calls = createCalls(desktop, painter, faults);
  const sockets = new Set<Socket>();
  const perform = async <T>(name: string, ...args: unknown[]): Promise<T> => {
    const call: unknown = Object.hasOwn(calls, name) ? Reflect.get(calls, name) : null;
    if (typeof call !== "function") throw new Error(`The desktop knows no "${name}"`);
    const value: T = await Reflect.apply(call, calls, args);
    return value;
  };

  const server = createServer((socket) => {
    sockets.add(socket);
    const holdings: InterceptedKeys = { shortcuts: [], typing: false };
    const releaseKeys = desktop.takeKeys((key, held) => takes(holdings, key, held));
    const send = (message: object) => void socket.write(`${JSON.stringify(message)}\n`);
    const silence = desktop.on((event) => send({ event }));
    socket.on("error", () => undefined);
    socket.once("close", () => {
      sockets.delete(socket);
      silence();
      releaseKeys();
    });
    readLines(socket, (line) => {
      const message = parse(line);
      if (!message) return void socket.destroy(); // a web page probing the port sends HTTP
      const { id, name, args } = message;
      if (name === "print") {
        silence(); // only the printed text may follow
        const end = (printed: string) => void socket.end(printed || "\n");
        return void answerRead({ call: perform }, args).then(end, () => end(""));
      }
      Promise.resolve()
        .then(() =>
          name === "hold" ? void Object.assign(holdings, args[0]) : perform(name, ...args),
        )
        .then(
          (value: unknown) => {
            send({ id, value });
            if (name === "setFault")
              for (const one of sockets)
                one.write(
                  `${JSON.stringify({ event: { is: "fault", helper: args[0], fault: args[1] } })}\n`,
                );
          },
          (error: unknown) => send({ id, error: String(error) }),
        );
    });
  });
  await new Promise<void>((done) => server.listen(0, "127.0.0.1", done));
  const at = server.address();
  return {
    read: (helper, words) =>
      faults.size === 0 && isRead(helper, words)
        ? answerRead({ call: perform }, [helper, words.join(" ")])
        : null,
    address: `127.0.0.1:${typeof at === "object" && at ? at.port : 0}`,
    close() {
      for (const socket of sockets) socket.destroy();
      return new Promise((done) => server.close(() => done()));
    },
  };
}

function takes(
  { shortcuts, typing }: InterceptedKeys,
  key: string,
  held: ReadonlySet<string>,
): boolean {
  const modifiers = [...held].filter(isModifier);
  if (typing && !modifiers.some((one) => one !== "shift")) return true;
  return shortcuts.some(
    (keys) =>
      keys.at(-1) === key &&
      keys.length === modifiers.length + 1 &&
      modifiers.every((one) => keys.includes(one)),
  );
}

interface Message {
  id: number;
  name: string;
  args: unknown[];
}
function parse(line: string): Message | null {
  try {
    const message: Message = JSON.parse(line);
    return Array.isArray(message.args) ? message : null;
  } catch {
    return null;
  }
}
