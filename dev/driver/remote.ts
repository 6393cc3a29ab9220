/**
 * NAME     remote: drives an app that runs in another process
 * PURPOSE  Journeys use the same Person calls as code inside the app's process.
 * SCOPE    Exports serveCalls for the app's process, and createCaller for its parent.
 */
import type { ChildProcess } from "node:child_process";
import type { Person } from "./person.ts";

/** Files in the data folder for the microphone and the system audio. Each is read when a page opens it. */
export const MICROPHONE_FILE = "microphone.wav";
export const SYSTEM_SOUND_FILE = "system-sound.wav";

interface Call {
  id: number;
  name: string;
  args: unknown[];
}
interface Answer {
  id: number;
  value?: unknown;
  error?: string;
}

/**
 * Sends the simulated desktop's address, then serves the parent's calls. Resolves once the parent has connected, so that an
 * app that quits immediately cannot exit first. Resolves at once if there is no parent.
 */
export async function serveCalls(
  person: Person,
  desktop: string,
  more: { quit(): void; logOff(): void; skipTime(ms: number): Promise<void> },
): Promise<void> {
  if (!process.send) return;
  let begin = () => {};
  const begun = new Promise<void>((done) => (begin = done));
  const calls = { ...person, ...more, begin };
  const reply = (answer: Answer) => process.send?.(answer);
  process.on("message", (call: Call) => {
    const fn: unknown = Reflect.get(calls, call.name);
    Promise.resolve()
      .then(() => {
        if (typeof fn !== "function") throw new Error(`There is no call named "${call.name}".`);
        return Reflect.apply(fn, person, call.args);
      })
      .then(
        (value: unknown) => reply({ id: call.id, value }),
        (error: unknown) =>
          reply({ id: call.id, error: error instanceof Error ? error.message : String(error) }),
      );
  });
  process.on("disconnect", () => more.quit()); // the parent has exited
  reply({ id: 0, value: desktop });
  await begun;
}

export function createCaller(
  child: ChildProcess,
): (name: string, ...args: unknown[]) => Promise<unknown> {
  const waiting = new Map<number, { done(value: unknown): void; fail(error: Error): void }>();
  let last = 0;
  child.on("message", (answer: Answer) => {
    const call = waiting.get(answer.id);
    waiting.delete(answer.id);
    if (answer.error === undefined) call?.done(answer.value);
    else call?.fail(new Error(answer.error));
  });
  child.once("exit", (code) => {
    for (const call of waiting.values()) call.fail(new Error(`The app has ended (${code}).`));
    waiting.clear();
  });
  return (name, ...args) =>
    new Promise((done, fail) => {
      waiting.set(++last, { done, fail });
      child.send({ id: last, name, args } satisfies Call, (error) => error && fail(error));
    });
}
