/**
 * NAME     wire-typed: what a typed question brings along
 * PURPOSE  words typed anywhere go where they belong, and their answer knows the app they were asked about
 * SCOPE    services.askTyped and lastScreenRead; typed parts screenInventory, bindTypedWords and createTaskTagHold
 */
import { formatLedger } from "#main/moxel/grounding/scene-ledger/index.ts";
import { platform } from "#main/platform/index.ts";
import { settleWithin } from "#main/providers/ixo/questions.ts";
import { createTaskTagHold } from "#page/lib/moxel/script/task-tag-hold.ts";
import {
  bindTypedWords,
  routeTyped,
  type TypedRecord,
} from "#page/lib/moxel/script/typed-words.ts";
import type { AskOptions, TypedTurnParts } from "#main/answer/lane.ts";
import { watchLastApp } from "#main/screen/ax/last-app.ts";
import type { Root } from "../root.ts";
import { buildLedger } from "#main/moxel/grounding/scene-ledger/build-ledger.ts";
import type {} from "../walkthrough/wire.ts";
import type {} from "./wire.ts";
import type {} from "../overlay/wire.ts";
import type {} from "../screen/wire.ts";

declare module "../state.ts" {
  interface Services {
    /** Takes typed words to where they belong; without it they are a question for him. */
    askTyped: (words: string, how?: Pick<AskOptions, "waited">) => unknown;
    /** The last words that the user typed. */
    askedWords: () => string;
    /** The app behind our own window, by its process id; null when none of ours has the keyboard. */
    appInUse: () => number | null;
    /** Somebody begins to type: a large page takes seconds to read, and the question will need it. */
    readAhead: () => void;
  }
}

/** The question waits no longer for the newest look of the screen; the one from when its typing began then serves. */
const FRESH_MS = 2_000;
const WHILE_TYPED = { maxAgeMs: 60_000 };

export function onReady(root: Root): void {
  const { services, clock } = root;
  let record: TypedRecord | null = null;
  services.askedWords = () => record?.raw ?? "";
  services.askTyped = (raw, how) => {
    if (services.spokenWalk?._walkStopTurn(raw)) return undefined;
    record = { raw, at: clock.now() };
    const { feature, text } = routeTyped(raw);
    return services.answerLane?.(feature === "ask" ? "ask" : "moxel", text, how);
  };
  root.onAccountMove("forget", () => {
    record = null;
  });
  const parts: Partial<TypedTurnParts> = {
    createTaskTagHold,
    bindTypedWords: (feature, words) => bindTypedWords(record, feature, words, clock.now()),
    screenInventory: (words) => readScreen(root, words),
  };
  Object.assign(services.typedParts ?? {}, parts);
}

export function onWindow({ services, shell }: Root): void {
  const { overlay: area } = platform();
  const lastApp = watchLastApp({ reader: services.axReader, area });
  services.appInUse = () => (shell.BrowserWindow.getFocusedWindow() ? lastApp() : null);
  services.readAhead = () =>
    void services.sceneReads?.read({ force: true, options: { pid: lastApp() } });
}

/** All that the app in front shows, and its menus' commands; the answer's marks are found by this very read. */
async function readScreen(
  { services, shell: { screen } }: Root,
  words: string,
): Promise<(imageScale: number) => string> {
  const cursor = screen.getCursorScreenPoint();
  const display = screen.getDisplayNearestPoint(cursor);
  const pid = services.appInUse?.();
  const fresh = services.sceneReads?.read({ force: true, options: { pid } });
  const scene =
    (fresh && (await settleWithin(fresh, FRESH_MS))) ?? services.sceneReads?.peek(WHILE_TYPED);
  const read = scene?.available && scene.granted ? scene : null;
  services.lastScreenRead = () => read; // an older one would put marks where another app's controls were
  if (!read) return () => "";
  return (resizeScale) =>
    formatLedger(buildLedger(read, { display, resizeScale, cursor }), { said: words });
}
