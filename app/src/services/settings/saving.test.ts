/*
 * Starts a helper program in its own process, cuts its saves short with a kill or a file size
 * limit, then reads the folder back from this process. The helper prints a JSON line per round,
 * and these reports decide which values the files may hold. Both tests read back through a new
 * store and vault, so they see what reached the disk.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { readdirSync } from "node:fs";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { buildChild } from "#dev/test-kit/run-child.ts";
import { testSettingsDeps, testVaultDeps } from "#dev/test-kit/settings.ts";
import { OttervaleVault } from "#main/services/security/vault.ts";
import { createSettingsStore } from "./store.ts";

const folder = testFolder();
const program = () => buildChild("dev/test-kit/saving-child.ts", folder());

interface Round {
  round: number;
  error?: string;
  kept: boolean;
}

/** Collects the child's reports until it exits. Kills it during the round after `killAfter`. */
async function roundsOf(child: ChildProcess, killAfter = Infinity): Promise<Round[]> {
  const told: Round[] = [];
  if (!child.stdout) throw new Error("it tells nothing");
  for await (const line of createInterface(child.stdout)) {
    told.push(JSON.parse(line));
    // Equality makes this fire once. The random delay of up to 8 ms moves the kill to different
    // points of the saving.
    if (told.length === killAfter) setTimeout(() => child.kill("SIGKILL"), Math.random() * 8);
  }
  // An exit that has already happened sends no second event, so waiting for it would hang. A
  // killed child has only signalCode set.
  if (child.exitCode === null && child.signalCode === null) await once(child, "exit");
  return told;
}

function whatIsThere() {
  const settings = createSettingsStore(testSettingsDeps(folder())).getSettings();
  const vault = new OttervaleVault(testVaultDeps(), folder("user-data", "vault.json"));
  const secret = vault.get("round");
  return { settings, secret: secret.ok ? Number(secret.value) : secret.reason };
}

test("loses at most the save in progress when killed at random", async () => {
  const child = await program();
  let last = 0;
  let saves = 0;
  for (let life = 0; life < 8; life++) {
    // If the last report was 12, the files may hold 12 or 13. The next life then starts at 14, so
    // a leftover cannot pass for a new save.
    const told = await roundsOf(
      spawn("node", [child, folder(), String(last + 1)]),
      12 + (life % 4),
    );
    const done = told.at(-1)?.round ?? Number.NaN;
    const { settings, secret } = whatIsThere();
    expect(settings).not.toHaveProperty("_corrupt");
    for (const found of [settings.windowW, Number(settings.userName), secret]) {
      expect([done, done + 1]).toContain(found);
    }
    saves += told.length * 3;
    last = done + 1;
  }
  // Kill limits of 12 to 15, each used twice, give at least 108 rounds or 324 saves unless a child
  // stops early.
  expect(saves).toBeGreaterThan(250);
  const files = readdirSync(folder("user-data"), { recursive: true, encoding: "utf8" });
  expect(files.filter((name) => name.includes(".corrupt-"))).toEqual([]);
});

test("keeps the old file and reports an error when the disk takes only part of a write", async () => {
  const child = await program();
  // Rounds of one, two and three times 150 kB against files of at most some 500 kB.
  const script = `ulimit -f ${process.platform === "linux" ? 1000 : 500}; exec node "$@"`;
  // The second sh fills $0, so "$@" begins with the program. Node replaces the shell and inherits
  // its limit.
  const told = await roundsOf(
    spawn("sh", ["-c", script, "sh", child, folder(), "0", "2", "25000"]),
  );
  const [small, , big] = told;
  expect(small).toEqual({ round: 0, kept: true });
  expect(big).toMatchObject({ error: expect.stringContaining("EFBIG"), kept: false });
  const { settings, secret } = whatIsThere();
  expect(settings.vocabulary.length).toBeGreaterThan(100_000);
  expect(settings).not.toHaveProperty("_corrupt");
  expect(typeof secret).toBe("number");
  const left = readdirSync(join(folder("user-data"), "accounts", "a".repeat(32)));
  expect(left).toEqual(["profile.json"]);
});
