/**
 * NAME     routing.bench: our own time from settled words to the commit
 * PURPOSE  A spoken turn's model request must leave within 50 ms of the release.
 * SCOPE    npm run bench -- routing. The model checks answer at once, so that only our time is measured.
 */
import { bench, describe } from "vitest";
import { createRoutingRig, standInEditing } from "#dev/test-kit/routing-rig.ts";
import { systemClock } from "#main/shared/clock.ts";

describe("a turn through every routing step (budget: 50 ms)", () => {
  for (const said of [
    "How do I share this chart?",
    "Show me how to export the poster",
    "The printer has been slow all week, and nobody on the second floor seems to know the reason",
    "इस वीडियो को कैसे ट्रिम करते हैं, मुझे सिखाओ",
  ]) {
    const neighbours = { editing: standInEditing() };
    const rig = createRoutingRig({ clock: systemClock, neighbours, lane: ["general", 0.4] });
    bench(said, async () => {
      await rig.hear(said);
      rig.answers.length = rig.asked.length = 0;
    });
  }
});
