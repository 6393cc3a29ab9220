import { expect, test, vi } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { DictationLearner } from "../dictation-learner.ts";
import { registerDictationLearnerIpc } from "./dictation-learner.ts";

test("Settings changes what was learned, each change is saved, and no other page can", async () => {
  const channels = createTestChannels();
  const learner = new DictationLearner();
  const saveLearnerState = vi.fn(() => true);
  registerDictationLearnerIpc({
    channels: channels.registry,
    fromTrustedFrame: channels.fromTrustedFrame,
    learner,
    saveLearnerState,
  });
  const ask = (...asked: Parameters<typeof channels.ask>) => channels.ask(...asked);
  const snippet = { trigger: "__proto__", expansion: "x" };

  expect(await channels.as("overlay").ask("dictation:add-vocab", { term: "A" })).toEqual({
    ok: false,
  });
  expect(await ask("dictation:add-vocab")).toEqual({ ok: false, error: "term required" });
  expect(await ask("dictation:add-snippet", { trigger: "x" })).toEqual({
    ok: false,
    error: "trigger and expansion required",
  });
  expect(await ask("dictation:remove-vocab", { term: "Priya" })).toEqual({ ok: false });
  expect(saveLearnerState).not.toHaveBeenCalled();

  expect(await ask("dictation:add-vocab", { term: "Priya" })).toEqual({ ok: true });
  expect(await ask("dictation:add-snippet", snippet)).toEqual({ ok: true });
  expect(saveLearnerState).toHaveBeenCalledTimes(2);
  expect(await ask("dictation:vocabulary")).toEqual({ ok: true, terms: ["Priya"] });
  expect(JSON.stringify(await ask("dictation:snippets"))).toBe(
    '{"ok":true,"snippets":{"__proto__":"x"}}',
  );
  saveLearnerState.mockReturnValueOnce(false); // the disk is full
  expect(await ask("dictation:remove-vocab", { term: "Priya" })).toEqual({
    ok: true,
    unsaved: true,
  });
  expect(await ask("dictation:remove-snippet", snippet)).toEqual({ ok: true });
  expect(learner.toJSON()).toEqual({ learned: [], corrections: {}, snippets: {} });
});
