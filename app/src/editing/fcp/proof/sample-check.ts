/**
 * NAME     sample-check: the skin check project on a short clip that ships inside the app
 * PURPOSE  A touch-up that waits for its proof is never tried on the user's own recording.
 */
import { mkdirSync, readFileSync, realpathSync, statSync, writeFileSync } from "node:fs";
import { isAbsolute, join } from "node:path";
import { attempt } from "#main/shared/errors.ts";
import { isRecord, parseRecord } from "#main/shared/values.ts";
import { type CheckMedia, fileUrl, xmlAttr } from "./check-projects.ts";

const FOLDER = "retouch-sample";
const CLIP = "Ottervale skin check.mp4";
const CHECK = "check.fcpxml";
const FACTS = "check.json";
export const PLACEHOLDER = `/OTTERVALE_SAMPLE_CLIP/${CLIP}`;
export const PLACEHOLDER_URL = fileUrl(PLACEHOLDER);

export interface AppFolders {
  resourcesPath?: string | null;
  /** Of a development run. */
  appPath?: string | null;
}

export function sampleFolder({ resourcesPath, appPath }: AppFolders): string | null {
  const folders = [
    ...(resourcesPath ? [join(resourcesPath, FOLDER)] : []),
    ...(appPath ? [join(appPath, "build", FOLDER)] : []),
  ];
  const isFile = (file: string) => attempt(() => statSync(file).isFile()) === true;
  return (
    folders.find((folder) => [CLIP, CHECK, FACTS].every((name) => isFile(join(folder, name)))) ??
    null
  );
}

/** Writes the check project into `dir`. Null where the app has no sample. */
export function sampleCheck({
  dir,
  ...app
}: AppFolders & { dir: string }): { check: string; media: CheckMedia } | null {
  const folder = sampleFolder(app);
  if (!folder || !isAbsolute(dir)) return null;
  try {
    const text = readFileSync(join(folder, CHECK), "utf8");
    const facts = parseRecord(readFileSync(join(folder, FACTS), "utf8"));
    const media = facts?.["media"];
    if (facts?.["placeholder"] !== PLACEHOLDER || !isRecord(media)) return null;
    const parts = text.split(PLACEHOLDER_URL);
    if (parts.length !== 2) return null;

    const file = realpathSync(join(folder, CLIP));
    mkdirSync(dir, { recursive: true });
    const check = join(dir, CLIP.replace(/\.mp4$/, ".fcpxml"));
    writeFileSync(check, parts.join(xmlAttr(fileUrl(file))));
    const [width, height, fps, length] = ["width", "height", "fps", "duration_s"].map((name) =>
      Number(media[name]),
    );
    return {
      check,
      media: {
        file,
        width: width ?? 0,
        height: height ?? 0,
        fps: fps ?? 0,
        duration_s: length ?? 0,
      },
    };
  } catch {
    return null;
  }
}
