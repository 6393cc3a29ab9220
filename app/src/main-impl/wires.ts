/**
 * NAME     wires: lists each feature's wire and starts it
 * PURPOSE  the order of start-up stands in one place, and a broken domain costs its own feature only
 * SCOPE    loadWires for the composition root; Stage, the functions a `<feature>/wire.ts` may export
 */
import type { Clock } from "#main/shared/clock.ts";
import { withTimeout } from "#main/shared/async.ts";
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

export type WireList = Record<string, () => Promise<Wire["stages"]>>;

/** Settings come first: everybody reads them, and nobody may touch an account's folder before it is settled which is in use. */
const WIRES: WireList = {
  settings: () => import("./settings/wire.ts"),
  account: () => import("./account/wire.ts"),
  answer: () => import("./answer/wire.ts"),
  host: () => import("./host/wire.ts"),
  "models/coding-tool": () => import("./models/wire-coding-tool.ts"),
  knowledge: () => import("./knowledge/wire.ts"),
  "account/delete": () => import("./account/wire-delete.ts"),
  dictation: () => import("./dictation/wire.ts"),
  "answer/grounding": () => import("./answer/wire-grounding.ts"),
  home: () => import("./home/wire.ts"),
  input: () => import("./input/wire.ts"),
  marking: () => import("./marking/wire.ts"),
  "window/menu": () => import("./window/wire-menu.ts"),
  "input/microphone": () => import("./input/wire-microphone.ts"),
  models: () => import("./models/wire.ts"),
  "native-panels": () => import("./native-panels/wire.ts"),
  "host/network": () => import("./host/wire-network.ts"),
  overlay: () => import("./overlay/wire.ts"),
  "host/platform": () => import("./host/wire-platform.ts"),
  "overlay/resident": () => import("./overlay/wire-resident.ts"),
  screen: () => import("./screen/wire.ts"),
  tts: () => import("./tts/wire.ts"),
  "answer/typed": () => import("./answer/wire-typed.ts"),
  updater: () => import("./updater/wire.ts"),
  walkthrough: () => import("./walkthrough/wire.ts"),
  window: () => import("./window/wire.ts"),
};

export async function loadWires(clock: Pick<Clock, "after">, list = WIRES): Promise<Wires> {
  const loaded = await Promise.all(
    Object.entries(list).map(([domain, open]) => load(domain, open)),
  );
  const wires = loaded.filter((it) => it !== null);
  return {
    async run(stage, root) {
      const started = wires.map(async ({ domain, stages }) => {
        try {
          await stages[stage]?.(root);
        } catch (error) {
          console.error(`[${domain}] ${stage} failed:`, error);
        }
      });
      await withTimeout(clock, STAGE_WAIT_MS, Promise.all(started));
    },
  };
}

async function load(domain: string, open: WireList[string]): Promise<Wire | null> {
  try {
    return { domain, stages: await open() };
  } catch (error) {
    console.error(`[${domain}] could not be loaded:`, error);
    return null;
  }
}
