import { beforeAll, describe, expect, test } from "vitest";
import { sitDown } from "#dev/driver/at-desk.ts";
import type { RunningApp } from "#dev/driver/launch.ts";
import { pressInLaunched } from "./at-card.ts";
import { beginJourney, intoMicrophone, openPanelBox, picture } from "./journey.ts";

// The network goes away in the middle of something and comes back. Nothing that was typed or said is lost.
const SAID = "Please tell the caretaker that I am late.";

const { gateway, launchSignedIn } = await beginJourney({ paceMs: 0 });
gateway.speech.hear = async () => SAID;
const goOffline = () => gateway.faults.arrange({ route: "/v1", cut: true, times: Infinity });
const goOnline = () => gateway.faults.clear();

const untilOverlay = (app: RunningApp, words: string) =>
  app.waitFor("overlay.html", `document.body.innerText.includes("${words}")`);

describe.runIf(gateway.speech.canSpeak)("on a Mac", () => {
  let app: RunningApp;
  const inPage = (code: string) => app.evaluate("index.html", code);
  const untilPage = (code: string) => app.waitFor("index.html", code);

  beforeAll(async () => {
    const env = { OTTERVALE_NATIVE_AUDIO: "1", OTTERVALE_STT: "hosted-batch" };
    app = await launchSignedIn({ platform: "darwin", scene: "evening", env });
    await untilPage("ov.onboardingFinish().then(({ ok }) => ok)");
    await inPage(`Object.assign(window, { turns: [], notices: [] });
      ov.on("speech:turn", ({ text }) => turns.push(text));
      ov.on("notice", ({ message }) => notices.push(message)), 0`);
    await inPage("ov.settingsSet({ nativeMicCapture: true })");
  });

  test("a dictated sentence is kept, and typed at one press once the network is back", async () => {
    const hands = await sitDown(app.desktop, { app });
    const field = async () => (await app.desktop.call("readField"))?.value ?? "";
    await expect.poll(field).not.toBe("");
    goOffline();
    intoMicrophone(app, SAID);
    await hands.hold("dictation", () => untilOverlay(app, "I kept your words.").then(() => {}));
    await app.look(picture("outage-dictation"));
    expect(await field()).not.toContain(SAID);
    goOnline();
    await pressInLaunched(app, "refusal-type-kept");
    await expect.poll(field).toContain(SAID);
  });

  test("what is said in a call meanwhile reaches the notes afterwards, even if the call has ended", async () => {
    goOffline();
    intoMicrophone(app, SAID);
    await inPage("ov.listenToggle(true)");
    await untilPage(
      "notices.some((it) => it.includes('trouble reaching Ottervale. Trying again.'))",
    );
    await inPage("ov.listenToggle(false)");
    await app.skipTime(60_000);
    goOnline();
    await expect.poll(async () => (await app.skipTime(15_000), inPage("turns"))).toContain(SAID);
  });

  test("a summary that the user asks for says why it doesn't come", async () => {
    const transcript = ["Who ships it?", "I will.", "On Friday?", "By Thursday.", "Good."].map(
      (text, ts) => ({ channel: ts % 2 ? "you" : "them", speaker: "Ana", ts, text }),
    );
    await inPage(`ov.sessionSave(${JSON.stringify({ transcript })})
      .then(({ id }) => ov.speechRestore(id))`);
    await app.chooseFromMenuBar("Ottervale", "Settings…");
    // The notice about the call goes by itself. The page would then move up in the middle of a click.
    await inPage(`document.querySelector("#notice .ot-icon").click()`);
    await app.clickOn("index.html", "#tab-notes");
    await app.clickOn("index.html", "#nt-tab-summary");
    goOffline();
    await app.clickOn("index.html", "#nt-recap-now");
    await untilPage("document.body.innerText.includes('Check your connection, then try again.')");
    await app.photograph("index.html", picture("outage-summary"));
    goOnline();
  });
});

test("on Windows, a question that was not answered is back in the box", async () => {
  const app = await launchSignedIn({ platform: "win32" });
  await openPanelBox(app);
  await app.type("Why is the sky blue?");
  goOffline();
  await app.press("Enter");
  await untilOverlay(app, "Check your connection, then try again.");
  goOnline();
  await openPanelBox(app);
  await app.waitFor(
    "panel.html",
    "document.querySelector('#field').value === 'Why is the sky blue? '",
  );
  await app.look(picture("outage-question"));
  await app.press("Enter");
  await untilOverlay(app, "Air scatters");
});
