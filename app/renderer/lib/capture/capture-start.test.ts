import { expect, test } from "vitest";
import { createFace } from "../words/platform-face.ts";
import { createCaptureToggle, lateLine, LINES, START_GRACE_MS } from "./capture-start.ts";

/** A microphone that opens when the test says so, and a main process that takes notes as asked. */
function createRoom() {
  const room = { now: 0, listening: false, refuses: false, log: [] as string[] };
  let open = (_active = true) => {};
  const capture = createCaptureToggle({
    startGraph: () => new Promise((done) => (open = (active = true) => done({ active }))),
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
    open: (active?: boolean) => open(active),
  });
}

test.each([
  { name: "in time", after: START_GRACE_MS, result: "started", log: ["asked true"] },
  { name: "too late", after: START_GRACE_MS + 1, result: "late", log: [LINES.late, "closed"] },
  { name: "with no source", after: 0, opens: false, result: "failed", log: [] },
  { name: "refused", after: 0, refuses: true, result: "failed", log: ["asked true", "closed"] },
])("a start that opens $name: $result", async ({ after, opens, refuses = false, result, log }) => {
  const room = createRoom();
  room.refuses = refuses;
  const started = room.toggle();
  room.now = after;
  room.open(opens);
  expect([await started, room.log]).toEqual([result, log]);
});

test("a start that the user takes back records nothing, and says so once", async () => {
  const room = createRoom();
  const started = room.toggle();
  expect([await room.toggle(), await room.toggle()]).toEqual(["cancelled", "cancelled"]);
  room.open();
  expect([await started, room.log]).toEqual(["cancelled", [LINES.cancelled, "closed"]]);
});

test("notes that the main process began during the wait keep their sound", async () => {
  const room = createRoom();
  const started = room.toggle();
  await room.toggle();
  room.listening = true; // an offer was accepted
  room.now = START_GRACE_MS + 1;
  room.open();
  expect([await started, room.log]).toEqual(["started", [LINES.cancelled]]);
  expect([await room.toggle(), room.log.slice(1)]).toEqual(["stopped", ["closed", "asked false"]]);
});

test("Windows never says that the system asked first", () => {
  expect(lateLine(createFace("windows"))).toBe(LINES.cancelled);
});
