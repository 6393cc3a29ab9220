/*
 * Drives a real prop layer with stub builders that log their calls, on empty groups that stand in
 * for the body's nodes. Each test gets a new layer, scene and logs, and reads the outcome from the
 * logs, the scene or the layer's own queries. Drawing sets what is held and standing; stepping
 * then grows the items and moves the particles, so most tests draw first.
 */
import type { Object3D } from "three";
import { beforeEach, describe, expect, test } from "vitest";
import { type Clip, type Effect, MoxelRig3D as rig, type NodeName } from "../rig/index.ts";
import * as T from "../three.module.ts";
import { createLayer, type PropLayer } from "./layer.ts";
import type { PropItem, PropKind } from "./registry.ts";

const FRAME = 1 / 60;
/**
 * One more than the eight builds that stay cached when nothing is in use.
 */
const NINE = ["cup", "a", "b", "c", "d", "e", "f", "g", "h"];
const still: Clip = {
  id: "still",
  name: "",
  category: "",
  duration: 1,
  loop: false,
  layers: {},
  keys: {},
};
/**
 * Makes a new object on each call. The layer compares clips by identity, so even an equal clip
 * counts as the next one.
 */
const clip = (id: string, more: Partial<Clip>): Clip => ({ ...still, id, ...more });
const inHand = (kind: string, hand: "l" | "r" = "r") =>
  clip(`${kind} in ${hand}`, { props: [{ kind, hand }] });

let builds: string[];
let seen: { params: Readonly<Record<string, number>>; tau: number }[];
let reduced: boolean;
let scene: InstanceType<typeof T.Scene>;
let nodes: Record<NodeName, Object3D>;
let layer: PropLayer;
/**
 * Shared by all the tests; the setup puts both hands' show values back to 1.
 */
const pose = rig.restPose();

/**
 * The box sits off centre along x, so that mirroring shows in its position.
 */
function kind(name: string): Pick<PropKind, "build"> {
  return {
    build(kit) {
      builds.push(name);
      return kit.box(0.1, 0.1, 0.1, name === "cup" ? "#111111" : "#222222", {
        name,
        at: [0.3, 0, 0],
      });
    },
  };
}

/**
 * The third number of each parameter is its value at rest: 0.25 for light, 5 for turn.
 */
const lamp: Pick<PropItem, "build" | "params"> = {
  params: { light: [0, 1, 0.25], turn: [0, 9, 5] },
  build: (kit) => ({
    object: kit.box(1, 1, 1),
    // Copied, because the layer refills the same params object for each frame.
    update: (params, tau) => void seen.push({ params: { ...params }, tau }),
  }),
};
const faulty: Pick<PropItem, "build" | "params"> = {
  params: {},
  build() {
    throw new Error("no such shape");
  },
};

beforeEach(() => {
  builds = [];
  seen = [];
  reduced = false;
  scene = new T.Scene();
  nodes = rig.perNode(() => new T.Group());
  scene.add(...Object.values(nodes));
  pose["propR.show"] = pose["propL.show"] = 1;
  const kinds = new Map(["pen", ...NINE].map((name) => [name, kind(name)]));
  const items = new Map([
    ["lamp", lamp],
    ["faulty", faulty],
  ]);
  // A constant 0.5 draws the middle of every range, so the jitter of a particle's start is 0.
  layer = createLayer(T, { scene, nodes, kinds, items, reduce: () => reduced, random: () => 0.5 });
});

function draw(next: Clip, { tau = 0, fx = [] as Effect[], dragX = 0 } = {}): void {
  layer.draw({ clip: next, tau, fx }, pose, dragX);
}

describe("props", () => {
  test("stay on through the next clip, give way to another, and leave once shrunk", () => {
    draw(inHand("cup"));
    draw(clip("still holding", { props: [{ kind: "cup", hand: "r" }] }));
    expect(builds).toEqual(["cup"]);

    draw(inHand("pen"));
    expect(layer.held().r).toBe("pen");

    // This clip wants no prop, but the pen stays while its show value is above 0.02. At exactly
    // 0.02 it goes.
    draw(still);
    expect(layer.held().r).toBe("pen");
    pose["propR.show"] = 0.02;
    draw(still);
    expect(layer.held().r).toBeUndefined();
    expect(nodes.propR.children).toEqual([]);
  });

  test("are mirrored in the left hand, as a build of their own", () => {
    draw(inHand("cup", "l"));
    // The left cup stays on, as its show value is still 1, so both hands can be measured.
    draw(inHand("cup", "r"));
    expect(builds).toEqual(["cup", "cup"]);
    const centre = (node: Object3D) =>
      new T.Box3().setFromObject(node).getCenter(new T.Vector3()).x;
    expect(centre(nodes.propR)).toBeCloseTo(0.3);
    expect(centre(nodes.propL)).toBeCloseTo(-0.3);
  });

  test("that are unknown show nothing", () => {
    draw(inHand("unicorn"));
    expect(layer.held().r).toBeUndefined();
  });
});

describe("items", () => {
  const keyed = clip("reading", {
    items: [
      {
        model: "lamp",
        x: 1,
        z: 0.5,
        scale: 2,
        keys: {
          light: [
            [0, 0],
            [1, 1, "linear"],
          ],
        },
      },
    ],
  });

  test("grow in where the clip says and follow its keys", () => {
    draw(keyed, { tau: 1, dragX: 0.2 });
    layer.step(FRAME);
    const root = scene.children.at(-1);
    expect(root?.position.toArray()).toEqual([0.8, 0, 0.5]);
    // One frame grows the item by 1 - exp(-10 / 60) = 0.1535 of the way to its scale of 2.
    expect(root?.scale.x).toBeCloseTo(2 * 0.1535, 3);
    expect(seen).toEqual([{ params: { light: 1, turn: 5 }, tau: 1 }]);
  });

  test("shrink away with the next clip, at once under reduced motion", () => {
    draw(keyed);
    // Growth snaps to 1 once within 0.004 of it, after 34 frames, so 60 are plenty.
    for (let i = 0; i < 60; i++) layer.step(FRAME);
    expect(layer.step(FRAME)).toBe(false);
    draw(still);
    expect(layer.step(FRAME)).toBe(true);
    expect([layer.items().length, layer.standing()]).toEqual([0, true]);
    reduced = true;
    layer.step(FRAME);
    expect(layer.standing()).toBe(false);
  });

  // The layer notes the clip before it builds, so the second draw of the same object doesn't call
  // the builder again.
  test("whose builder throws fail one frame only", () => {
    const broken = clip("broken", { items: [{ model: "faulty", x: 0, z: 0 }] });
    expect(() => draw(broken)).toThrow("no such shape");
    expect(() => draw(broken)).not.toThrow();
  });
});

test("frees the least recently used builds once nothing is in use", () => {
  for (const name of NINE) layer.prepare(inHand(name));
  expect(layer.kept()).toBe(8);
  // "a" is still cached, while "cup", the oldest, was freed by the ninth build and must be built
  // again.
  layer.prepare(inHand("a"));
  layer.prepare(inHand("cup"));
  expect(builds).toEqual([...NINE, "cup"]);
});

describe("effects", () => {
  const sparks = (count: number) => {
    for (let i = 0; i < count; i++) layer.step(FRAME);
    return layer.sprites().length;
  };

  // Power is capped at 1.6, so 26 pieces of confetti become 41.6, rounded to 42; reduced motion
  // takes 0.4 of that, 16.64, rounded to 17. Steam with n 8 over 2 seconds starts 4 a second, and
  // none fades within the first.
  test.each([
    { name: "burst", fx: { kind: "confetti", at: "head", power: 3 }, frames: 1, count: 42 },
    {
      name: "reduced burst",
      fx: { kind: "confetti", at: "head", power: 3 },
      frames: 1,
      count: 17,
      isReduced: true,
    },
    {
      name: "stream",
      fx: { kind: "steam", at: "hand", power: 1, n: 8, dur: 2 },
      frames: 60,
      count: 4,
    },
    {
      name: "landing, whose dust the body draws",
      fx: { kind: "land", at: "feet", power: 1 },
      frames: 1,
      count: 0,
    },
  ] as const)("start the particles of a $name", ({ fx, frames, count, ...more }) => {
    reduced = "isReduced" in more;
    draw(still, { fx: [fx] });
    // Half a frame more, against rounding.
    layer.step(FRAME / 2);
    expect(sparks(frames)).toBe(count);
  });

  test("start at the hand that holds the prop and disappear with their layer", () => {
    nodes.armL.position.set(-2, 0, 0);
    // The anchor is found through the arm's world matrix, which must already hold the new
    // position.
    nodes.armL.updateWorldMatrix(true, false);
    draw(inHand("cup", "l"), { fx: [{ kind: "splash", at: "hand", power: 1 }] });
    // A burst starts in full even in a step of 0 seconds, and its particles haven't yet left the
    // anchor.
    layer.step(0);
    expect(layer.sprites()[0]?.x).toBeCloseTo(-2.0128);
    layer.show(false);
    expect([layer.sprites(), layer.meshes()]).toEqual([[], []]);
  });
});
