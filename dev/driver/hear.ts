/**
 * NAME     hear: routes words as if the user had just said them
 * PURPOSE  The words go through the real steps of a spoken turn, without microphone and recogniser.
 * SCOPE    hear, for an app in the caller's own process
 */
import type { Core } from "#main/main-impl/core/contract.ts";
import type { Features } from "#main/main-impl/wires.ts";

interface App {
  core: Pick<Core, "clock">;
  features: Pick<Features, "talk" | "routing">;
}

/** `speak` resolves when the user has said the words. */
export async function hear(
  { core, features }: App,
  words: string,
  speak?: () => Promise<unknown>,
): Promise<void> {
  const { talk, routing } = features;
  const heldSince = core.clock.now();
  const question = talk.bargeInNewTurn();
  talk.openTurn();
  await speak?.();
  question.words = words;
  talk.armTurn(question);
  const gen = talk.turn.talkTurnGen;
  await routing.routeTurn({
    question,
    isIncomplete: false,
    isStale: () => gen !== talk.turn.talkTurnGen,
    heldSince,
    releasedAt: core.clock.now(),
    durationMs: 1500,
    overApp: null,
    logTurn: null,
  });
}
