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
    "停止录音。",
    "रिकॉर्डिंग बंद करो।",
  ],
};

async function heard(words: string, isRecording: boolean) {
  const commands: string[] = [];
  const notetaker = standInNotetaker({
    isRecording: () => isRecording,
    notesByVoice: (command) => void commands.push(command),
  });
  const clock = createTestClock();
  // The small model rightly says that something is to be done.
  const rig = createRoutingRig({ clock, neighbours: { notetaker }, check: "DO" });
  await Promise.race([rig.hear(words), clock.advance(3000)]);
  return commands;
}

test.each(COMMANDS.start)("“%s” begins the notes", async (words) => {
  expect(await heard(words, false)).toEqual(["start"]);
});
test.each(COMMANDS.stop)("“%s” ends the notes", async (words) => {
  expect(await heard(words, true)).toEqual(["stop"]);
});
test.each(["Öffne meine Notizen.", "Lies meine Notizen vor.", "Où sont mes notes ?"])(
  "“%s” is about notes that exist",
  async (words) => {
    expect(await heard(words, false)).toEqual([]);
  },
);
