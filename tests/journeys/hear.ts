/**
 * NAME     hear: routes words as if the user had just said them
 * PURPOSE  The words go through the real steps of a spoken turn, without microphone and recogniser.
 * SCOPE    hear, for an app in the test's own process
 */
import type { AppHere } from "./app-here.ts";

export async function hear({ core, features }: AppHere, transcript: string): Promise<void> {
  const { talk, routing } = features;
  const heldSince = core.clock.now();
  talk.bargeInNewTurn();
  talk.openTurn();
  talk.armTurn();
  const gen = talk.turn.talkTurnGen;
  await routing.routeTurn({
    transcript,
    gen,
    heardWords: true,
    turnId: talk.turn.talkTurnId ?? "",
    isStale: () => gen !== talk.turn.talkTurnGen,
    heldSince,
    releasedAt: heldSince,
    durationMs: 1500,
    language: "en",
    logTurn: null,
  });
}
