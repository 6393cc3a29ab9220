/**
 * NAME     loudness-pass: reads the sound of a plan's lanes, and measures the whole mix
 * SCOPE    laneReader and measurePass, for the movie run
 */
import { round3 } from "#page/lib/common/numbers.ts";
import {
  type AudioPlan,
  createMixer,
  gainToDB,
  MasterChain,
  type MasterSettings,
  type ReadLane,
} from "../audio/index.ts";
import type { Measurement } from "../audio/master.ts";
import type { RenderHelperLines } from "./lines.ts";
import type { Catalog } from "./ranges.ts";

const LINE_MS = 250;
/** Leaves the mix as it is: no peak reaches this ceiling. */
const AS_PLANNED: MasterSettings = {
  gainDB: 0,
  compressorThresholdDB: null,
  makeupDB: 0,
  ceilingDB: 770,
};

export function laneReader(catalog: Catalog): ReadLane {
  return async ({ pieces }, from, count) => {
    const sound = new Float32Array(count * 2);
    for (const { media, start, end, srcSample } of pieces) {
      const first = Math.max(from, start);
      const frames = Math.min(from + count, end) - first;
      const source = frames > 0 ? catalog.get(media)?.audio : null;
      if (source) {
        sound.set(await source.read(srcSample + first - start, frames), (first - from) * 2);
      }
    }
    return sound;
  };
}

interface PassOptions {
  plan: AudioPlan;
  readLane: ReadLane;
  /** Null to measure the mix as planned. */
  settings: MasterSettings | null;
  pass: number;
  emit: (line: RenderHelperLines) => void;
  /** Throws when the export was cancelled. */
  checkCancelled: () => void;
}

export async function measurePass(options: PassOptions): Promise<Measurement> {
  const { plan, readLane, settings, pass, emit, checkCancelled } = options;
  const mixer = createMixer(plan, readLane);
  const chain = new MasterChain(settings ?? AS_PLANNED);
  let seen = 0;
  let lastLine = performance.now();
  for (;;) {
    const chunk = await mixer.nextRaw();
    checkCancelled();
    if (!chunk) break;
    chain.process(chunk);
    seen += chunk.length / 2;
    if (performance.now() - lastLine < LINE_MS) continue;
    lastLine = performance.now();
    const frac = plan.totalSamples > 0 ? seen / plan.totalSamples : 1;
    emit({ type: "measure", pass, frac: round3(frac) });
  }
  chain.finish();
  return { lufs: chain.meter.integrated, peakDB: gainToDB(chain.limiter.peakIn) };
}
