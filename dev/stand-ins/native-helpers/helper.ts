/**
 * NAME     helper: what every stand-in for a native helper begins with
 * PURPOSE  finds the simulated desktop, and fails on demand as a real program fails
 * SCOPE    begin or beginSoon, for each helper; readInput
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
  /** A word to refuse everything with, when a test wants that. */
  refusal: string | null;
}

/** The same on both simulated systems, so that one data folder opens on either. */
export const MACHINE_ID = "5d3f9c1e-7a42-4b8d-9e06-2c1b7f40a8d3";

const NO_DESKTOP = 3;
const ANSWER_MS = 1000;

/** For a helper that runs once; a long-lived one watches for faults itself, see `faultOf`. */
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

/** Lives through a fault; answers the word of a refusal. */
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

/** A pipe takes a long answer in parts: leaving before it is empty would cut it. */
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
