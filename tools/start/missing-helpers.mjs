// Says which native helpers are missing, and what does not work without each.
import { existsSync } from "node:fs";
import { join } from "node:path";

const HELPERS = {
  darwin: {
    "bin/ottervale-input": "holding keys to talk, dictate or mark",
    "bin/ax-reader": "reading the controls of other apps",
    "bin/ax-inject-text": "typing into other apps",
    "bin/cua-click": "clicking in other apps",
    "bin/doc-reader": "reading documents",
    "bin/notch-helper": "the notch",
    "build/Release/mac_audio_capture.node":
      "hearing the others in a call; notes have only your side",
  },
  win32: {
    "bin/win32-x64/ottervale-input.exe": "holding keys to talk, dictate or mark",
    "bin/win32-x64/ottervale-uia.exe": "reading the controls of other apps, and typing into them",
    "bin/win32-x64/cua-click.exe": "clicking in other apps",
  },
};
const ICON_PLACE = { darwin: "in the menu bar", win32: "beside the clock" };

/** Says what does not work in the built app in `built`. Returns null when it has all its helpers. */
export function missingHelpersNotice(platform, built) {
  const missing = missingHelpers(platform, built);
  if (missing.length === 0) return null;
  return [
    "Some native helpers are missing from app/native, so these do not work:",
    ...missing,
    `Moxel still sees the screen by screenshot and speaks. To type a question, click the icon ${ICON_PLACE[platform]}.`,
  ].join("\n");
}

/** Returns a line for each helper that is not there, with what needs it. */
export function missingHelpers(platform, built) {
  return Object.entries(HELPERS[platform] ?? {})
    .filter(([file]) => !existsSync(join(built, "native", file)))
    .map(([file, feature]) => `  - ${feature} (${file})`);
}
