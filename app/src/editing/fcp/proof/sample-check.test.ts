/*
 * Lays out a sample folder under an app path, has sampleCheck write the check project from it, and
 * reads the result back to see that the clip's placeholder is gone.
 */
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { checkProject, step } from "#dev/test-kit/video/check-project.ts";
import { checkFacts } from "./read-back/index.ts";
import { PLACEHOLDER, PLACEHOLDER_URL, sampleCheck } from "./sample-check.ts";

const folder = testFolder();

test("the sample's check project names the clip inside the app", () => {
  // The & would break the XML if the path went into the attribute unescaped; checkFacts reading
  // the result below shows that it didn't.
  const appPath = folder("Ana's & Bo's");
  const sample = `${appPath}/build/retouch-sample`;
  mkdirSync(sample, { recursive: true });
  const media = { width: 1920, height: 1080, fps: 25, duration_s: 4 };
  writeFileSync(`${sample}/Ottervale skin check.mp4`, "");
  writeFileSync(`${sample}/check.fcpxml`, checkProject([step({ name: "Skin even" })]));
  writeFileSync(`${sample}/check.json`, JSON.stringify({ placeholder: PLACEHOLDER, media }));
  const made = sampleCheck({ appPath, dir: folder("proof") });
  expect(made?.media).toMatchObject(media);
  const text = readFileSync(made?.check ?? "", "utf8");
  expect(text).not.toContain(PLACEHOLDER_URL);
  expect(checkFacts(text)).toMatchObject({ steps: { length: 1 } });
  // Two placeholders split the text into three parts, and sampleCheck accepts exactly two.
  writeFileSync(`${sample}/check.fcpxml`, PLACEHOLDER_URL.repeat(2));
  expect(sampleCheck({ appPath, dir: folder("proof") })).toBeNull();
});
