import { randomUUID } from "node:crypto";
import { once } from "node:events";
import { chromium, type Browser } from "playwright";
import { afterAll, beforeAll, expect, test } from "vitest";
import { WebSocket } from "ws";
import { findChromium } from "#dev/shell/browser.ts";
import { startDesktopSignIn } from "#main/services/auth/browser-sign-in.ts";
import type { GatewayClient } from "#main/services/gateway/client.ts";
import { Fields } from "./exchange.ts";
import { startGateway, type Gateway } from "./server.ts";
import { signedIn } from "./signed-in.ts";

let browser: Browser;
let gateway: Gateway;
beforeAll(async () => {
  browser = await chromium.launch({ executablePath: findChromium() ?? "" });
  gateway = await startGateway();
});
afterAll(async () => {
  await browser.close();
  await gateway.close();
});

test("a user signs in on the site, and the browser returns the code to the app", async () => {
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

/** Synthesises a question, decodes it as a page would, and resamples it to the microphone's rate. */
async function spoken(client: GatewayClient, turn_id: string, rate: number): Promise<Buffer> {
  const line = await client.stream("/v1/tts", ({ requestId }) => ({
    request_id: requestId,
    text: QUESTION,
    feature: "talk-tts",
    turn_id,
  }));
  const mp3 = Buffer.from(await line.arrayBuffer()).toString("base64");
  const page = await browser.newPage();
  const decode = async ({ sound, to }: { sound: string; to: number }) => {
    const bytes = Uint8Array.from(atob(sound), (it) => it.charCodeAt(0));
    const decoded = await new OfflineAudioContext(1, 1, to).decodeAudioData(bytes.buffer);
    return Array.from(decoded.getChannelData(0), (it) => Math.round(it * 32_767));
  };
  return Buffer.from(Int16Array.from(await page.evaluate(decode, { sound: mp3, to: rate })).buffer);
}

const QUESTION = "How do I share this chart?";

test("synthesised speech is transcribed word for word", async ({ skip }) => {
  const { canSpeak, canHear } = gateway.speech;
  skip(!canSpeak || !canHear, "espeak-ng or pocketsphinx is not installed");
  const { client } = await signedIn(gateway);
  const turn_id = randomUUID();
  const heard = await client.send("/v1/transcribe", {
    body: wavOf(await spoken(client, turn_id, 16_000)),
    contentType: "audio/wav",
    query: ({ requestId }) => ({ request_id: requestId, feature: "talk-stt", turn_id }),
  });
  expect(heard).toMatchObject({ text: QUESTION, language: "en" });
});

test("a minted token opens live speech, a made-up one does not", async ({ skip }) => {
  const { canSpeak, canHear } = gateway.speech;
  skip(!canSpeak || !canHear, "espeak-ng or pocketsphinx is not installed");
  const { client } = await signedIn(gateway);
  const turn_id = randomUUID();
  const sound = await spoken(client, turn_id, 24_000);
  const mint = { op: "mint", purpose: "talk", turn_id, session_id: null };
  const minted = new Fields(await client.post("/v1/voice-token", mint));
  const open = (token: string): WebSocket =>
    new WebSocket(`${minted.text("url")}?sample_rate=24000&access_token=${token}`);

  const [refusal] = await once(open("made-up"), "error");
  expect(String(refusal)).toContain("401");

  const socket = open(minted.text("token"));
  const messages: unknown[] = [];
  const ended = new Promise<void>((done) => {
    socket.on("message", (data: Buffer) => {
      const message = new Fields(JSON.parse(data.toString()));
      messages.push([message.get("type"), message.get("transcript")]);
      if (message.get("type") === "turn.end") done();
    });
  });
  await once(socket, "open");
  // 40 ms per frame. Nothing follows the last one, as when the key is released.
  for (let at = 0; at < sound.length; at += 1920) socket.send(sound.subarray(at, at + 1920));
  await ended;
  socket.close();
  expect(messages).toEqual([
    ["connected", undefined],
    ["turn.start", undefined],
    ["turn.update", QUESTION],
    ["turn.end", QUESTION],
  ]);
});

/** 16 kHz, mono, 16 bits. */
function wavOf(sound: Buffer): Uint8Array<ArrayBuffer> {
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
