/**
 * NAME     helper: shared start-up for the native helpers' stand-ins
 * PURPOSE  Connects to the simulated desktop, and injects the faults that a test asks for.
 * SCOPE    Each helper calls begin or beginSoon. Also exports input and output functions.
 */
import { text } from "node:stream/consumers";
import { setTimeout as pause } from "node:timers/promises";
import type { HelperFault, HelperName } from "#dev/desktop/calls.ts";
import { connectDesktop, type RemoteDesktop } from "#dev/desktop/connect.ts";
import type { SystemFacts } from "#dev/desktop/contract.ts";
import type { System } from "#dev/desktop/scene.ts";

export interface Begun {
  desk: RemoteDesktop;
  system: System;
  facts: SystemFacts;
  /** The error code with which to refuse every request, if a test set one. */
  refusal: string | null;
}

/** The same on both simulated systems, so that one data folder opens on either. */
export const MACHINE_ID = "5d3f9c1e-7a42-4b8d-9e06-2c1b7f40a8d3";

const PROGRAM_FILES = "{6D809377-6AF0-444B-8957-A3773F02200E}";

/** Windows: the id that the Start menu has for an app, whose windows have this id. */
export function startIdOf(id: string): string {
  const program = /^([^\\]+)\.exe$/i.exec(id)?.[1];
  return program ? `${PROGRAM_FILES}\\${program}\\${id}` : id;
}

const NO_DESKTOP = 3;
const ANSWER_MS = 1000;

/**
 * Applies the fault that is set at start. A long-lived helper must also listen for later faults.
 */
export async function begin(name: HelperName): Promise<Begun> {
  const desk = await connectDesktop().catch((error: unknown) => {
    console.error(`${name}: ${String(error)}`);
    process.exit(NO_DESKTOP);
  });
  const { system, fault, facts } = await desk.call("greet", name);
  const refusal = await suffer(fault);
  return { desk, system, facts, refusal };
}

/**
 * Like `begin`, but stops waiting for the desktop once `giveUp` resolves. A caller that runs the helper synchronously
 * blocks the desktop, which is in the same process.
 */
export async function beginSoon(
  name: HelperName,
  giveUp: Promise<unknown> = pause(ANSWER_MS),
): Promise<Pick<Begun, "desk" | "refusal">> {
  const begun = begin(name);
  const later = async () => (await begun).desk;
  const desk: RemoteDesktop = {
    call: (...call) => later().then((found) => found.call(...call)),
    hold: async (holdings) => (await later()).hold(holdings),
    on(listener) {
      const listening = later().then((found) => found.on(listener));
      return () => void listening.then((stop) => stop());
    },
    gone: later().then(({ gone }) => gone),
    close: () => void later().then((found) => found.close()),
  };
  return Promise.race([begun, giveUp.then(() => ({ desk, refusal: null }))]);
}

/** Simulates a fault. Returns the error code of a refusal. */
export async function suffer(fault: HelperFault | null): Promise<string | null> {
  if (fault === "die") process.kill(process.pid, "SIGKILL");
  if (fault === "die" || fault === "hang") await new Promise(() => setInterval(() => {}, 60_000));
  if (fault === "nonsense") {
    await print("Segmentation f\u0000ault {]\n");
    process.exit(0);
  }
  if (fault?.startsWith("late:"))
    await new Promise((done) => setTimeout(done, Number(fault.slice("late:".length))));
  return fault?.startsWith("refuse:") ? fault.slice("refuse:".length) : null;
}

/** Resolves once the text is flushed. Exiting earlier would truncate it. */
export function print(words: string): Promise<void> {
  return new Promise((done) => process.stdout.write(words, () => done()));
}

export async function finish(answer: object, code = 0): Promise<never> {
  await print(`${JSON.stringify(answer)}\n`);
  process.exit(code);
}

export function readInput(): Promise<string> {
  return text(process.stdin);
}
