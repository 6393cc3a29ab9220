import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { beforeAll, describe, expect, test } from "vitest";
import { CALL_TEXTS } from "#dev/desktop/apps/call.ts";
import { type AtDesk, sitDown } from "#dev/driver/at-desk.ts";
import type { RunningApp } from "#dev/driver/launch.ts";
import { synthesize, VOICE_RATE } from "#dev/gateway/voice.ts";
import { toWav } from "#main/audio/pcm.ts";
import { resamplePcm16 } from "#main/audio/resample.ts";
import { pressInLaunched } from "./at-card.ts";
import { beginJourney, picture } from "./journey.ts";

const PATIENCE_MS = 60_000;
const SAID = "We agreed to ship the new release on Friday.";
const RATE = 16_000;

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
    const untilPage = (code: string) => app.waitFor("index.html", code, PATIENCE_MS);
    const untilCard = (words: string) =>
      app.waitFor("overlay.html", `document.body.innerText.includes("${words}")`, PATIENCE_MS);
    const isCapturing = () => inPage("ov.captureState().then(({ active }) => active)");

    beforeAll(async () => {
      gateway.speech.expect(SAID);
      const calendar = join(newFolder(), "calendar.json");
      const [startDate, endDate] = [-5, 40].map((minutes) =>
        new Date(Date.now() + 60_000 * minutes).toISOString(),
      );
      const attendees = [{ name: "Ana Lima", accepted: true }, { name: "Jonas Weber" }];
      writeFileSync(
        calendar,
        JSON.stringify([{ title: "Release planning", startDate, endDate, attendees }]),
      );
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
      const voice = resamplePcm16(await synthesize(SAID), VOICE_RATE, RATE);
      writeFileSync(
        app.systemSound,
        toWav(Buffer.concat([Buffer.alloc(6 * RATE), voice, Buffer.alloc(4 * RATE)])),
      );
      await hands.clickOn("Join now");
      await untilCard("Take notes on this call?");
      await untilCard(line);
      await app.look(picture(`call-offer-${platform}`));
      expect(await isCapturing()).toBe(false);

      await app.desktop.call("change", CALL_TEXTS.monitor, "Ana Lima is speaking");
      await app.desktop.call("change", CALL_TEXTS.caption, SAID);
      await pressInLaunched(app, "nt-offer-start");
      await untilCard("Let everyone know you’re taking notes");
      await app.look(picture(`call-notes-${platform}`));
      expect(
        await untilPage("turns.length > 0 && turns.map(({ speaker, text }) => [speaker, text])"),
      ).toEqual([["Ana Lima", SAID]]);

      await hands.clickOn("Leave");
      await hands.see("Join now");
      await pause(1000); // the app hears of it
      await app.skipTime(19_000);
      expect(await isCapturing()).toBe(true);
      await app.skipTime(3000);
      expect(await untilPage("ends.length > 0 && ends")).toEqual(["call-ended"]);
      expect(await isCapturing()).toBe(false);
    });
  },
);
