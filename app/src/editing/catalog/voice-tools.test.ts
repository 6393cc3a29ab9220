/*
 * Checks which role a tool's name gets, and how installed tools join into one chain. Empty folders
 * in a made-up app stand for the built-in effects and plain objects for the audio units; both go
 * through `voiceUnitsOf` and then `voiceToolsOf`.
 */
import { mkdirSync } from "node:fs";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import type { AudioUnit } from "./record/types.ts";
import {
  BUILTIN_DIR,
  isolationCarried,
  readBuiltinAudioEffects,
  roleOfUnit,
  voiceToolsOf,
  voiceUnitsOf,
} from "./voice-tools.ts";

const folder = testFolder();

// "Dialogue Isolate Voice De-noise" fits two roles and gets the earlier one. "Channel EQ 2" and
// "My Denoiser" fail because those patterns must match the whole name.
test.each([
  ["RX Mouth De-click", "declick"],
  ["DeHum", "dehum"],
  ["Channel EQ", "eq"],
  ["Channel EQ 2", null],
  ["Denoiser", "denoise"],
  ["My Denoiser", null],
  ["Dialogue Isolate Voice De-noise", "isolate"],
  ["Fast De-ess", "deess"],
])("%s plays the part %s", (name, role) => {
  expect(roleOfUnit(name)).toBe(role);
});

const unit = (name: string, type = "aufx", isEffect = true): AudioUnit => ({
  name,
  type,
  subtype: "abcd",
  mfr: "Otts",
  version: null,
  source: "component",
  bundle: null,
  fcp_effect: isEffect,
  verified: "static",
});

test("the chain lists what is installed, the better tool first", async () => {
  const app = folder("Final Cut Pro.app");
  // The hidden folder is skipped on reading. Chorus is read, but has no role and drops out later.
  for (const name of ["Limiter", "Compressor", "DeEsser", "DeEsser 2", ".hidden", "Chorus"])
    mkdirSync(`${app}/${BUILTIN_DIR}/${name}`, { recursive: true });
  const { effects } = await readBuiltinAudioEffects(app);
  // The last two would play a gate, but one has the wrong type and the other isn't offered as an
  // effect.
  const audioUnits = [
    unit("Compressor"),
    unit("Adaptive Limiter"),
    unit("Noise Gate", "aumu"),
    unit("Expander", "aufx", false),
  ];
  const units = voiceUnitsOf({ audioUnits, builtins: effects });
  expect(units.map(({ name, source }) => [name, source])).toEqual([
    ["Compressor", "builtin"],
    ["Compressor", "audio-unit"],
    ["DeEsser 2", "builtin"],
    ["DeEsser", "builtin"],
    ["Limiter", "builtin"],
    ["Adaptive Limiter", "audio-unit"],
  ]);
  const tools = (ruling: string, fcpxml: string) =>
    voiceToolsOf(
      {
        features: { owner_ruling: ruling, voice_isolation: { available: true, fcpxml } },
        plugins: { audio_units: audioUnits },
      },
      effects,
    );
  // Six units give five names, since Compressor comes from both sources.
  expect(tools("yes", "1.11").installed).toHaveLength(5);
  expect(
    [tools("yes", "1.11"), tools("no", "1.11"), tools("yes", "1.12")].map(isolationCarried),
  ).toEqual([true, false, false]);
  expect(await readBuiltinAudioEffects("/Applications/Final Cut Pro")).toMatchObject({
    reason: "no Final Cut app path",
  });
});
