/*
 * Checks that loading a recording whose id climbs out of the folder and whose steps are not a list
 * still saves under the id's last segment.
 */
import { mkdirSync } from "node:fs";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { WalkthroughRecording } from "./recording.ts";

const folder = testFolder();

test("saves a file with an untrusted id only inside its folder", () => {
  mkdirSync(folder("kept"));
  const recording = WalkthroughRecording.fromJSON({ version: 1, id: "../../evil", steps: "none" });
  expect(recording?.save(folder("kept"))).toBe(folder("kept", "evil.json"));
});
