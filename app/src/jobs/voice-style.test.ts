import { expect, test, vi } from "vitest";
import { deferred } from "#main/shared/async.ts";
import { createVoiceStyle, LINES, styleOutcome } from "./voice-style.ts";

test("the panel waits for the user, and a second ask opens no other", async () => {
  const learning = deferred<unknown>();
  const learnStyle = vi.fn(() => learning.promise);
  const said: string[] = [];
  const { ask, pending } = createVoiceStyle({
    learnStyle,
    parkedLine: () => null,
    say: (line, { later }) => void said.push(later ? `later: ${line}` : line),
  });
  expect(ask("How do I learn my style?")).toBe(false);
  expect(ask("Learn my style, please.")).toBe(true);
  expect(ask("learn my style")).toBe(true);
  learning.resolve({ ok: true, id: "style-1", style: {}, errors: ["a.mov: no sound"] });
  await pending();
  expect(learnStyle).toHaveBeenCalledTimes(1);
  expect(said).toEqual([LINES.pick, LINES.busy, `later: ${LINES.savedSkipped(1)}`]);
  expect(pending()).toBeNull();
});

test("says that videos can't be edited in this build", () => {
  const learnStyle = vi.fn();
  const say = vi.fn();
  const { ask } = createVoiceStyle({ learnStyle, say, parkedLine: () => "Not yet." });
  expect(ask("learn my style")).toBe(true);
  expect(say).toHaveBeenCalledWith("Not yet.", { later: false });
  expect(learnStyle).not.toHaveBeenCalled();
});

test.each([
  [{ ok: false, error: "cancelled" }, LINES.cancelled],
  [{ ok: false, error: "Sign in to Ottervale to edit a video." }, LINES.signedOut],
  [{ ok: false, code: "busy", error: "your style is already being learned" }, LINES.busy],
  [{ ok: false, error: "unavailable" }, "I couldn't learn your style from those files."],
  [{ ok: false, errors: ["a.mov:\nno sound"] }, "I couldn't learn your style: a.mov: no sound."],
  [null, "I couldn't learn your style from those files."],
])("%o is told to the user", (answer, line) => {
  expect(styleOutcome(answer).line).toBe(line);
});
