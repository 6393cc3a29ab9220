import { afterAll, beforeAll, expect, test } from "vitest";
import type * as Launch from "#dev/shell/launch.ts";

const built = new URL("../../dist/dev/shell/launch.js", import.meta.url);
const { launchApp } = (await import(built.href)) as typeof Launch;

let app: Launch.RunningApp;

beforeAll(async () => {
  app = await launchApp({ env: { QRX_MOCK_PROVIDER: "1" } });
  await app.evaluate(
    "index.html",
    `window.heard = [];
    for (const name of ["start", "token", "done", "error"]) {
      ov.on("answer:" + name, (payload) => heard.push([name, payload]));
    }`,
  );
}, 30_000);
afterAll(() => app.quit());

const ask = (text: string) =>
  app.evaluate(
    "index.html",
    `heard.length = 0, ov.answerAsk({ feature: "ask", text: ${JSON.stringify(text)} })`,
  );
const ended = () =>
  app.waitFor("index.html", "heard.some(([name]) => name === 'done' || name === 'error') && heard");

test("a question typed in the main window is answered piece by piece, and so is the next", async () => {
  for (const question of ["Why is the sky blue?", "And at sunset?"]) {
    await ask(question);
    const heard = (await ended()) as [string, { text?: string; userMoxel?: string }][];
    expect(heard[0]).toMatchObject(["start", { feature: "ask", userMoxel: question }]);
    const pieces = heard.filter(([name]) => name === "token").map(([, { text }]) => text);
    expect(pieces.length).toBeGreaterThan(1);
    expect(heard.at(-1)).toEqual(["done", { text: pieces.join("") }]);
  }
});
