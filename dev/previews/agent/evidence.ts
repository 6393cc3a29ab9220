/**
 * NAME     evidence: prints what the agent learns about a control before it acts there
 * PURPOSE  For checking the evidence behind a question or a refusal, without a run.
 * SCOPE    node dist/dev/previews/agent/evidence.js [APP] [CONTROL], for a simulated app, such as Mail Reply
 *          node dist/dev/previews/agent/evidence.js FILE X Y, for a saved {target, scene, windows}
 * NOTES    Also writes one action to a log and one job to a record, and reads both back.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { appScene } from "#dev/test-kit/agent/app-scene.ts";
import { moneyEvidence } from "#main/agents/gates/step-effect/index.ts";
import { createComputerAudit } from "#main/agents/cua/audit/computer-audit.ts";
import { listWindows } from "#main/agents/cua/input-helper/clean-answer.ts";
import { createJob, fromJSON } from "#main/agents/cua/long-job/record.ts";
import {
  dialogTextAt,
  draftFingerprint,
  hitAt,
  moneySigns,
  nearbyOf,
  recipientsOf,
} from "#main/agents/cua/scene-evidence/index.ts";
import { normalizeScene, type SceneRecord } from "#main/screen/ax/reader/index.ts";
import { systemClock } from "#main/shared/clock.ts";
import { boxCenter, containsPoint, type Point } from "#page/lib/common/geometry.ts";

interface Saved {
  target: { pid: number; app: string; bundle?: string };
  scene: SceneRecord;
  windows: unknown[];
  point: Point;
}

const { target, scene, windows, point } = readArguments(process.argv.slice(2));
const signs = moneySigns(scene, target);
const under = listWindows(windows).find(({ bounds }) => containsPoint(bounds, point));
const { element: hit, window, front } = hitAt(scene, point, under ?? null);
console.log("point       ", point);
console.log("window      ", under ? `${under.owner} (${under.id})` : "none listed");
console.log("element     ", hit);
console.log("dialog      ", dialogTextAt(front, point) || "none");
console.table(nearbyOf(front, hit?.bounds ?? point));
console.log("money signs ", { ...signs, texts: signs?.texts.length, fields: signs?.fields.length });
console.log("money       ", moneyEvidence(signs ?? {}) || "none");
console.log("recipients  ", recipientsOf(window, target.pid) || "none");
console.log("draft       ", draftFingerprint(window, target.pid) ?? "none");

const dir = mkdtempSync(join(tmpdir(), "agent-audit-"));
const log = createComputerAudit({ dir, clock: systemClock });
const typed = "a text that must not be logged";
log.write({
  type: "action",
  app: target.app,
  member: "type",
  point_dip: point,
  text: typed,
  text_chars: typed.length,
});
for (const name of readdirSync(dir)) console.log(name, readFileSync(join(dir, name), "utf8"));
rmSync(dir, { recursive: true });

const apps = [{ bundle: target.bundle ?? target.app, name: target.app }];
const job = createJob({ task: "sort the mail", apps, count: 3, boxMs: 3e6, now: 0, permits: [] });
job.markItem(2);
console.log("job read back", fromJSON(JSON.parse(JSON.stringify(job)))?.toJSON());

function readArguments([first = "Mail", second = "Reply", y]: string[]): Saved {
  if (y !== undefined) {
    const saved: Saved = JSON.parse(readFileSync(first, "utf8"));
    const read = normalizeScene(saved.scene);
    return { ...saved, scene: read, point: { x: Number(second), y: Number(y) } };
  }
  const read = appScene(first);
  const bounds = read.targets.find(({ label }) => label === second)?.bounds;
  if (!bounds) throw new Error(`${first} shows no "${second}".`);
  const { pid, app, windows: shown } = read;
  const list = shown.map((window, at) => ({ id: at + 1, pid, layer: 0, owner: first, ...window }));
  return {
    target: { pid, app: first, bundle: app },
    scene: read,
    windows: list,
    point: boxCenter(bounds),
  };
}
