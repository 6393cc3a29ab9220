/**
 * NAME     office-page: the Moxels' office at an hour of the page's choice
 * PURPOSE  The page script of `office.ts`.
 * SCOPE    Runs in a browser. `data-*` on the body choose the hour, the tasks and how long to let it live first.
 */
import { acceptSoftwareGpu } from "#dev/test-kit/page/software-gpu.ts";
import { TeamWorldView } from "#page/lib/team-world/view/index.ts";

if (document.body.dataset["look"] === "3d") acceptSoftwareGpu();
const { hour = "10", work = "0", after = "0" } = document.body.dataset;
const now = new Date(2026, 4, 12, Math.floor(Number(hour)), (Number(hour) % 1) * 60);
const hq = TeamWorldView.mount(document.querySelector("main") ?? document.body, {
  now: () => now,
  seed: 5,
  look: () => document.body.dataset["look"],
});
const tasks = [
  { title: "Taking notes: Weekly catch-up", kind: "notes", note: "Recording 12:40" },
  { title: "Reply to Priya about the budget", total: 6, done: 2, counts: true },
  { title: "Check a codebase", kind: "scan", total: 10_000, done: 4200, issues: 3 },
  { title: "Writing the summary", kind: "summary" },
  { title: "Book a table for four", total: 4, done: 3, counts: true },
];
for (const task of tasks.slice(0, Number(work))) hq.addTask(task);
for (let t = 0; t < Number(after); t += 0.25) hq.sim.step(0.25);
hq.setActive(true);
Object.assign(window, { hq });
