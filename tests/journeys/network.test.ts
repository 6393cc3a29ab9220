import { afterAll, beforeAll, expect, test } from "vitest";
import { launchApp, type RunningApp } from "#dev/driver/launch.ts";
import { ORIGINS } from "#main/services/gateway/config.ts";

let app: RunningApp;
beforeAll(async () => {
  app = await launchApp();
});
afterAll(() => app.quit());

/**
 * Makes every kind of request that a page can. The shell records each URL that the app allows,
 * without fetching it.
 */
async function ask(origin: string): Promise<unknown> {
  return app.evaluateInBlank(
    `(() => {
      const element = (tag, attributes) => new Promise((done) => {
        const made = Object.assign(document.createElement(tag), attributes);
        made.onload = () => done("got");
        made.onerror = () => done("nothing");
        document.head.append(made);
      });
      return Promise.all([
        fetch("${origin}/fetch", { mode: "no-cors" }).then(() => "got", () => "nothing"),
        element("img", { src: "${origin}/img" }),
        element("script", { src: "${origin}/script" }),
        element("link", { rel: "stylesheet", href: "${origin}/style" }),
      ]);
    })()`,
  );
}

test("blocks every kind of request from a page to an address that is not allowed", async () => {
  const listed = ORIGINS.production.api;
  expect(await ask("https://elsewhere.example")).toEqual(Array(4).fill("nothing"));
  await ask(listed);
  const passed = () => new Set([...app.output().matchAll(/refused (\S+),/g)].map(([, url]) => url));
  const ways = ["fetch", "img", "script", "style"];
  await expect.poll(passed).toEqual(new Set(ways.map((way) => `${listed}/${way}`)));
});
