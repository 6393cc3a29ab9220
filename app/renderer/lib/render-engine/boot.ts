/**
 * NAME     boot: runs the one job of the hidden export page
 * PURPOSE  Makes a movie from a render spec, or reads a recording for the editing lane.
 * SCOPE    loaded by render.html
 */
import { run } from "./engine/index.ts";
import { createHost } from "./engine/host.ts";
import { isRecord, type UnknownRecord } from "#page/lib/common/records.ts";

const bridge = "renderEngineBridge" in window ? window.renderEngineBridge : null;
if (bridge) {
  let isCancelled = false;
  const host = createHost(bridge, () => isCancelled);
  bridge.onCancel(() => void (isCancelled = true)); // first, since the start may be delivered at once
  bridge.onStart(async (spec, options) => {
    const { bedOnly, fontStandIns } = recordOf(options);
    const line = String(spec);
    bridge.exit(
      await run(line, host, { bedOnly: bedOnly === true, fontStandIns: recordOf(fontStandIns) }),
    );
  });
}

function recordOf(value: unknown): UnknownRecord {
  return isRecord(value) ? value : {};
}
