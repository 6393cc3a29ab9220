/**
 * NAME     dictation: screenshots of a minute of dictation
 * PURPOSE  For checking a change to the engine or an inserter by eye.
 * SCOPE    node dist/dev/previews/speech/dictation.js FOLDER [mac or windows], after a build.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { espeak } from "#dev/test-kit/spoken.ts";
import { dictateMinute, NOTES, recordMinute } from "./dictated-minute.ts";
import { bootOnDesktop } from "../on-desktop.ts";

const [folder = "sheets", system] = process.argv.slice(2);
mkdirSync(folder, { recursive: true });
const recording = recordMinute(espeak);
const { desktop, screen, end } = await bootOnDesktop("evening", system);
let pictures = 0;
const ms = await dictateMinute({
  desktop,
  typist: screen.textInput,
  recording,
  async look(moment) {
    const file = join(folder, `dictation-${++pictures}-${moment}.png`);
    const picture = (await screen.captureScreenshot()) ?? "";
    writeFileSync(file, Buffer.from(picture.slice(picture.indexOf(",") + 1), "base64"));
    console.log(file);
  },
});
console.log(
  `After ${Math.round(ms / 1000)} s of speech:\n${desktop.focusedField(NOTES)?.text.value}`,
);
await end();
