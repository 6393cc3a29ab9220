import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { beforeAll, describe, expect, test } from "vitest";
import { CALL_TEXTS } from "#dev/desktop/apps/call.ts";
import { type AtDesk, sitDown } from "#dev/driver/at-desk.ts";
import type { RunningApp } from "#dev/driver/launch.ts";
import { toWav } from "#main/audio/pcm.ts";
import { pressInLaunched } from "./at-card.ts";
import { CALL, soundsOf } from "./call-sounds.ts";
import { beginJourney, picture } from "./journey.ts";

interface Saved {
  transcript: { channel: string; speaker: string; text: string }[];
  aiNotes: string;
}

const { gateway, launchSignedIn, newFolder } = await beginJourney({ paceMs: 0 });

const systems = [
  { platform: "darwin", line: "Release planning · Microsoft Teams" },
  { platform: "win32", line: "You joined a call in Microsoft Teams" }, // Windows has no calendar to read
] as const;

describe.runIf(gateway.speech.canSpeak && gateway.speech.canHear).each(systems)(
  "a call on $platform",
  ({ platform, line }) => {
    let app: RunningApp;
    let hands: AtDesk;
    const inPage = (code: string) => app.evaluate("index.html", code);
    const untilPage = (code: string) => app.waitFor("index.html", code);
    const untilCard = (words: string) =>
      app.waitFor("overlay.html", `document.body.innerText.includes("${words}")`);
    const isCapturing = () => inPage("ov.captureState().then(({ active }) => active)");

    beforeAll(async () => {
      for (const { text } of CALL) gateway.speech.expect(text);
      const calendar = join(newFolder(), "calendar.json");
      const times = (from: number, to: number) => ({
        startDate: new Date(Date.now() + 60_000 * from).toISOString(),
        endDate: new Date(Date.now() + 60_000 * to).toISOString(),
      });
      const attendees = [{ name: "Ana Lima", accepted: true }, { name: "Jonas Weber" }];
      const url = "https://teams.microsoft.com/l/meetup-join/1";
      const planning = { title: "Release planning", url, attendees, ...times(-5, 40) };
      // At the same time, on another site, and nearer to now.
      const other = { title: "Design review", url: "https://zoom.us/j/1", ...times(-1, 40) };
      writeFileSync(calendar, JSON.stringify([other, planning]));
      app = await launchSignedIn({
        platform,
        scene: "meeting",
        env: {
          OTTERVALE_NATIVE_AUDIO: "1",
          OTTERVALE_STT: "hosted-batch",
          OTTERVALE_CALENDAR: calendar,
        },
      });
      hands = await sitDown(app.desktop, { app });
      await untilPage("ov.onboardingFinish().then(({ ok }) => ok)");
      await inPage(`Object.assign(window, { turns: [], ends: [] });
        ov.on("speech:turn", (turn) => turns.push(turn));
        ov.on("notetaker:auto-ended", ({ reason }) => ends.push(reason)), 0`);
      await inPage(`ov.settingsSet({ nativeMicCapture: ${platform === "darwin"} })`);
      await inPage("ov.calendarRequestAccess()");
    });

    test("it is offered once, recorded with its speakers' names, and ends with the call", async () => {
      // On Windows the microphone's file starts before the computer's own sound, and an echo cannot come first.
      const { you, them } = await soundsOf(CALL, { headphones: platform === "win32" });
      writeFileSync(app.microphone, toWav(you));
      writeFileSync(app.systemSound, toWav(them));
      await hands.clickOn("Join now");
      await untilCard("Take notes on this call?");
      await untilCard(line);
      await app.look(picture(`call-offer-${platform}`));
      expect(await isCapturing()).toBe(false);
      expect(await inPage("Promise.all([ov.ntTranscriptGet(), ov.sessionList()])")).toEqual([
        [],
        [],
      ]);

      await app.desktop.call("change", CALL_TEXTS.monitor, "Ana Lima is speaking");
      await pressInLaunched(app, "nt-offer-start");
      await untilCard("Let everyone know you’re taking notes");
      await app.look(picture(`call-notes-${platform}`));
      for (const end of ["on Monday morning", "big meeting room"])
        await untilPage(`turns.some(({ text }) => text.includes(${JSON.stringify(end)}))`);

      await hands.clickOn("Leave");
      await hands.see("Join now");
      await pause(1000); // the app hears of it
      await app.skipTime(12_000);
      expect(await isCapturing()).toBe(true);
      await app.skipTime(8000);
      expect(await untilPage("ends.length > 0 && ends")).toEqual(["call-ended"]);
      expect(await isCapturing()).toBe(false);
      await pressInLaunched(app, "nt-read"); // “Open notes”
      await untilPage(`document.querySelector("#nt-summary:not([hidden])") !== null`);
    });

    test("its summary is saved with what each side said", async () => {
      const saved = await untilPage(`ov.sessionList()
        .then(([newest]) => ov.sessionLoad(newest?.id ?? ""))
        .then((it) => it?.aiNotes && it)`);
      const { transcript, aiNotes } = saved as Saved;
      for (const [channel, speaker] of Object.entries({ you: "You", them: "Ana Lima" })) {
        const ofSide = (turn: { channel: string }) => turn.channel === channel;
        const said = transcript.filter(ofSide);
        // A busy computer may join two sentences of one side, and read the first speaker's name late.
        expect(said.map(({ text }) => text).join(" ")).toBe(
          CALL.filter(ofSide)
            .map(({ text }) => text)
            .join(" "),
        );
        expect(said.at(-1)?.speaker).toBe(speaker);
      }
      expect(aiNotes).toContain("I will write the release notes by Thursday.");
      await app.photograph("index.html", picture(`call-saved-${platform}`));
    });
  },
);

test("a meeting that is on when the app starts brings its link until it is over", async () => {
  const calendar = join(newFolder(), "calendar.json");
  const at = (minutes: number) => new Date(Date.now() + 60_000 * minutes).toISOString();
  const meeting = { title: "Release planning", url: "https://meet.google.com/abc-defg-hij" };
  writeFileSync(calendar, JSON.stringify([{ ...meeting, startDate: at(-5), endDate: at(40) }]));
  const app = await launchSignedIn({
    platform: "darwin",
    env: { OTTERVALE_CALENDAR: calendar, OTTERVALE_CALENDAR_ALLOWED: "1" },
  });
  const link = `document.body.innerText.includes("Join “Release planning” on meet.google.com")`;
  await app.waitFor("index.html", link);
  writeFileSync(calendar, "[]");
  await app.skipTime(60_000);
  await app.waitFor("index.html", `!${link}`);
});
