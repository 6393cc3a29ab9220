/**
 * NAME     wires: finds each domain's own file and starts it
 * PURPOSE  two people never edit one list, and a broken domain costs its own feature only
 * SCOPE    loadWires for the composition root; Stage, the functions a `wire-<domain>.ts` may export
 */
import { readdir } from "node:fs/promises";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import type { Clock } from "#main/shared/clock.ts";
import { within } from "#main/shared/within.ts";
import type { Root } from "./root.ts";

/**
 * The moments of start-up, in order:
 * - `onLoad`: before the shell is ready; schemes and switches, and what others may ask for from the start
 * - `onReady`: the shell is ready, no window yet; make the domain's services, register its channels
 * - `onWindow`: the main window is built and hidden
 * - `onHome`: the user sees what start-up shows them; greetings, offers, warm-ups
 */
export type Stage = "onLoad" | "onReady" | "onWindow" | "onHome";

export interface Wires {
  /** Starts all domains side by side and waits for them, but not for ever. */
  run(stage: Stage, root: Root): Promise<void>;
}

interface Wire {
  domain: string;
  stages: Partial<Record<Stage, (root: Root) => unknown>>;
}

/** Longer than any honest start; whoever is slower goes on by itself. */
const STAGE_WAIT_MS = 5_000;
/** Everybody reads settings, and nobody may touch an account's folder before it is settled which set of them is in use. */
const FIRST = /^wire-settings\./;

export async function loadWires(
  clock: Pick<Clock, "after">,
  folder = import.meta.dirname,
): Promise<Wires> {
  const files = (await readdir(folder))
    .filter((name) => /^wire-[a-z-]+\.(ts|js)$/.test(name))
    .sort((a, b) => Number(FIRST.test(b)) - Number(FIRST.test(a)) || a.localeCompare(b));
  const wires = (await Promise.all(files.map((file) => load(folder, file)))).filter(
    (it) => it !== null,
  );
  return {
    async run(stage, root) {
      const started = wires.map(async ({ domain, stages }) => {
        try {
          await stages[stage]?.(root);
        } catch (error) {
          console.error(`[${domain}] ${stage} failed:`, error);
        }
      });
      await within(clock, STAGE_WAIT_MS, Promise.all(started));
    },
  };
}

async function load(folder: string, file: string): Promise<Wire | null> {
  const domain = file.replace(/^wire-|\.\w+$/g, "");
  try {
    const stages: Wire["stages"] = await import(pathToFileURL(join(folder, file)).href);
    return { domain, stages };
  } catch (error) {
    console.error(`[${domain}] could not be loaded:`, error);
    return null;
  }
}
