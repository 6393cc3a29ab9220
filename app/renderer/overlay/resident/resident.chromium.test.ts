import { describe, expect, test } from "vitest";
import type { SayCard } from "#bridge/types/say.ts";
import { elapse } from "#dev/test-kit/page/page-time.ts";
import {
  dockResident,
  dragResident,
  facePoint,
  mouse,
  offer3d,
  residentNode,
  useResidentPage,
} from "#dev/test-kit/page/resident-page.chromium.ts";
import { residentAway, residentShow, residentSummon } from "./index.ts";
import { reportResidentPainted } from "./painted.ts";

const NOTICE: SayCard = {
  slot: "card",
  nonce: "n",
  kind: "info",
  icon: "",
  text: "Saved.",
  actions: [],
};

const main = useResidentPage();
const spot = () => [residentNode().offsetLeft, residentNode().offsetTop];
const opacity = () => getComputedStyle(residentNode()).opacity;
const isDocked = () => residentNode().matches(".moxel-resident-docked");
const drawnAs = () => residentNode().firstElementChild?.localName;
const solidity = () => main.sent("overlayPointerSolid");

test("keeps the place that Moxel was dragged to, and stays solid until the pointer leaves", () => {
  dragResident(-600, -300);
  expect(spot()).toEqual([552, 369]);
  expect(solidity()).toEqual([true]);
  expect(main.sent("reportPainted").at(-1)).toEqual([{ x: 552, y: 368, w: 104, h: 112 }]);
  mouse("mousemove", { x: 10, y: 10 });
  expect(solidity()).toEqual([false]);
  main.push("overlay:resident", { here: false });
  main.push("overlay:resident", { here: true });
  expect(spot()).toEqual([552, 369]);
});

test("a drag stops at the window's edge and the menu bar, and releases a pointer that went on", () => {
  dragResident(-1200, -705);
  expect(spot()).toEqual([0, 24]);
  expect(solidity()).toEqual([true, false]);
});

test("a drag whose release was lost ends at the next move", () => {
  mouse("mousedown", facePoint(), 1);
  mouse("mousemove", { x: 300, y: 300 });
  expect([spot(), residentNode().matches(".moxel-resident-held")]).toEqual([[1152, 669], false]);
});

test("only the head, body and feet take the pointer", () => {
  const { x, y, width } = residentNode().getBoundingClientRect();
  const takes = (glyphX: number, glyphY: number) =>
    residentNode().contains(
      document.elementFromPoint(x + ((glyphX + 14) * width) / 162, y + (glyphY * width) / 162),
    );
  expect([takes(62, 66), takes(62, 116), takes(50, 134)]).toEqual([true, true, true]);
  const [corner, hand, shadow] = [takes(-5, 10), takes(36, 122), takes(62, 142)];
  expect([corner, hand, shadow]).toEqual([false, false, false]);
});

test("changes size about its centre and skin in place, without redrawing", () => {
  dragResident(-600, -300);
  const drawing = residentNode().firstElementChild;
  const colour = () => drawing?.querySelector("#mox-shell-resident stop")?.outerHTML;
  const before = colour();
  main.push("overlay:resident-size", { size: "large" });
  main.push("overlay:resident-skin", { skin: "coral" });
  expect([spot(), drawing?.getBoundingClientRect().width]).toEqual([[540, 357], 128]);
  expect(colour()).not.toBe(before);
});

test("stands on the open panel, and returns to the kept place when it closes", () => {
  main.push("overlay:panel", { at: { x: 900, y: 700, w: 360, h: 40 } });
  expect(spot()).toEqual([1152, 611]);
  main.push("overlay:panel", { at: null });
  expect(spot()).toEqual([1152, 669]);
});

test("a click on Moxel while the panel is open keeps the place below it", () => {
  const home = spot();
  main.push("overlay:panel", { at: { x: 900, y: 700, w: 360, h: 40 } });
  dragResident(1, 0); // no hand holds the mouse quite still
  main.push("overlay:panel", { at: null });
  expect(spot()).toEqual(home);
});

test("while away, releases a resting pointer but stays in the painted report", () => {
  mouse("mousemove", facePoint());
  main.sent("reportPainted");
  residentAway();
  expect([solidity(), main.sent("reportPainted")]).toEqual([[true, false], []]);
});

describe("the dock", () => {
  test("takes Moxel on a double-click, and keeps the character through the end of a scene", async () => {
    await dockResident();
    const { x, y, width, height } = residentNode().getBoundingClientRect();
    expect([Math.round(x + width / 2), Math.round(y + height / 2)]).toEqual([640, -31]);
    expect(main.sent("reportPainted").at(-1)).toEqual([]);
    residentAway();
    residentShow();
    expect([isDocked(), opacity()]).toEqual([true, "0"]);
  });

  test.each([
    { by: "a talk hold", call: () => main.push("overlay:draw-start", { mode: "talk" }) },
    { by: "a cue", call: () => main.push("overlay:cue", { text: "Ask about the budget." }) },
    {
      by: "a card",
      call: () => main.push("overlay:say", NOTICE),
    },
  ])("is left for $by", async ({ call }) => {
    await dockResident();
    call();
    await elapse(580);
    expect([isDocked(), opacity(), residentNode().style.transform]).toEqual([false, "1", ""]);
    expect(main.sent("reportPainted").at(-1)).toContainEqual({ x: 1152, y: 664, w: 104, h: 112 });
  });

  test("a card that comes while Moxel flies there calls the character back", async () => {
    mouse("dblclick", facePoint());
    await elapse(200);
    main.push("overlay:say", NOTICE);
    await elapse(1200);
    expect([isDocked(), opacity()]).toEqual([false, "1"]);
  });

  test("a card during a scene brings no second Moxel out of the dock", async () => {
    await dockResident();
    residentAway();
    residentSummon();
    await elapse(580);
    expect([isDocked(), opacity()]).toEqual([false, "0"]);
    residentShow();
    expect(opacity()).toBe("1");
  });

  test("a double-click during the pop-out docks Moxel again", async () => {
    await dockResident();
    residentSummon();
    await elapse(300);
    await dockResident();
    expect([isDocked(), opacity()]).toEqual([true, "0"]);
  });

  test("a scene during the pop-out hides Moxel and leaves the day paused", async () => {
    const { bodies } = offer3d();
    await dockResident();
    main.push("overlay:resident-look", { look: "3d" });
    await elapse(0);
    residentSummon();
    residentAway();
    expect(opacity()).toBe("0");
    await elapse(580);
    expect(bodies[0]?.body.world.resume).not.toHaveBeenCalled();
    residentShow();
    expect(bodies[0]?.body.world.resume).toHaveBeenCalledOnce();
  });
});

describe("the 3D look", () => {
  test("falls back to 2D when the load or the body fails, and is tried again when chosen again", async () => {
    const { load, bodies } = offer3d();
    load.mockRejectedValueOnce(new Error("no file"));
    const choose3d = async () => (main.push("overlay:resident-look", { look: "3d" }), elapse(0));
    await choose3d();
    expect(drawnAs()).toBe("svg");
    await choose3d();
    await choose3d();
    expect([drawnAs(), bodies.length]).toEqual(["canvas", 1]);
    bodies[0]?.options.onFail("budget");
    expect(bodies[0]?.body.stop).not.toHaveBeenCalled();
    await elapse(1);
    expect(drawnAs()).toBe("svg");
    expect(bodies[0]?.body.stop).toHaveBeenCalledOnce();
  });

  test("ignores a load that lands after 2D was chosen", async () => {
    const { create } = offer3d();
    main.push("overlay:resident-look", { look: "3d" });
    main.push("overlay:resident-look", { look: "2d" });
    await elapse(0);
    expect([drawnAs(), create.mock.calls]).toEqual(["svg", []]);
  });

  test("reports only its box while away, whatever stood beside it", async () => {
    offer3d();
    main.push("overlay:resident-look", { look: "3d" });
    await elapse(0);
    residentAway();
    expect(main.sent("reportPainted").at(-1)).toEqual([{ x: 1152, y: 664, w: 104, h: 112 }]);
  });

  test("gives up a resting pointer once nothing is painted under it", async () => {
    const { bodies } = offer3d();
    main.push("overlay:resident-look", { look: "3d" });
    await elapse(0);
    const body = bodies[0]?.body ?? expect.fail("No body.");
    const takesPointer = () => body.canvas.matches(".moxel-3d-on");
    mouse("mousemove", { x: 1160, y: 700 });
    expect(takesPointer()).toBe(true);
    body.hit = () => false;
    reportResidentPainted();
    expect(takesPointer()).toBe(false);
  });

  test("draws nothing while docked, also after a scene", async () => {
    const { bodies } = offer3d();
    main.push("overlay:resident-look", { look: "3d" });
    await elapse(0);
    const { setAway } = bodies[0]?.body ?? expect.fail("No body.");
    mouse("mousemove", facePoint());
    await dockResident();
    expect(setAway).toHaveBeenLastCalledWith(true);
    residentAway();
    residentShow();
    expect(setAway).toHaveBeenLastCalledWith(true);
    residentSummon();
    expect(setAway).toHaveBeenLastCalledWith(false);
  });

  test("takes the pointer only on the figure, lifts it beyond 4 points, and follows its landing", async () => {
    const { bodies } = offer3d();
    main.push("overlay:resident-look", { look: "3d" });
    await elapse(0);
    const { body, options } = bodies[0] ?? expect.fail("No body.");
    mouse("mousemove", { x: 1240, y: 720 });
    expect(solidity()).toEqual([]);
    dragResident(-2, -2);
    expect(body.grab).not.toHaveBeenCalled();
    const setWidth = (value: number) =>
      Object.defineProperty(screen, "availWidth", { configurable: true, value });
    setWidth(1220 + window.screenX); // a bar of the system's on the right
    dragResident(-100, 0);
    expect(body.drag).toHaveBeenLastCalledWith(-100);
    expect(body.drop).toHaveBeenCalledExactlyOnceWith(1220);
    setWidth(0);
    options.onLanded(Number.NaN);
    options.onLanded(-10);
    expect(spot()).toEqual([1042, 669]);
  });
});
