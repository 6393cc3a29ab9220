import { expect, test, vi } from "vitest";
import { asked } from "#dev/test-kit/question.ts";
import { createRegionAsk } from "./region-ask.ts";

test("a marked area interrupts no question that the user has begun meanwhile, and goes with it", async () => {
  let isTalking = true;
  const question = asked();
  const talk = {
    turn: { talkTurnGen: 3 },
    engine: { pinRegion: vi.fn() },
    bargeInNewTurn: vi.fn(() => question),
    openTurn: vi.fn(),
    armTurn: vi.fn(),
    holdThinking: vi.fn(),
    answerTurn: vi.fn(async () => null),
  };
  const core = { send: vi.fn() };
  const regionAsk = createRegionAsk(
    core as never,
    () => talk as never,
    () => isTalking,
    () => "de",
  );
  const markedIn = regionAsk.turn();
  regionAsk.pin("picture", { x: 1, y: 2, w: 30, h: 40 });
  await regionAsk.ask(markedIn);
  expect([talk.engine.pinRegion, talk.bargeInNewTurn].map((it) => it.mock.calls.length)).toEqual([
    1, 0,
  ]);
  isTalking = false;
  talk.turn.talkTurnGen += 1; // the keys went down and up again before the picture came
  await regionAsk.ask(markedIn);
  expect(talk.bargeInNewTurn).not.toHaveBeenCalled();
  await regionAsk.ask(regionAsk.turn());
  expect(talk.answerTurn).toHaveBeenCalledOnce();
  expect(talk.armTurn).toHaveBeenCalledWith(question, "de");
});
