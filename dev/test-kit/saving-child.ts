/**
 * NAME     saving-child: repeatedly saves settings, a profile and a secret, and reports each save
 * PURPOSE  Durability tests kill it, or run it with a file size limit.
 * SCOPE    `node child.mjs FOLDER FIRST [LAST WORD_COUNT]`. Prints one JSON line per round.
 */
import { writeSync } from "node:fs";
import { join } from "node:path";
import { OttervaleVault } from "#main/services/security/vault.ts";
import { createSettingsStore } from "#main/services/settings/store.ts";
import { testSettingsDeps, testVaultDeps } from "./settings.ts";

const [, , folder = "", first = "0", last = "Infinity", words = "2000"] = process.argv;
const deps = testSettingsDeps(folder);
const settings = createSettingsStore(deps);
const vault = new OttervaleVault(testVaultDeps(), join(deps.userData, "vault.json"));
settings.useAccountNamespace("a".repeat(32));
for (let round = Number(first); round <= Number(last); round++) {
  const vocabulary = "moxel ".repeat(Number(words) * (1 + (round % 3)));
  const saved = settings.setSettings({ windowW: round, userName: String(round), vocabulary });
  const kept = vault.put("round", String(round) + " ".repeat(vocabulary.length));
  writeSync(1, `${JSON.stringify({ round, error: saved._writeError, kept: kept.ok })}\n`);
}
