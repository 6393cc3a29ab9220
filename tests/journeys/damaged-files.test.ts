import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { launchApp } from "#dev/shell/launch.ts";

const runs: string[] = [];
afterAll(() => {
  for (const data of runs) rmSync(data, { recursive: true, force: true, maxRetries: 5 });
});
function dataFolder(): { data: string; folder: string } {
  const data = mkdtempSync(join(tmpdir(), "ottervale-damaged-"));
  runs.push(data);
  const folder = join(data, "Ottervale");
  mkdirSync(folder);
  return { data, folder };
}
const NOTICE = "document.querySelector('#notice:not([hidden]) p')?.textContent";

test("an app whose files were damaged starts, says so and keeps them", async () => {
  const { data, folder } = dataFolder();
  writeFileSync(join(folder, "settings.json"), '{"moxelSkin":"cor');
  writeFileSync(join(folder, "vault.json"), "{ torn");
  const app = await launchApp({ data });
  const said = await app.waitFor("index.html", NOTICE);
  expect(said).toMatch(
    /^Your settings file was damaged.* Your saved sign-ins and secrets can’t be read/,
  );
  const [kept = ""] = readdirSync(folder).filter((name) => name.includes(".corrupt-"));
  expect(readFileSync(join(folder, kept), "utf8")).toBe('{"moxelSkin":"cor');
  expect(readFileSync(join(folder, "vault.json"), "utf8")).toBe("{ torn");
  await app.quit();
});

test("settings that can't be read are left alone, and the user hears why nothing is kept", async () => {
  const { data, folder } = dataFolder();
  mkdirSync(join(folder, "settings.json")); // there, and not to be read as a file
  const app = await launchApp({ data });
  expect(await app.waitFor("index.html", NOTICE)).toMatch(/^Your settings can’t be read right now/);
  const answer = await app.evaluate("index.html", 'ov.settingsSet({ moxelSkin: "coral" })');
  expect(answer).toMatchObject({ moxelSkin: "turquoise" });
  await app.quit();
});
