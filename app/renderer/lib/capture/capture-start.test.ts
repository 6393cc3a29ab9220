import { expect, test } from "vitest";
import { deferred } from "#main/shared/async.ts";
import { createFace } from "../words/platform-face.ts";
import {
  createCaptureToggle,
  lateLine,
  LINES,
  SLOW_START_MS,
  START_GRACE_MS,
} from "./capture-start.ts";

/** A microphone that opens when the test says so, and a main process that takes notes as asked. */
function createRoom() {
  const room = {
    now: 0,
    mayAsk: true,
    listening: false,
    refuses: false,
    isWanted: true,
    log: [] as string[],
  };
  const opening = deferred<{ active: boolean }>();
  const capture = createCaptureToggle({
    mayAsk: async () => room.mayAsk,
    async startGraph(isWanted) {
      const opened = await opening.promise;
      room.isWanted = isWanted();
      return opened;
    },
    stopGraph: async () => room.log.push("closed"),
    captureToggle: async (wanted) => {
      room.log.push(`asked ${wanted}`);
      return (room.listening = wanted && !room.refuses);
    },
    isListening: () => room.listening,
    say: (line) => room.log.push(line),
    now: () => room.now,
    face: createFace("mac"),
  });
  return Object.assign(room, {
    toggle: () => capture.toggle(),
    open: (active = true) => opening.resolve({ active }),
  });
}

test.each([
  { name: "in time", after: START_GRACE_MS, result: "started", log: ["asked true"] },
  { name: "too late", after: START_GRACE_MS + 1, result: "late", log: [LINES.late, "closed"] },
  {
    name: "slowly, with the microphone allowed before",
    after: SLOW_START_MS,
    mayAsk: false,
    result: "started",
    log: ["asked true"],
  },
  {
    name: "far too late, though nothing was asked",
    after: SLOW_START_MS + 1,
    mayAsk: false,
    result: "late",
    log: [LINES.cancelled, "closed"],
  },
  { name: "with no source", after: 0, opens: false, result: "failed", log: [] },
  { name: "refused", after: 0, refuses: true, result: "failed", log: ["asked true", "closed"] },
])(
  "a start that opens $name: $result",
  async ({ after, opens, mayAsk = true, refuses = false, result, log }) => {
    const room = createRoom();
    Object.assign(room, { mayAsk, refuses });
    const started = room.toggle();
    room.now = after;
    room.open(opens);
    expect([await started, room.log]).toEqual([result, log]);
  },
);

test("a start that the user takes back records nothing, and says so once", async () => {
  const room = createRoom();
  const started = room.toggle();
  expect([await room.toggle(), await room.toggle()]).toEqual(["cancelled", "cancelled"]);
  room.open();
  expect([await started, room.log]).toEqual(["cancelled", [LINES.cancelled, "closed"]]);
  expect(room.isWanted, "a warning that only one side is in the notes would follow").toBe(false);
});

test("notes that the main process began during the wait keep their sound", async () => {
  const room = createRoom();
  const started = room.toggle();
  await room.toggle();
  room.listening = true; // an offer was accepted
  room.now = START_GRACE_MS + 1;
  room.open();
  expect([await started, room.log, room.isWanted]).toEqual(["started", [LINES.cancelled], true]);
  expect([await room.toggle(), room.log.slice(1)]).toEqual(["stopped", ["closed", "asked false"]]);
});

test("Windows never says that the system asked first", () => {
  expect(lateLine(createFace("windows"))).toBe(LINES.cancelled);
});
