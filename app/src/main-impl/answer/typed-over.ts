/**
 * NAME     typed-over: keeps the screen that a queued question was typed over
 * PURPOSE  The question is about the app that the user was in, even if another is in front once its turn comes.
 * SCOPE    keepTypedOver, for answer/wire.ts.
 */
import type { AskOptions } from "#main/answer/lane.ts";
import type { AskPicture } from "#main/answer/question-context.ts";
import type { Core } from "../core/contract.ts";
import { readScreenInventory } from "./screen-inventory.ts";

/** While the user stays in that app, a new look is better, and the returned function gives null. */
export function keepTypedOver(
  core: Pick<Core, "screen" | "shell" | "clock">,
  capture: () => Promise<AskPicture | null>,
  appId: string | null,
): NonNullable<AskOptions["typedOver"]> {
  const { screen } = core;
  const app = screen.lastAppPid();
  const cursor = core.shell.screen.getCursorScreenPoint();
  const picture = capture().catch(() => null);
  const scene = screen.sceneReads.read({ force: true, options: { pid: screen.appInUse() } });
  return () =>
    screen.lastAppPid() === app
      ? null
      : {
          app: appId,
          picture,
          inventory: (words, begun) => readScreenInventory(core, words, begun, { scene, cursor }),
        };
}
