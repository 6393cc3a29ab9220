// Says which native helpers a development run lacks, and what does not work without each.
import { existsSync } from "node:fs";
import { join } from "node:path";

const HELPERS = {
  darwin: {
    "ottervale-input": "holding keys to talk, dictate or mark",
    "ax-reader": "reading the controls of other apps",
    "ax-inject-text": "typing into other apps",
    "cua-click": "clicking in other apps",
    "doc-reader": "reading documents",
    "notch-helper": "the notch",
  },
  win32: {
    "win32-x64/ottervale-input.exe": "holding keys to talk, dictate or mark",
    "win32-x64/ottervale-uia.exe": "reading the controls of other apps, and typing into them",
    "win32-x64/cua-click.exe": "clicking in other apps",
  },
};
const ICON_PLACE = { darwin: "in the menu bar", win32: "beside the clock" };

/** Returns null when the built app in `built` has all its helpers. */
export function missingHelpersNotice(platform, built) {
  const missing = Object.entries(HELPERS[platform] ?? {}).filter(
    ([file]) => !existsSync(join(built, "native/bin", file)),
  );
  if (missing.length === 0) return null;
  return [
    "Some native helpers are missing from app/native/bin, so these do not work:",
    ...missing.map(([file, feature]) => `  - ${feature} (${file})`),
    `Moxel still sees the screen by screenshot and speaks. To type a question, click the icon ${ICON_PLACE[platform]}.`,
  ].join("\n");
}
