import { join } from "node:path";
import sharp from "sharp";
import { beforeAll, expect, test } from "vitest";
import type { RunningApp } from "#dev/driver/launch.ts";
import { beginJourney, openPanelBox, picture, SOMEBODY } from "./journey.ts";

// The user asks about a chart in the taskbar panel.
const QUESTION = "How do I share this chart?";
const ANSWER = "To send this, press Share.";
const PATIENT_MS = 60_000;

const { gateway, launchSignedIn, newFolder } = await beginJourney({ paceMs: 40 });
let app: RunningApp;
beforeAll(async () => {
  app = await launchSignedIn({ platform: "win32", scene: "charts" });
});

/** Records the audio that the page receives, and how the line ended. */
const LISTEN = `
  window.sound = [];
  ov.on("moxel:tts:audio-chunk", ({ mp3 }) => sound.push(mp3));
  ov.on("moxel:tts:done", (done) => (window.said = done));
  ov.settingsSet({ tts: { provider: "managed", rate: 0.5 } })`;
/**
 * True once the ring is fully drawn and has stopped changing. Leaves a copy of the ink on the page, because the scene can
 * end before a slow screenshot is taken.
 */
const INK_STANDS = `(async () => {
  if (!document.querySelector(".moxel-mark")) return false;
  const ink = document.querySelector(".moxel-overlay-svg");
  if (ink.getAnimations({ subtree: true }).some(({ playState }) => playState === "running")) return false;
  const copy = ink.cloneNode(true);
  for (const part of copy.querySelectorAll("*")) part.style.animation = "none";
  document.body.append(copy);
  return true;
})()`;

test("the answer to a question in the panel is drawn around the button that it is about", async () => {
  await app.evaluate("index.html", LISTEN);
  await openPanelBox(app);
  await app.type(QUESTION);
  await app.look(picture("panel-question-asked"));
  await app.press("Enter");

  await app.waitFor("overlay.html", INK_STANDS);
  const seen = picture("panel-question") ?? join(newFolder(), "panel-question.png");
  await app.look(seen);
  const ink = await inkOn(seen);
  const share = await app.desktop.call("find", "Share");
  if (!share) throw new Error("Nobody sees Share");
  // The ring is clean ink: near white on this dark pane, like the button's own words.
  expect(ink(share.at, 12, isNearWhite) - ink(share.at, 0, isNearWhite)).toBeGreaterThan(200);
  const words = await app.desktop.call("words");
  expect(words.filter(({ at }) => ink(at) > 0)).toEqual([]); // ink never covers text
});

test("the answer is spoken word for word", async ({ skip }) => {
  const { canSpeak, canHear } = gateway.speech;
  skip(!canSpeak || !canHear, "espeak-ng or pocketsphinx is not installed");
  expect(await app.waitFor("index.html", "window.said")).toEqual({ ok: true });
  const samples = await app.evaluate("index.html", DECODE);
  gateway.speech.expect(ANSWER);
  const pcm = Buffer.from(String(samples), "base64");
  expect(await gateway.speech.hear(pcm, AbortSignal.timeout(PATIENT_MS))).toBe(ANSWER);
});

test("a question that finds the session ended comes back once its user has signed in again", async () => {
  gateway.faults.arrange({ route: "/v1/chat", refuse: "token_expired" });
  gateway.faults.arrange({ route: "/v1/auth/refresh", refuse: "session_revoked" });
  await askPanel("Who made this chart?");
  await app.waitFor("index.html", "ov.authStatus().then(({ signedIn }) => !signedIn)");
  await app.look(picture("panel-question-session-ended"));
  expect(await app.evaluate("panel.html", "field.value")).toBe("");
  await signInAgain();
  await app.waitFor("panel.html", "field.value === 'Who made this chart? '");
});

test("so do an unanswered question and one that waits behind it", async () => {
  gateway.faults.arrange({ route: "/v1/chat", after: 0, how: "stall" });
  await app.evaluate("index.html", "ov.on('answer:start', () => (window.isAsked = true)), 0");
  await askPanel("How old is it?"); // in place of the question that has come back
  await app.waitFor("index.html", "window.isAsked");
  await askPanel("Is it right?");
  gateway.faults.arrange({ route: "/v1/usage", refuse: "token_expired" });
  gateway.faults.arrange({ route: "/v1/auth/refresh", refuse: "session_revoked" });
  await app.evaluate("index.html", "ov.authUsage()");
  await signInAgain();
  await app.waitFor("panel.html", "field.value === 'How old is it? Is it right? '");
});

async function askPanel(question: string): Promise<void> {
  await openPanelBox(app);
  await app.type(question);
  await app.press("Enter");
}

async function signInAgain(): Promise<void> {
  await app.evaluate("index.html", `ov.authEmailStart("${SOMEBODY}")`);
  const { code } = gateway.accounts.mails.at(-1) ?? expect.fail("no mail");
  await app.evaluate("index.html", `ov.authEmailVerify("${SOMEBODY}", "${code}")`);
}

/** Decodes the audio that the page received. */
const DECODE = `(async () => {
  const bytes = await new Blob(sound).arrayBuffer();
  const decoded = await new OfflineAudioContext(1, 1, 16000).decodeAudioData(bytes);
  const samples = Int16Array.from(decoded.getChannelData(0), (it) => it * 32767);
  let text = "";
  for (const byte of new Uint8Array(samples.buffer)) text += String.fromCharCode(byte);
  return btoa(text);
})()`;

/** Counts the ink pixels in or around an area of the screen, given in points. */
async function inkOn(file: string) {
  const { data, info } = await sharp(file)
    .removeAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true });
  return ({ x, y, width, height }: Area, around = 0, isInk = isCoral): number => {
    const k = 2; // the display's scale
    const [left, right] = [(x - around) * k, (x + width + around) * k].map(Math.round);
    const [top, bottom] = [(y - around) * k, (y + height + around) * k].map(Math.round);
    let count = 0;
    for (let row = top ?? 0; row < (bottom ?? 0); row++)
      for (let column = left ?? 0; column < (right ?? 0); column++) {
        const at = (row * info.width + column) * 3;
        const [r = 0, g = 0, b = 0] = data.subarray(at, at + 3);
        if (isInk(r, g, b)) count++;
      }
    return count;
  };
}
interface Area {
  x: number;
  y: number;
  width: number;
  height: number;
}

function isCoral(r: number, g: number, b: number): boolean {
  return r > 230 && Math.abs(g - 122) < 30 && Math.abs(b - 99) < 30;
}

function isNearWhite(r: number, g: number, b: number): boolean {
  return Math.min(r, g, b) > 230;
}
