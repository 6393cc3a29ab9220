import { randomUUID } from "node:crypto";
import { chromium, type Browser } from "playwright";
import { afterAll, beforeAll, expect, test } from "vitest";
import { startDesktopSignIn } from "#main/services/auth/browser-sign-in.ts";
import { startGateway, type Gateway } from "./server.ts";
import { signedIn } from "./signed-in.ts";

let browser: Browser;
let gateway: Gateway;
beforeAll(async () => {
  const args = process.getuid?.() === 0 ? ["--no-sandbox"] : [];
  browser = await chromium.launch({ executablePath: "/usr/bin/chromium", args });
  gateway = await startGateway();
});
afterAll(async () => {
  await browser.close();
  await gateway.close();
});

test("a person signs in on the site, and the browser carries the code back to the app", async () => {
  const page = await browser.newPage();
  const flow = await startDesktopSignIn({
    siteOrigin: gateway.origin,
    openExternal: (address) => page.goto(address),
  });
  await page.getByLabel("Email address").fill("ann@nowhere");
  await page.getByRole("button").click();
  expect(await page.getByRole("alert").textContent()).toBe("That isn’t an email address.");
  expect((await page.locator("kbd").allTextContents()).join("")).toBe(flow.confirmCode);

  await page.getByLabel("Email address").fill("ann@ottervale.example");
  await page.getByRole("button").click();
  const mailed = gateway.accounts.mails.at(-1)?.code ?? "";
  await page.getByLabel("Code").fill(`${mailed.slice(0, 3)} ${mailed.slice(3)}`);
  await page.getByRole("button").click();

  const { code, verifier, port } = await flow.result;
  await page.getByText("You can close this tab and return to Ottervale.").waitFor();
  expect(gateway.accounts.exchange(code, verifier, port).email).toBe("ann@ottervale.example");
});

test("what he says is heard again word for word", async ({ skip }) => {
  const { canSpeak, canHear } = gateway.speech;
  skip(!canSpeak || !canHear, "espeak-ng or pocketsphinx is not installed");
  const { client } = await signedIn(gateway);
  const turn_id = randomUUID();
  const spoken = await client.stream("/v1/tts", ({ requestId }) => ({
    request_id: requestId,
    text: "How do I share this chart?",
    feature: "talk-tts",
    turn_id,
  }));
  expect(spoken.headers.get("content-type")).toBe("audio/mpeg");
  const mp3 = Buffer.from(await spoken.arrayBuffer()).toString("base64");

  // Decoded as a page would play it, at the rate of the app's microphone.
  const page = await browser.newPage();
  const samples = await page.evaluate(async (sound) => {
    const bytes = Uint8Array.from(atob(sound), (it) => it.charCodeAt(0));
    const decoded = await new OfflineAudioContext(1, 1, 16_000).decodeAudioData(bytes.buffer);
    return Array.from(decoded.getChannelData(0), (it) => Math.round(it * 32_767));
  }, mp3);
  const heard = await client.send("/v1/transcribe", {
    body: wavOf(samples),
    contentType: "audio/wav",
    query: ({ requestId }) => ({ request_id: requestId, feature: "talk-stt", turn_id }),
  });
  expect(heard).toMatchObject({ text: "How do I share this chart?", language: "en" });
});

/** 16 kHz, mono, 16 bits. */
function wavOf(samples: number[]): Uint8Array<ArrayBuffer> {
  const sound = Buffer.from(Int16Array.from(samples).buffer);
  const head = Buffer.alloc(44);
  head.write("RIFF", 0, "latin1");
  head.writeUInt32LE(36 + sound.length, 4);
  head.write("WAVEfmt ", 8, "latin1");
  head.writeUInt32LE(16, 16);
  head.writeUInt16LE(1, 20);
  head.writeUInt16LE(1, 22);
  head.writeUInt32LE(16_000, 24);
  head.writeUInt32LE(32_000, 28);
  head.writeUInt16LE(2, 32);
  head.writeUInt16LE(16, 34);
  head.write("data", 36, "latin1");
  head.writeUInt32LE(sound.length, 40);
  return Uint8Array.from(Buffer.concat([head, sound]));
}
