import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { launchApp } from "#dev/shell/launch.ts";

const data = mkdtempSync(join(tmpdir(), "ottervale-damaged-"));
const folder = join(data, "Ottervale");
afterAll(() => rmSync(data, { recursive: true, force: true, maxRetries: 5 }));

test("an app whose files were damaged starts, says so and keeps them", async () => {
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, "settings.json"), '{"moxelSkin":"cor');
  writeFileSync(join(folder, "vault.json"), "{ torn");
  const app = await launchApp({ data });
  const words = "document.querySelector('#notice:not([hidden]) p')?.textContent";
  const said = await app.waitFor("index.html", words);
  expect(said).toMatch(
    /^Your settings file was damaged.* Your saved sign-ins and secrets can’t be read/,
  );
  const [kept = ""] = readdirSync(folder).filter((name) => name.includes(".corrupt-"));
  expect(readFileSync(join(folder, kept), "utf8")).toBe('{"moxelSkin":"cor');
  expect(readFileSync(join(folder, "vault.json"), "utf8")).toBe("{ torn");
  await app.quit();
});
