/**
 * NAME     boot: runs the one job of the hidden export page
 * PURPOSE  Makes a movie from a render spec, or reads a recording for the editing lane.
 * SCOPE    loaded by render.html
 */
import { recordOf, type UnknownRecord } from "#page/lib/common/records.ts";
import { runFrames, runProbe, runSound } from "./decode/index.ts";
import { createHost, type Host } from "./engine/host.ts";
import { run } from "./engine/index.ts";

const DECODE_JOBS = new Map([
  ["probe", runProbe],
  ["sound", runSound],
  ["frames", runFrames],
]);

const bridge = "renderEngineBridge" in window ? window.renderEngineBridge : null;
if (bridge) {
  let isCancelled = false;
  const host = createHost(bridge, () => isCancelled);
  bridge.onCancel(() => void (isCancelled = true)); // first, since the start may come at once
  bridge.onStart((line, options) => {
    void runLine(String(line), host, recordOf(options)).then((status) => bridge.exit(status));
  });
}

/** Everything but a decode job is taken for a render spec, whose reader says what is wrong with it. */
function runLine(line: string, host: Host, options: UnknownRecord): Promise<number> {
  const decode = DECODE_JOBS.get(opOf(line));
  if (decode) return decode(line, host);
  const bedOnly = options["bedOnly"] === true;
  return run(line, host, { bedOnly, fontStandIns: recordOf(options["fontStandIns"]) });
}

function opOf(line: string): string {
  try {
    return String(recordOf(JSON.parse(line))["op"]);
  } catch {
    return "";
  }
}
