/**
 * NAME     read-sidecar: reads the camera's XML that stands beside a recording
 */
import type * as nodeFs from "node:fs";
import { basename, dirname, join } from "node:path";
import { cappedReader, CAPS, fileReader, type ReadableFs } from "../boxes/index.ts";
import { sidecarNames } from "../camera-xml.ts";
import { failureText } from "./failure-text.ts";

/** The part of a file system that a probe needs. */
export type ClipFs = ReadableFs & Pick<typeof nodeFs, "statSync" | "existsSync">;

/** Reads the first name that exists, and no other. */
export function readSidecar(file: string, fs: ClipFs, problems: string[]): string | null {
  const paths = sidecarNames(basename(file)).map((name) => join(dirname(file), name));
  const path = paths.find((candidate) => fs.existsSync(candidate));
  if (!path) return null;
  try {
    const raw = fileReader(path, fs);
    try {
      if (raw.size <= CAPS.xml) return cappedReader(raw).read(0, raw.size).toString("utf8");
      problems.push(`the clip metadata beside it is over ${CAPS.xml} bytes`);
    } finally {
      raw.close();
    }
  } catch (error) {
    problems.push(`the clip metadata beside it: ${failureText(error)}`);
  }
  return null;
}
