/**
 * NAME     decode: reads recordings for the editing lane, where the system has no media framework
 * SCOPE    Each job takes its line and returns an exit status. None rejects.
 */
import type { Host } from "../engine/host.ts";
import { runJob } from "../engine/lines.ts";
import { openFile } from "../media/index.ts";
import { probeMovie } from "../probe/index.ts";
import { writeFrames } from "./frames.ts";
import { writeSound } from "./sound.ts";

const RECORDING = "m0";

export function runProbe(_line: string, host: Host): Promise<number> {
  return runJob(host.emit, async () => {
    const { read, size } = await openFile(host, RECORDING);
    return { answer: await probeMovie(read, size) };
  });
}

export function runSound(line: string, host: Host): Promise<number> {
  return runJob(host.emit, () => writeSound(line, host));
}

export function runFrames(line: string, host: Host): Promise<number> {
  return runJob(host.emit, () => writeFrames(line, host));
}
