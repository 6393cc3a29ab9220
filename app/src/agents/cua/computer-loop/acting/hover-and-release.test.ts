import { expect, test } from "vitest";
import { does, pixelsOf, says, scripted } from "#dev/test-kit/agent/model-replies.ts";
import { prepareScreenRun, type ScreenRun } from "#dev/test-kit/agent/screen-run.ts";
import type { ScreenControlReply } from "#main/services/gateway/wire.ts";
import type { PointerHold } from "../../interruptions/pointer-hold.ts";

const ROW = "Priya Nair, The room on Thursday";
const press = (run: ScreenRun) => does(["left_mouse_down", pixelsOf(run, ROW)]);

const pointerHold: PointerHold = {
  take: async () => true,
  untilPause: async () => {},
  pause: async () => {},
  stepDone: async () => {},
  userInput: () => {},
  held: () => true,
  tookByUser: () => false,
  release: async () => {},
};

/** A run that has the pointer. Its events also tell of a card that is shown while the button is down. */
function runInMail(...replies: ((run: ScreenRun) => ScreenControlReply)[]): ScreenRun {
  const { model } = scripted(...replies.map((reply) => () => reply(run)));
  const members = ["screenshot", "left_click", "left_mouse_down", "left_mouse_up"];
  const run: ScreenRun = prepareScreenRun({
    app: "Mail",
    task: "look at this",
    model,
    answer() {
      if (run.desktop.buttonDown()) run.events.push("still held");
      return true;
    },
    options: { hid: true, members, pointerHold },
  });
  return run;
}

test("a Stop lets a held button go before anything that may wait", async () => {
  const order: string[] = [];
  const run = runInMail(press, ({ stop }) => (stop.abort(), says("DONE:")));
  const release = async () => void order.push(run.events.at(-1) ?? "");
  run.options.pointerHold = { ...pointerHold, release };
  await run.end();
  expect(run.events).toEqual(["down", "up"]);
  expect(order).toEqual(["up"]);
  expect(run.desktop.buttonDown()).toBe(false);
});

test("a drag that asks is taken back first, and made again after a yes", async () => {
  const run = runInMail(
    (it) => does(["left_click", pixelsOf(it, "Reply")]),
    () => does(["screenshot"]),
    press,
    (it) => does(["left_mouse_up", pixelsOf(it, "Message")]),
  );
  await run.end();
  const asks = "asks Can I drop this in Mail?";
  expect(run.events).toEqual(["click", "down", "drag to", "up", asks, "drag"]);
});

test("a held button drags, and comes up at the point that was rated", async () => {
  const run = runInMail((it) => {
    const row = pixelsOf(it, ROW);
    const beside = { coordinate: row.coordinate.map((side) => side + 9) };
    return does(["left_mouse_down", row], ["left_mouse_up", beside]);
  });
  await run.end();
  expect(run.events).toEqual(["down", "drag to", "up"]);
});

test("a question lets a held button go first, or nobody could answer it", async () => {
  const run = runInMail(press, () => says("QUESTION: Is this the one?"));
  await run.end();
  expect(run.events).toEqual(["down", "drag to", "up", "asks Is this the one?"]);
});
