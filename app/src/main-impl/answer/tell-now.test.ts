/*
 * Checks warnNow behind a card that either does or doesn't ask for a decision: only the first adds
 * a caption, and both send the notice.
 */
import { expect, test } from "vitest";
import { warnNow } from "./tell-now.ts";

test.each([
  { name: "an open question", decision: true, captions: ["No microphone."] },
  { name: "another notice", decision: false, captions: [] },
])(
  "behind $name, a warning is told as $captions and keeps its notice",
  ({ decision, captions }) => {
    const captioned: string[] = [];
    const notices: unknown[] = [];
    warnNow("No microphone.", {
      state: { notchMode: true },
      send: (_channel: string, notice?: unknown) => void notices.push(notice),
      cards: {
        // As notchMode is true, `decision` alone settles whether the warning is held back.
        state: () => ({ card: { decision } }),
        parts: {
          withoutCard: { say: async () => false, caption: (line) => void captioned.push(line) },
        },
      },
    });
    expect(captioned).toEqual(captions);
    expect(notices).toEqual([{ message: "No microphone.", kind: "warning" }]);
  },
);
