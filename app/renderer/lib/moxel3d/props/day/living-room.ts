/**
 * NAME     living-room: the television, its remote and the game pad
 * PURPOSE  The picture, the clicks and the thumbs move by themselves.
 * SCOPE    Prop kinds and an item.
 */
import type { Mesh, Object3D } from "three";
import { smoothstep, TURN } from "../../rig/maths.ts";
import type { Triple } from "../../rig/types.ts";
import type { Kit } from "../kit.ts";
import type { PropItem, PropKind } from "../registry.ts";
import { loopShare, loopTime } from "./motions.ts";

const LIGHT_TEAL = "#4FC4B4";
const CREAM = "#F7FAF9";

/** When the remote is pressed, in percent of the loop. */
const CLICKS = [22.8, 28.8, 86.3] as const;

export const tvRemote: PropKind = {
  mount: "hand",
  points: [
    [0, -0.06, 0, 0.1],
    [0, -0.17, 0, 0.05],
  ],
  build(kit) {
    const { night, slate, rose } = kit.COLORS;
    // Both arcs share this one material, so a single opacity in `update` fades them together.
    const signal = kit.mat(LIGHT_TEAL, { opacity: 0, tag: "tv-remote" });
    // A 120 degree arc turned by 210 runs from 210 to 330 degrees, so it bulges along -y, away
    // from the remote's far end at y -0.145.
    const arc = (ring: number, y: number) =>
      kit.torus(ring, 0.0055, null, {
        material: signal,
        arc: 120,
        at: [0, y, 0],
        rot: [0, 0, 210],
      });
    return {
      object: kit.group([
        kit.box(0.052, 0.17, 0.032, night, { r: 0.014, at: [0, -0.06, 0] }),
        kit.box(0.056, 0.174, 0.026, slate, { r: 0.012, at: [0, -0.06, -0.004] }),
        kit.sphere(0.011, rose, { at: [0, -0.119, 0.016] }),
        kit.sphere(0.008, LIGHT_TEAL, { at: [0, -0.089, 0.016] }),
        arc(0.024, -0.16),
        arc(0.036, -0.182),
      ]),
      update(t) {
        const u = 100 * loopShare("tv", t);
        // Each pulse swells just before its click and then dies away. For 22.8 it starts at 22.2,
        // is full from 22.8 to 23.2 and is gone at 24.
        const pulses = CLICKS.map(
          (c) => smoothstep(c - 0.6, c, u) * (1 - smoothstep(c + 0.4, c + 1.2, u)),
        );
        // `loopShare` wraps for times before the loop too, so without this test the signal could
        // flash during the clip's beginning. The pulses do not overlap, so the largest one is the
        // one in progress.
        signal.opacity = loopTime("tv", t) < 0 ? 0 : Math.max(...pulses);
      },
    };
  },
};

const SCREEN = { w: 0.3168, h: 0.1872 };
const BODY_Y = 0.1948;

/**
 * Only the picture on show is played, so `play` must work out its whole state from `t` and not
 * count on having run in the frame before.
 */
interface Channel {
  readonly picture: Object3D;
  readonly play: (t: number) => void;
}

/**
 * The 2 in the range of `channel` is the last index of the `channels` list in `build`. A further
 * picture needs both changed.
 */
export const tvSet: PropItem = {
  params: { channel: [0, 2, 0], flash: [0, 1, 0] },
  box: [0.45, 0.43, 0.12],
  build(kit) {
    const { coral, roseDeep, slate, sun } = kit.COLORS;
    // The order gives the channel numbers: 0 the ball, 1 the news, 2 the sunrise.
    const channels = [ball(kit), news(kit), sunrise(kit)];
    // It lies in front of every picture: a scene sits at 0.002 and its parts add at most 0.002,
    // which makes 0.004 against 0.006 here.
    const flash = kit.panel(SCREEN.w, SCREEN.h, CREAM, {
      basic: true,
      opacity: 0,
      tag: "tv-flash",
      at: [0, 0, 0.006],
    });
    const screen = kit.group(
      [kit.panel(SCREEN.w, SCREEN.h, "#0A1413"), ...channels.map(({ picture }) => picture), flash],
      { at: [0, BODY_Y + 0.012, 0.042] },
    );
    // Half of 0.2736, the full height of the body. The box below is made 0.04 smaller, twice its
    // radius, because the kit's rounding adds that back. The top is thus at 0.3316, where the
    // antennas start, and the underside at 0.058, where the legs start.
    const top = BODY_Y + 0.1368;
    const object = kit.group([
      kit.box(0.3744 - 0.04, 0.2736 - 0.04, 0.08, coral, { r: 0.02, at: [0, BODY_Y, 0] }),
      kit.box(0.3464, 0.2456, 0.06, roseDeep, { r: 0.02, at: [0, BODY_Y, -0.012] }),
      kit.rod([-0.05, top, 0], [-0.09, top + 0.09, -0.01], 0.006, slate),
      kit.rod([0.04, top, 0], [0.08, top + 0.09, -0.01], 0.006, slate),
      kit.sphere(0.011, sun, { at: [-0.09, top + 0.09, -0.01] }),
      kit.sphere(0.011, sun, { at: [0.08, top + 0.09, -0.01] }),
      kit.rod([-0.09, 0.058, 0], [-0.12, 0, 0.01], 0.008, slate),
      kit.rod([0.09, 0.058, 0], [0.12, 0, 0.01], 0.008, slate),
      screen,
    ]);
    return {
      object,
      update({ channel = 0, flash: glare = 0 }, t) {
        // A value between two channels shows the nearer one, so 0.4 gives picture 0 and 0.5 gives
        // picture 1. Pictures switch and do not blend.
        const shown = Math.round(channel);
        for (const [i, { picture, play }] of channels.entries()) {
          picture.visible = i === shown;
          if (picture.visible) play(t);
        }
        // Even a full flash stops at 0.85, so the picture still shows through faintly.
        setOpacity(flash, 0.85 * glare);
      },
    };
  },
};

/**
 * A three.js mesh may carry a list of materials, and such a mesh is left as it is.
 */
function setOpacity(mesh: Mesh, opacity: number): void {
  if (!Array.isArray(mesh.material)) mesh.material.opacity = opacity;
}

/** A full-screen picture. Its parts lie a little in front of each other. */
function scene(kit: Kit, background: string, parts: readonly Object3D[]): Object3D {
  const flat = kit.panel(SCREEN.w, SCREEN.h, background, { basic: true });
  return kit.group([flat, ...parts], { at: [0, 0, 0.002] });
}

const lit = { basic: true };

/** A ball hops across the picture and back. */
function ball(kit: Kit): Channel {
  const { tealDeep, sun } = kit.COLORS;
  const [w, h] = [SCREEN.w / 2, SCREEN.h / 2];
  const hopping = kit.disc(0.02304, sun, lit);
  const picture = scene(kit, "#12312D", [
    kit.panel(SCREEN.w, 0.0288, tealDeep, { ...lit, at: [0, 0.0144 - h, 0.001] }),
    hopping,
  ]);
  return {
    picture,
    play(t) {
      // One trip there and back takes 2.4 s. `across` goes from 0 to 1 and back, and the absolute
      // sine makes two hops of each crossing. At t = 0.3, `across` is 0.25 and the ball is at the
      // top of its first hop, 0.105 above the lower edge.
      const u = (t / 2.4) % 1;
      const across = u < 0.5 ? 2 * u : 2 - 2 * u;
      const height = 0.035 + 0.07 * Math.abs(Math.sin(TURN * across));
      hopping.position.set(-w + 0.03 + across * (SCREEN.w - 0.06), -h + height, 0.002);
    },
  };
}

/** A newsreader over a line of text that blinks. */
function news(kit: Kit): Channel {
  const { sky, rose } = kit.COLORS;
  const line = kit.panel(0.2736, 0.0288, rose, {
    ...lit,
    opacity: 1,
    tag: "tv-news",
    at: [0, -0.0684, 0.002],
  });
  const picture = scene(kit, "#16283F", [
    kit.disc(0.03024, sky, { ...lit, at: [0, 0.03, 0.001] }),
    kit.panel(0.1152, 0.0648, sky, { ...lit, at: [0, -0.03, 0.001] }),
    line,
  ]);
  // The line is full for 0.3 s and dimmed to 0.55 for the next 0.3 s, so it never vanishes.
  return { picture, play: (t) => setOpacity(line, (t / 0.6) % 1 < 0.5 ? 1 : 0.55) };
}

function sunrise(kit: Kit): Channel {
  const { teal, sun } = kit.COLORS;
  const rising = kit.disc(0.0396, sun, { ...lit, at: [0, 0, 0.001] });
  const picture = scene(kit, "#2A2410", [
    rising,
    kit.panel(SCREEN.w, 0.0432, teal, { ...lit, at: [0, -0.072, 0.002] }),
  ]);
  return {
    picture,
    play(t) {
      // The disc sways about one spot every 2.4 s, and is largest when highest. Its lower edge
      // gets down to about -0.042, which keeps it clear of the strip, whose top is at -0.0504.
      const wave = Math.sin((TURN * t) / 2.4);
      rising.scale.setScalar(0.99 + 0.09 * wave);
      rising.position.y = 0.005 + 0.011 * wave;
    },
  };
}

/** The kit's rounding lifts the pad's top by this much. */
const PAD_ROUND = 0.027;
const PAD = "#8466C6";
/**
 * The thumb's resting place at height 0.077. Both kinds of control set the thumb from here in each
 * frame, so their offsets do not add up over time.
 */
const THUMB: Triple = [-0.07, 0.05 + PAD_ROUND, 0.07];
const DEFAULT_LIMB = "#17CCBC";

export function padHalf(which: "stick" | "buttons"): PropKind {
  return {
    mount: "hand",
    points: [0, -0.08, -0.16, -0.235].map((x) => [x, 0.005, x ? 0.07 : 0.05, x ? 0.04 : 0.045]),
    build(kit) {
      // The kit's own limb material is used if there is one. Otherwise the thumb takes the skin's
      // limb colour, or the default.
      const thumb = kit.capsule(0.019, 0.03, kit.skin?.limb ?? DEFAULT_LIMB, {
        at: THUMB,
        rot: [90, 0, 0],
        ...(kit.limb && { material: kit.limb }),
      });
      // The thumb is built here and added to the group below, but the chosen controls move it.
      // That is why `parts` leaves it out.
      const { parts, play } = which === "stick" ? stick(kit, thumb) : buttons(kit, thumb);
      return {
        object: kit.group([
          kit.box(0.27, 0.055, 0.13, PAD, { r: PAD_ROUND, at: [-0.12, 0.005, 0.07] }),
          kit.box(0.272, 0.02, 0.12, "#3E4B48", { r: 0.009, at: [-0.12, -0.016, 0.07] }),
          kit.box(0.2, 0.006, 0.016, "#B9A6E0", { r: 0.003, at: [-0.12, 0.061, 0.115] }),
          kit.sphere(0.05, PAD, { at: [0, -0.01, 0.06], scale: [1, 0.9, 1.15] }),
          // The figure holds the pad tipped toward the viewer, who sees the grips at the bottom.
          kit.capsule(0.04, 0.05, PAD, { at: [0, 0, 0.14], rot: [90, 0, -14] }),
          thumb,
          ...parts,
        ]),
        update: (t) => play(loopTime("gaming", t)),
      };
    },
  };
}

interface Controls {
  readonly parts: Object3D[];
  readonly play: (tau: number) => void;
}

/** The thumb circles the stick. */
function stick(kit: Kit, thumb: Object3D): Controls {
  // The lever has the same x and z as `THUMB`, so the circling thumb stays centred on it.
  const lever = kit.group(
    [
      kit.cyl(0.032, 0.034, 0.012, "#2E3A38"),
      kit.cyl(0.012, 0.012, 0.02, "#2E3A38", { at: [0, 0.012, 0] }),
    ],
    { at: [-0.07, 0.034 + PAD_ROUND, 0.07] },
  );
  return {
    parts: [lever],
    play(tau) {
      const angle = (TURN * tau) / 0.6;
      const [dx, dz] = [0.009 * Math.cos(angle), 0.008 * Math.sin(angle)];
      thumb.position.set(THUMB[0] + dx, THUMB[1], THUMB[2] + dz);
      // These are radians: 18 times 0.009 is 0.162, about 9 degrees. The signs tip the lever's top
      // toward the side where the thumb is.
      lever.rotation.set(18 * dz, 0, -18 * dx);
    },
  };
}

const PRESS_S = 0.48;
/**
 * Taking away the floor keeps the share between 0 and 1 for negative times too, where a plain
 * remainder would turn negative. The second button's shifted clock and the clip's beginning both
 * need this.
 */
const share = (tau: number) => tau / PRESS_S - Math.floor(tau / PRESS_S);

/** Two presses in each round, the second on the other button. */
function buttons(kit: Kit, thumb: Object3D): Controls {
  const button = (color: string, at: Triple, tag: string) => {
    // Each button has its own material, so that one can light up without the other.
    const material = kit.mat(color, { rough: 0.4, glow: color, glowK: 0.2, tag });
    return { material, object: kit.sphere(0.021, null, { material, at, scale: [1, 0.6, 1] }) };
  };
  const pair = [
    button(kit.COLORS.sun, [-0.095, 0.033 + PAD_ROUND, 0.05], "pad-first"),
    button(kit.COLORS.coral, [-0.055, 0.033 + PAD_ROUND, 0.085], "pad-second"),
  ];
  return {
    parts: pair.map(({ object }) => object),
    play(tau) {
      const u = share(tau);
      // The depth reaches 1 at 0.2 and again at 0.7 of the round, and is back at 0 at 0.5 and 1.
      // Going down takes 0.2 of the round and coming up 0.3.
      const depth =
        u < 0.5 ? Math.min(u / 0.2, 1 - (u - 0.2) / 0.3) : Math.min((u - 0.5) / 0.2, (1 - u) / 0.3);
      // The thumb is over the second button from 0.35 to 0.85, which takes in that button's
      // deepest point at 0.7. It jumps across at half depth.
      const away = u > 0.35 && u < 0.85 ? 0.03 : 0;
      thumb.position.set(THUMB[0] + away, THUMB[1] - 0.012 * depth, THUMB[2] + away);
      for (const [i, { material }] of pair.entries()) {
        // The second button runs half a round late, so its glow from 0.18 to 0.45 falls at 0.68 to
        // 0.95 of the round, just as its own press gets deepest.
        const pressed = share(tau - (i * PRESS_S) / 2);
        if ("emissiveIntensity" in material)
          material.emissiveIntensity = pressed >= 0.18 && pressed < 0.45 ? 1 : 0.2;
      }
    },
  };
}
