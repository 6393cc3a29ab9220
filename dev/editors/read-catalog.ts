/**
 * NAME     read-catalog: prints what the app reads of a Final Cut Pro and its user's folders
 * SCOPE    `node dist/dev/editors/read-catalog.js`, after a build. Reads a small install of its own making.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { readLoops } from "#main/editing/catalog/final-cut/loop-packs.ts";
import { readLuts } from "#main/editing/catalog/final-cut/luts.ts";
import { readAudioUnits, readFxPlug } from "#main/editing/catalog/final-cut/plug-ins.ts";
import { readPresets } from "#main/editing/catalog/final-cut/presets.ts";
import { readMotionTemplate } from "#main/editing/catalog/motion-template/index.ts";
import { createFinalCutFiles, USER_TITLE } from "./final-cut-files.ts";

const folder = mkdtempSync(join(tmpdir(), "ottervale-catalog-"));
try {
  const { home, auRoots, apps } = createFinalCutFiles(folder);
  const tools = { apps };
  console.log("Plug-ins:", await readFxPlug(tools));
  console.log("Audio units:", await readAudioUnits(tools, { home, auRoots }));
  console.log("LUTs:", await readLuts({ home }));
  console.log("Presets:", await readPresets({ home }));
  console.log(
    "Loops:",
    JSON.stringify(await readLoops({ home, loopRoots: [`${home}/Library/Audio/Apple Loops`] })),
  );
  const template = readMotionTemplate(join(home, USER_TITLE), { home });
  if (!template.ok) throw new Error(template.reason);
  console.log(template.uid, template.parsed.scene, template.parsed.fonts);
  console.table(
    template.parsed.params.map(({ name, key, seen, why, channel }) => ({
      name,
      key,
      seen: seen ?? why,
      default: channel.default,
      choices: channel.choices?.join(", "),
    })),
  );
} finally {
  rmSync(folder, { recursive: true, force: true });
}
