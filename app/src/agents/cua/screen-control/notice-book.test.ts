import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createExecSessions } from "../exec-session/index.ts";
import { createNoticeBook } from "./notice-book.ts";

const COLUMN = { x: 1068, y: 24, w: 372, h: 876 };

test("input looks through a banner's window only while pictures show it, and never after the run", async () => {
  const clock = createTestClock();
  const sessions = createExecSessions({ clock, stopTyping: () => 0 });
  const book = createNoticeBook({ clock, sessions, languages: () => ["en-GB"] });
  const seen: number[][] = [];
  const session = sessions.startSession(
    [],
    [],
    async () => {
      book.keep([{ id: 88, cover: [COLUMN] }]);
      seen.push(book.windows());
      await clock.advance(31_000);
      seen.push(book.windows());
      book.keep([{ id: 88, cover: [COLUMN] }]);
      return { ok: true };
    },
    {},
  );
  await session?.done();
  expect([seen, book.windows(), book.current()]).toEqual([[[88], []], [], null]);
});
