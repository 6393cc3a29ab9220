/**
 * NAME     facts: prints what the app reads from recordings, each fact with its source
 * PURPOSE  Shows at once why a clip is cut at the wrong rate, or converted from the wrong colour mode.
 * SCOPE    `node dist/dev/clips/facts.js FILE… [--data FOLDER]`, after a build. A second run reads the cache.
 */
import { readdirSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join, resolve } from "node:path";
import { parseArgs } from "node:util";
import { mediaFramework } from "#dev/test-kit/video/media-framework.ts";
import { probeClip } from "#main/editing/media/probe-clip/index.ts";
import { createClipCache } from "#main/editing/story/clip-cache.ts";
import { readFacts } from "#main/editing/story/ingest/clip-facts.ts";
import { errorMessage } from "#main/shared/errors.ts";

const { positionals, values } = parseArgs({
  allowPositionals: true,
  options: { data: { type: "string", default: join(tmpdir(), "ottervale-clips") } },
});
const cache = createClipCache({ userData: resolve(values.data), storyId: "preview" });
for (const file of positionals.map((path) => resolve(path))) {
  const start = performance.now();
  try {
    const { facts, cached } = await readFacts(file, readdirSync(dirname(file)), {
      cache,
      probe: (clip, { siblings }) => probeClip(clip, { platform: mediaFramework, siblings }),
    });
    console.log(JSON.stringify(facts, null, 2));
    const took = Math.round(performance.now() - start);
    console.log(`${cached ? "From the story's cache" : "Read from the file"}, in ${took} ms.`);
  } catch (error) {
    console.error(`${file}: ${errorMessage(error)}`);
    process.exitCode = 1;
  }
}
