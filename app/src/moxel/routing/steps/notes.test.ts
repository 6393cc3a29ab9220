import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createRoutingRig, standInNotetaker } from "#dev/test-kit/routing-rig.ts";

const COMMANDS = {
  start: [
    "Take notes.",
    "Schreib mit.",
    "Mach bitte Notizen.",
    "Prends des notes.",
    "Toma notas, por favor.",
    "Prendi appunti.",
    "Faz anotações.",
    "メモを取って。",
    "做笔记。",
    "नोट्स लो।",
  ],
  stop: [
    "Stop the recording.",
    "Stopp die Aufnahme.",
    "Hör auf mitzuschreiben.",
    "Arrête l'enregistrement.",
    "Deja de grabar, por favor.",
    "Ferma la registrazione.",
    "Para a gravação.",
    "録音を止めて。",
    "メモ取らんで下さい。", // western Japan
    "停止录音。",
    "रिकॉर्डिंग बंद करो।",
  ],
};

/** Returns what the notes were told, and what became of the turn. */
async function hear(words: string, { isRecording = false, otherWork = false } = {}) {
  const commands: string[] = [];
  const notetaker = standInNotetaker({
    isRecording: () => isRecording,
    notesByVoice: (command) => void commands.push(command),
  });
  const clock = createTestClock();
  const rig = createRoutingRig({
    clock,
    neighbours: { notetaker },
    otherWorkUnderWay: () => otherWork,
    check: "DO", // rightly: something is to be done
  });
  const [did] = await Promise.all([rig.hear(words), clock.advance(3000)]);
  return { commands, did };
}

test.each(COMMANDS.start)("“%s” begins the notes", async (words) => {
  expect((await hear(words)).commands).toEqual(["start"]);
});

test.each(COMMANDS.stop)("“%s” ends the notes", async (words) => {
  expect((await hear(words, { isRecording: true })).commands).toEqual(["stop"]);
});

test.each([
  "Öffne meine Notizen.",
  "Lies meine Notizen vor.",
  "Où sont mes notes ?",
  "Você está gravando a reunião?",
  "这个在录音吗？",
  "要录音吗？",
  "我来记笔记。",
  "メモを取ってくれてありがとう。",
])("“%s” neither begins nor ends notes", async (words) => {
  expect((await hear(words)).commands).toEqual([]);
});

test.each([
  { isRecording: true, otherWork: false, commands: ["stop"] },
  { isRecording: true, otherWork: true, commands: [] },
  { isRecording: false, otherWork: false, commands: [] },
])("“Wrap it up” ends notes that run, unless it may mean other work: %j", async (given) => {
  expect((await hear("wrap it up", given)).commands).toEqual(given.commands);
});

test.each(["End the call", "End this meeting"])(
  "while notes are taken, “%s” ends them and leaves the call",
  async (words) => {
    const { commands, did } = await hear(words, { isRecording: true });
    expect(commands).toEqual(["stop"]);
    expect(did.join()).toMatch(/end task/);
  },
);
