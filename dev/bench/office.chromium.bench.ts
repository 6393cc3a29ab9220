/**
 * NAME     office.bench: what one frame of Team Moxel's office costs the page's script
 * PURPOSE  The office moves beside other work, so a frame may take 4 ms.
 * SCOPE    npx vitest bench --project chromium dev/bench/office
 * NOTES    The GPU draws afterwards, in its own process.
 */
import { bench, describe } from "vitest";
import "#page/lib/moxel/character/moxel.css";
import "#page/lib/moxel/character/world/world.css";
import "#page/lib/team-world/team-world.css";
import "#page/look/tokens.css";
import { TeamWorldView } from "#page/lib/team-world/view/index.ts";

/** The frame that the office has asked for. */
let next: FrameRequestCallback = () => {};
window.requestAnimationFrame = (callback) => {
  next = callback;
  return 1;
};

const host = document.body.appendChild(document.createElement("div"));
host.style.cssText = "width: 760px; height: 560px";
const office = TeamWorldView.mount(host, { seed: 1 });
for (const title of ["Notes", "Reply", "Scan", "Summary", "Table"])
  office.addTask({ title, total: 50, done: 10 });
for (let t = 0; t < 60; t += 0.25) office.sim.step(0.25);
office.setActive(true);

let at = 0;
describe("a frame with all five at work, within 4 ms", () => {
  bench("script", () => next((at += 16)));
});
