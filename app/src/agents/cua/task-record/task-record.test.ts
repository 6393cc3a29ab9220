import { expect, test } from "vitest";
import { createTestSecrets } from "#dev/test-kit/secrets.ts";
import { TaskRecord } from "./index.ts";

const FIELD = { x: 100, y: 100, w: 300, h: 40 };
const BESIDE = { x: 420, y: 120 };
const AWAY = { x: 900, y: 700 };

test("a press sends only what was written beside it, and once", () => {
  const record = new TaskRecord();
  record.wrote({ text: "Hi Ben,", pid: 1, windowId: 7, field: FIELD });
  record.wrote({ text: "milk", pid: 2, windowId: 8, field: FIELD });
  record.wrote({ text: " I’m late", pid: 1, windowId: 7, field: null }); // the focus could not be read
  const textsAt = (at: typeof AWAY, windowId = 7) =>
    record.unsentAt({ pid: 1, windowId, at }).map(({ text }) => text);
  expect(textsAt(BESIDE)).toEqual(["Hi Ben,", " I’m late"]);
  expect(textsAt(AWAY)).toEqual([" I’m late"]);
  expect(textsAt(AWAY, 9)).toEqual([]);

  record.sent(record.unsentAt({ pid: 1, windowId: 7, at: BESIDE }));
  expect(textsAt(BESIDE)).toEqual([]);
  expect(record.unsentAt({ pid: 2, windowId: 8, at: BESIDE })).toHaveLength(1);
});

test("what was typed and what the user allowed can be asked about", () => {
  const record = new TaskRecord();
  record.addPlanned(["Type “See …”"], ["Type “See you on Friday”"]);
  record.end("Click", "done");
  record.wrote({ text: "Ada", pid: 1, windowId: 7, field: FIELD });
  record.end("Click “Delete”", "refused", { isAllowed: true });
  record.end("Click “Send”", "done", { isAllowed: true });
  expect(record.deeds).toEqual(["Type “See you on Friday”", "Type “Ada”", "Click “Send”"]);
});

test("the disk gets no typed text, no answer and no secret", () => {
  const record = new TaskRecord();
  record.note("The sheet is open. The password is hunter2!, so I go on.", createTestSecrets());
  record.answer("Which folder?", "The user says: Harbour", createTestSecrets());
  record.wrote({ text: "See you on Friday", pid: 1, windowId: 7, field: FIELD });
  record.addPlanned(["Type “ada@example.org”"]);
  record.begin("Click “Send”");
  expect(JSON.stringify(record.saved())).not.toMatch(/hunter2|Harbour|Friday|ada@/u);
  expect(record.saved().log).toEqual(["Click “Send” — begun"]);
  expect(record.progress().notes[0]).toBe("Which folder? The user says: Harbour");
});

test("what was done stays done when the user changes the list", () => {
  const record = new TaskRecord();
  record.list(["Ada", "Grace", "Edsger"]);
  record.tick(1);
  record.tick(3);
  record.list(["Tom", "Edsger", "Ada"]);
  expect(record.items.done).toEqual([2, 3]);
});
