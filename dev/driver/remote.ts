/**
 * NAME     remote: a person at an app that runs in another process
 * PURPOSE  journeys drive the built app through the same calls as code inside it
 * SCOPE    answerCalls in the app's process, callsTo in the one that started it
 */
import type { ChildProcess } from "node:child_process";
import type { Person } from "./person.ts";

/** In the data folder: what the microphone hears, and what the computer plays. Each is read when a page opens it. */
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
 * The first word says where the simulated desktop listens. Answers once the parent sits there, so that an app that
 * ends at once cannot leave before it; at once when there is no parent.
 */
export async function answerCalls(
  person: Person,
  desktop: string,
  quit: () => void,
): Promise<void> {
  if (!process.send) return;
  let begin = () => {};
  const begun = new Promise<void>((done) => (begin = done));
  const calls = { ...person, quit, begin };
  const reply = (answer: Answer) => process.send?.(answer);
  process.on("message", (call: Call) => {
    const fn: unknown = Reflect.get(calls, call.name);
    Promise.resolve()
      .then(() => {
        if (typeof fn !== "function") throw new Error(`Nobody can "${call.name}".`);
        return Reflect.apply(fn, person, call.args);
      })
      .then(
        (value: unknown) => reply({ id: call.id, value }),
        (error: unknown) =>
          reply({ id: call.id, error: error instanceof Error ? error.message : String(error) }),
      );
  });
  process.on("disconnect", quit); // the one who started it has gone
  reply({ id: 0, value: desktop });
  await begun;
}

export function callsTo(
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
