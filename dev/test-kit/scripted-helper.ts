/**
 * NAME     scripted-helper: a fake Windows helper that a test scripts line by line
 * PURPOSE  Simulates a late hello, garbage or silence, without a process or real waits.
 * SCOPE    Exports scriptedHelper. For real processes, see simulated-system.ts.
 */
import { ChildProcess } from "node:child_process";
import { PassThrough } from "node:stream";
import { type PlatformDeps, systemIo } from "#main/platform/io.ts";
import { createTestClock } from "./clock.ts";

interface Request {
  t: string;
  id?: number;
  verb?: string;
  args?: unknown;
  deadlineMs?: number;
}

export class ScriptedProcess extends ChildProcess {
  override stdin = new PassThrough();
  override stdout = new PassThrough();
  /** What the adapter wrote, oldest first. */
  readonly heard: Request[] = [];
  stopped = false;

  #verbs: Record<string, (args: unknown) => unknown> = {};

  constructor() {
    super();
    this.stdin.on("data", (lines: Buffer) => {
      for (const line of lines.toString().trim().split("\n")) this.#hear(JSON.parse(line));
    });
  }
  #hear(request: Request): void {
    this.heard.push(request);
    const act = this.#verbs[request.verb ?? ""];
    if (act) this.say({ t: "res", id: request.id, ok: true, data: act(request.args) });
  }
  /** Sends the hello, and answers requests automatically from now on. */
  serve(helper: string, verbs: Record<string, (args: unknown) => unknown>): this {
    this.#verbs = verbs;
    this.greet(Object.keys(verbs), helper);
    return this;
  }
  override kill(): boolean {
    this.stopped = true;
    return true;
  }
  say(...messages: object[]): void {
    this.stdout.write(messages.map((message) => `${JSON.stringify(message)}\n`).join(""));
  }
  greet(caps: string[], helper = "ottervale-input"): void {
    this.say({ t: "hello", proto: 1, helper, caps, pid: 7 });
  }
  /** Answers the last request of that verb. */
  answer(verb: string, data: unknown = null): void {
    const request = this.heard.findLast((one) => one.verb === verb);
    if (!request) throw new Error(`nobody asked ${verb}`);
    this.say({ t: "res", id: request.id, ok: true, data });
  }
  end(): void {
    this.emit("close", 1, null);
  }
}

export function scriptedHelper(deps: PlatformDeps = {}) {
  const clock = createTestClock();
  const started: ScriptedProcess[] = [];
  const last = () => {
    const helper = started.at(-1);
    if (!helper) throw new Error("no helper was started");
    return helper;
  };
  const io = systemIo({
    clock,
    verifyHash: () => true,
    spawn() {
      started.push(new ScriptedProcess());
      return last();
    },
    ...deps,
  });
  return { io, clock, started, last, settle: () => clock.advance(0) };
}
