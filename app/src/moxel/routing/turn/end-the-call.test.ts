/*
 * Speaks a sentence that could mean the call itself while notes are being taken, and checks that
 * it is handled as a task whose one effect on the notetaker is a single "stop".
 */
import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createRoutingRig, standInNotetaker } from "#dev/test-kit/routing-rig.ts";

test.each(["End the call", "End this meeting"])(
  "while notes are taken, “%s” ends them and leaves the call",
  async (words) => {
    const orders: string[] = [];
    const notetaker = standInNotetaker({
      isRecording: () => true,
      notesByVoice: (order) => void orders.push(order),
    });
    const rig = createRoutingRig({
      clock: createTestClock(),
      check: "DO",
      neighbours: { notetaker },
    });
    expect((await rig.hear(words)).join()).toMatch(/end task/);
    expect(orders).toEqual(["stop"]);
  },
);
