/**
 * NAME     pile: reads a story's clips as the app does, and carries on where it was stopped
 * SCOPE    `node dist/dev/clips/pile.js FOLDER… [--data FOLDER] [--stop-after CLIPS]`, after a build
 */
import { mkdirSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { parseArgs } from "node:util";
import { installHelpers } from "#dev/stand-ins/native-helpers/install.ts";
import { mediaFramework } from "#dev/test-kit/video/media-framework.ts";
import { probeClip } from "#main/editing/media/probe-clip/index.ts";
import { readerClips, startStoryRead } from "#main/editing/story/clip-read/index.ts";
import { ingestPile } from "#main/editing/story/ingest/index.ts";
import { progressLine } from "#main/editing/story/progress.ts";

const { positionals, values } = parseArgs({
  allowPositionals: true,
  options: {
    data: { type: "string", default: join(tmpdir(), "ottervale-clips") },
    "stop-after": { type: "string" },
  },
});
/**
 * The story's name is fixed, so a second run with the same data folder comes back to the same
 * story and can carry on.
 */
const [userData, storyId] = [resolve(values.data), "preview"];
const stayAwake = setInterval(() => undefined, 1000); // the app's timers don't keep a process alive

const sources = positionals.map((path) => resolve(path));
const pile = await ingestPile(
  { storyId, sources },
  {
    userData,
    probe: (file, { siblings }) => probeClip(file, { platform: mediaFramework, siblings }),
    onProgress: (progress) => console.log(progressLine(progress)),
  },
);
console.log(pile.line ?? "No clips were found.");
// Clips that were left out are listed with their reason, and the read goes on with the rest.
for (const { file, why } of [...pile.dropped, ...pile.rejects]) console.log(`- ${file}: ${why}`);

const storyDir = join(userData, "editing", "story", storyId);
mkdirSync(storyDir, { recursive: true });
const bin = await installHelpers(join(userData, "helpers"));
// Both variables are set before the read starts, and the tools have to be installed by then.
process.env["OTTERVALE_TOOLS"] = join(bin, "tools");
process.env["OTTERVALE_PLATFORM"] = "darwin";
let longestStall = 0;
let last = performance.now();
/**
 * A timer can't fire while the main thread is busy, so a late tick shows a stall. A tick 45 ms
 * after the last one counts as 40, since 5 ms are the normal wait. The watch starts after the
 * ingest and measures the read alone.
 */
const watch = setInterval(() => {
  const now = performance.now();
  longestStall = Math.max(longestStall, now - last - 5);
  last = now;
}, 5);
const read = startStoryRead({
  storyDir,
  clips: readerClips(pile),
  onProgress({ id, done, total, cached, eta_s }) {
    const left = eta_s === null ? "" : `, ${eta_s} s left`;
    console.log(`${id}: ${cached ? "known" : "read"} (${done} of ${total}${left})`);
    // Without the option this compares with NaN, which equals nothing, so the read is never
    // stopped. `read` is assigned only once `startStoryRead` has returned, so this line relies on
    // the matching report coming later than that.
    if (done === Number(values["stop-after"])) read.stop();
  },
});
console.log(await read.done);
clearInterval(watch);
console.log(`The main thread stood still for ${Math.round(longestStall)} ms at most.`);
// Comes last, because this interval keeps the process alive while the read is awaited. Left
// running, it would keep the script from ever ending.
clearInterval(stayAwake);
