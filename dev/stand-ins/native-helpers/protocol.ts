/**
 * NAME     protocol: the helper's side of helper protocol 1
 * PURPOSE  Sends the hello, answers requests, and exits when its input ends.
 * SCOPE    serveVerbs, for the Windows helpers' stand-ins
 */
import type { HelperFault, HelperName } from "#dev/desktop/calls.ts";
import { readLines } from "#dev/desktop/protocol.ts";
import type { Begun } from "./helper.ts";
import { suffer } from "./helper.ts";

/** Thrown by a verb to refuse with this code. */
export class Refusal extends Error {}

export type Verb = (args: Record<string, unknown>) => unknown;

/**
 * A verb answers one request, while `tell` sends an event that no request asked for. `ended`
 * resolves once the input has ended and the requests queued by then are answered, so a helper
 * awaits it before it exits.
 */
export interface Speaker {
  tell(name: string, data: object): void;
  readonly ended: Promise<void>;
}

/** Requests are handled in sequence, as in the native helpers. */
export function serveVerbs(
  begun: Pick<Begun, "desk" | "refusal">,
  names: { helper: HelperName; hello: string },
  verbs: Record<string, Verb>,
): Speaker {
  const write = (line: object) => void process.stdout.write(`${JSON.stringify(line)}\n`);
  let fault: HelperFault | null = begun.refusal ? `refuse:${begun.refusal}` : null;
  let last: Promise<void> = Promise.resolve();
  // Ids whose request is to be dropped without a reply. An id is removed when its request reaches
  // the check in `answer`.
  const cancelled = new Set<unknown>();

  begun.desk.on((event) => {
    if (event.is !== "fault" || event.helper !== names.helper) return;
    fault = event.fault;
    if (fault === "die") void suffer(fault);
    if (fault === "nonsense") process.stdout.write("Segmentation f\u0000ault {]\n");
  });
  write({ t: "hello", proto: 1, helper: names.hello, caps: Object.keys(verbs), pid: process.pid });

  async function answer(id: number, verb: string, args: Record<string, unknown>): Promise<void> {
    // This wait comes before the cancel check, so a cancel that is read meanwhile still stops the
    // request.
    if (fault === "hang" || fault?.startsWith("late:")) await suffer(fault);
    if (cancelled.delete(id)) return;
    try {
      if (fault?.startsWith("refuse:")) throw new Refusal(fault.slice("refuse:".length));
      // The own-property check keeps an inherited name such as `toString` from passing as a verb.
      const act = Object.hasOwn(verbs, verb) ? verbs[verb] : null;
      if (!act) throw new Refusal("unsupported");
      // JSON drops undefined, so a verb that returns nothing is answered with `data: null`.
      write({ t: "res", id, ok: true, data: (await act(args)) ?? null });
    } catch (error) {
      const code = error instanceof Refusal ? error.message : "internal";
      if (code === "internal") console.error(error);
      write({ t: "res", id, ok: false, error: { code } });
    }
  }

  // A cancel is noted at once, while requests queue on `last`. If it queued too, it would come
  // after the request it is meant to stop.
  readLines(process.stdin, (line) => {
    const message = JSON.parse(line);
    if (message.t === "cancel") cancelled.add(message.id);
    if (message.t === "req")
      last = last.then(() => answer(message.id, message.verb, message.args ?? {}));
  });
  const ended = new Promise<void>((done) =>
    process.stdin.once("end", () => void last.then(() => setImmediate(done))),
  );
  return { tell: (name, data) => write({ t: "evt", name, data }), ended };
}
