/**
 * NAME     studio-choices: lays a preset and the brand kit on an edit, and prints what the Studio holds back
 * SCOPE    node dist/dev/previews/video/studio-choices.js FOLDER [preset=ID] [FIELD=VALUE …] [kit.FIELD=VALUE …]
 *          FOLDER stands for the account's own. The next run starts from what this one kept there.
 */
import { resolve } from "node:path";
import { applyLayers, defaultSpec, keepFixed, setField } from "#main/jobs/edit-spec/index.ts";
import {
  brandKitLayer,
  createBrandKitStore,
  setKitField,
} from "#main/editing/studio/brand-kit/index.ts";
import { createStudioContext } from "#main/editing/studio/context.ts";
import { motionState } from "#main/editing/studio/motion-state.ts";
import { withPreset } from "#main/editing/studio/presets.ts";
import { createStudioStore } from "#main/editing/studio/store.ts";
import { isRecord } from "#main/shared/values.ts";

const [folder, ...choices] = process.argv.slice(2);
if (!folder) throw new Error("Name a folder for the account.");
/**
 * Both stores get the same folder, which is how the kit and the default edit of one run are found
 * by the next.
 */
const files = { accountDir: () => resolve(folder), now: () => Date.now() };
const [store, kits] = [createStudioStore(files), createBrandKitStore(files)];

let spec = store.defaultFor("finalcut") ?? defaultSpec();
let { kit } = kits.read();
let preset: string | null = null;
// Choices apply from left to right, so a later value for the same field is set over the earlier
// one. A refused kit field ends the run before anything is written.
for (const choice of choices) {
  const [path = "", text = ""] = choice.split("=");
  // Just remembered here: the last preset named wins, and it is laid on after the loop, wherever
  // it stood among the arguments.
  if (path === "preset") preset = text;
  else if (path.startsWith("kit.")) {
    const changed = setKitField(kit, path.slice("kit.".length), text);
    if (!changed.ok) throw new Error(`${choice}: ${changed.why}`);
    ({ kit } = changed);
  } else spec = setField(spec, path, text);
}
if (preset) spec = withPreset(spec, preset, store.presets());
// The kit goes over the edit as the preset left it, and keepFixed is taken from that same state.
// Moving this above the preset would change which layer has the last word.
spec = applyLayers(spec, brandKitLayer(kit), keepFixed(spec));
for (const kept of [kits.write(kit), store.saveDefault(spec)])
  if (!kept.ok) throw new Error(`nothing was kept: ${kept.why}`);

const { captions, cut, motion, shape, sound } = spec;
console.log("fixed:", Object.keys(spec.fixed).join(", ") || "nothing");
console.log({ shape, cut, look: captions.look, zooms: motion.zooms, level: sound.level });
const source = { width: 1280, height: 720, duration_s: 90, fps: "25" };
/**
 * Stands in for the app's platform and rulings with fixed answers, so the limits printed below
 * belong to this made-up setting and a 90 second source.
 */
const context = await createStudioContext({
  platform: { video: { outsideEditors: () => ["finalcut"], fontStandIns: () => null } },
  rulings: { native: "yes", resolve: "pending" },
}).build({ editor: spec.editor, name: "Talk", source });
console.log(context.caps);
printHeld(motionState({ editor: spec.editor, source, aspect: shape.aspect }));

/**
 * Walks nested records and prints the reason of each one whose state is "held", under its dotted
 * path. Items of a list share the list's path without an index: a held item in `a: { b: [...] }`
 * prints as `a.b: why`.
 */
function printHeld(state: unknown, path = ""): void {
  if (!isRecord(state)) return;
  if (state["state"] === "held") console.log(`${path}: ${String(state["why"])}`);
  for (const [key, inner] of Object.entries(state)) {
    const at = path ? `${path}.${key}` : key;
    for (const each of Array.isArray(inner) ? inner : [inner]) printHeld(each, at);
  }
}
