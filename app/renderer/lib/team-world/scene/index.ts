/**
 * NAME     scene: draws the office on the GPU
 * PURPOSE  A cutaway of two floors by the light of the user's hour. The page stands the Moxels on it.
 * SCOPE    TeamWorldScene. Holds no timer: the caller asks for each frame.
 */
import { clamp } from "../../common/geometry.ts";
import { createLog } from "../../common/log.ts";
import { PLATFORM_Z, STAIRS, stepHeight, UP } from "../floor-plan.ts";
import {
  type CameraMatrices,
  cameraMatrices,
  lookAt,
  type Matrix,
  multiply,
  orthographic,
  type Point3,
} from "../math.ts";
import { prng } from "../sim/prng.ts";
import { spotById } from "../sim/spots.ts";
import type { MoxelId } from "../sim/tasks.ts";
import { C, SKIN_RGB } from "./colours.ts";
import { backdrop, type DayLight, dayLight } from "./day-light.ts";
import {
  type Batch,
  createBatch,
  createPanel,
  createProgram,
  createShadowMap,
  type Program,
  type ShadowMap,
} from "./gpu.ts";
import { ARCADE, DESKS, monitorAt, SIGN_SPECS, SIGNS, TV, WINDOW } from "./layout.ts";
import type { Builder } from "./mesh-builder.ts";
import { buildGlass, buildOffice } from "./office.ts";
import { type BurstKind, MAX_PARTS, PART_REALS, Particles } from "./particles.ts";
import { LAMP_COUNT, type ProgramName, PROGRAMS } from "./shaders.ts";
import { drawSign } from "./signs.ts";

const log = createLog("team-world");

export interface Frame {
  /** Seconds since the first frame, and since the last. */
  time: number;
  dt: number;
  /** The user's local hour, with its fraction. */
  hour: number;
  /** The user's turn of the camera. */
  yaw: number;
  zoom: number;
  pan: readonly [x: number, z: number];
  /** The desks at work, by spot id. Progress is null while the task's size is unknown. */
  desks: ReadonlyMap<string, { progress: number | null; skin: MoxelId }>;
  playing: { tv: boolean; arcade: boolean };
  /** The system's appearance. */
  dark: boolean;
}

export interface Scene {
  /**
   * Draws one frame and returns the matrices it was drawn with, so that whatever is laid over the
   * canvas can line up with the same camera.
   */
  render(frame: Frame): CameraMatrices;
  /** In CSS pixels. `ratio` is the screen's pixel ratio. */
  resize(width: number, height: number, ratio: number): void;
  burst(kind: BurstKind, x: number, y: number, z: number, skin?: MoxelId | null): void;
  setReduceMotion(on: boolean): void;
  size(): { width: number; height: number };
  /** Gives the GPU context back at once. */
  dispose(): void;
}

export const TeamWorldScene = Object.freeze({
  create,
  dayLight,
  backdrop,
  STAIRS,
  PLATFORM_Z,
  stepHeight,
});

/** Returns null if the GPU cannot draw the office. */
function create(canvas: HTMLCanvasElement, { reduceMotion = false } = {}): Scene | null {
  // Both failures end in null: a missing WebGL2 context gives it without a log entry, while a
  // shader that fails to compile or link throws inside the constructor and is logged first.
  try {
    const gl = canvas.getContext("webgl2", {
      antialias: true,
      alpha: false,
      premultipliedAlpha: false,
      powerPreference: "low-power",
    });
    return gl && new Office(gl, reduceMotion);
  } catch (error) {
    log.warn("WebGL program failed:", error);
    return null;
  }
}

/** Warm light after dark: one lamp a desk, then the rooms'. */
const LAMPS: readonly Point3[] = [
  ...DESKS.map((id): Point3 => [(spotById(id)?.x ?? 0) - 0.2, 1.35, 2.25]),
  [6.4, UP + 1.4, -3.6],
  [-4.8, UP + 1.7, -3.2],
  [-4.2, UP + 1.7, -1.4],
  [-0.4, UP + 1.7, -3.1],
  [0.6, UP + 1.7, -1.2],
  [3, UP + 1.7, -2.9],
  [4.9, UP + 1.7, -1.3],
  [-5.9, 1.7, 4.9],
  [2.2, 1.9, 4.7],
  [5.3, 1.6, 2.9],
];
/**
 * The desks' lamps come first in the list, so if there are more than LAMP_COUNT, the rooms' lamps
 * at the end are the ones dropped. Flattened to three reals a lamp for the uniform.
 */
const LAMP_REALS = LAMPS.slice(0, LAMP_COUNT).flat();
const GROUND_Y = -3.2;
const MOTES = 36;
/** The shadows are drawn again once the sun has moved by this many hours. */
const SHADOW_HOURS = 0.05;

class Office implements Scene {
  readonly #gl: WebGL2RenderingContext;
  readonly #programs: Readonly<Record<ProgramName, Program>>;
  readonly #office: Batch;
  readonly #glass: Batch;
  readonly #ground: Batch;
  readonly #monitors: readonly (readonly [id: string, Batch])[];
  readonly #tv: Batch;
  readonly #arcade: Batch;
  readonly #window: Batch;
  readonly #signs: readonly { panel: Batch; texture: WebGLTexture }[];
  readonly #shadows: ShadowMap;
  readonly #particles: Particles;
  /**
   * One scratch array serves the motes and then the bursts within a frame, each written from the
   * front and uploaded before its own draw.
   */
  readonly #partReals = new Float32Array(MAX_PARTS * PART_REALS);
  readonly #parts: Batch;
  readonly #motes: readonly { x: number; z: number; y: number; phase: number }[];
  #reduceMotion: boolean;
  #lightProj: Matrix = [];
  /**
   * NaN makes the first comparison in #castShadows false, so the first frame always draws the
   * shadow map and fills #lightProj.
   */
  #shadowHour = NaN;
  #width = 1;
  #height = 1;
  #ratio = 1;

  constructor(gl: WebGL2RenderingContext, reduceMotion: boolean) {
    this.#gl = gl;
    this.#reduceMotion = reduceMotion;
    const program = (name: ProgramName) => createProgram(gl, PROGRAMS[name]);
    this.#programs = {
      mesh: program("mesh"),
      depth: program("depth"),
      sky: program("sky"),
      screen: program("screen"),
      sign: program("sign"),
      game: program("game"),
      window: program("window"),
      ground: program("ground"),
      part: program("part"),
    };
    // The attribute sizes add up to 10 reals a vertex, which must match what the builder pushes
    // into `vertices`.
    const mesh = ({ vertices }: Builder) => createBatch(gl, new Float32Array(vertices), [3, 3, 4]);
    this.#office = mesh(buildOffice());
    this.#glass = mesh(buildGlass());
    this.#monitors = DESKS.map((id) => [id, createPanel(gl, monitorAt(spotById(id)?.x ?? 0))]);
    this.#tv = createPanel(gl, TV);
    this.#arcade = createPanel(gl, ARCADE);
    this.#window = createPanel(gl, WINDOW);
    this.#ground = createPanel(gl, [
      [-15, GROUND_Y, 10],
      [15, GROUND_Y, 10],
      [15, GROUND_Y, -10],
      [-15, GROUND_Y, -10],
    ]);
    // Signs are matched to SIGN_SPECS by position in #paintSigns, so SIGNS and SIGN_SPECS must
    // list their keys in the same order.
    this.#signs = Object.values(SIGNS).map((corners) => ({
      panel: createPanel(gl, corners),
      texture: gl.createTexture(),
    }));
    // Painted at once, so that the first frame has signs. The second painting waits for the font
    // and is not awaited, as it handles its own failure.
    this.#paintSigns();
    void this.#repaintWithFont();
    this.#shadows = createShadowMap(gl);
    this.#parts = createBatch(gl, this.#partReals, [3, 4, 1], gl.DYNAMIC_DRAW);
    // The fixed seed gives the same motes in every run. They take four numbers each, 144 in all,
    // before the particles go on with the same generator, so a change to MOTES also changes the
    // bursts.
    const random = prng(2026);
    this.#motes = Array.from({ length: MOTES }, () => ({
      x: -8 + 16 * random(),
      z: -5 + 10 * random(),
      y: 0.4 + 3.4 * random(),
      phase: 6.28 * random(),
    }));
    this.#particles = new Particles(random);
  }

  render(frame: Frame): CameraMatrices {
    const gl = this.#gl;
    const light = dayLight(frame.hour);
    // A time of 0 holds still whatever the panels' shaders move by it, while the hour still
    // changes the light.
    const time = this.#reduceMotion ? 0 : frame.time;
    const aspect = this.#width / this.#height;
    const camera = cameraMatrices(frame.yaw, frame.zoom, aspect, frame.pan);
    const { viewProj } = camera;
    const { night, dusk } = light;
    // Must come before the viewport is set, because drawing the shadow map leaves its own viewport
    // behind, and before `lit` reads #lightProj.
    this.#castShadows(light);

    gl.viewport(0, 0, gl.drawingBufferWidth, gl.drawingBufferHeight);
    gl.clear(gl.COLOR_BUFFER_BIT | gl.DEPTH_BUFFER_BIT);
    // The sky and the ground are painted without the depth test, which also stops depth writes, so
    // the office drawn next covers them wherever it stands.
    gl.disable(gl.DEPTH_TEST);
    gl.disable(gl.BLEND);
    this.#programs.sky.use({ ...backdrop(light, frame.dark) });
    // No vertex array is bound here, as each batch unbinds its own, so the three corners come from
    // no buffer.
    gl.drawArrays(gl.TRIANGLES, 0, 3);
    gl.enable(gl.BLEND);
    gl.blendFunc(gl.SRC_ALPHA, gl.ONE_MINUS_SRC_ALPHA);
    this.#programs.ground.use({ viewProj });
    this.#ground.draw();
    gl.disable(gl.BLEND);

    gl.enable(gl.DEPTH_TEST);
    gl.enable(gl.CULL_FACE);
    // No sampler uniform is ever set, so each keeps its initial unit, 0, and every texture has to
    // be bound there.
    gl.activeTexture(gl.TEXTURE0);
    gl.bindTexture(gl.TEXTURE_2D, this.#shadows.texture);
    const lit = {
      viewProj,
      lightProj: this.#lightProj,
      sun: light.sun,
      night,
      dusk,
      lamps: LAMP_REALS,
    };
    this.#programs.mesh.use({ ...lit, opacity: 1 });
    this.#office.draw();
    // Culling is for the closed office mesh only. The panels, the glass and the next shadow pass
    // are drawn from both sides.
    gl.disable(gl.CULL_FACE);
    this.#drawPanels(frame, { viewProj, time, night, dusk, hour: light.hour });

    gl.enable(gl.BLEND);
    // Glass and particles are still tested against the solid office, but write no depth, so a pane
    // cannot hide the particles drawn after it.
    gl.depthMask(false);
    // The signs have put their own textures on this unit, so the shadow map is bound again for the
    // mesh program.
    gl.bindTexture(gl.TEXTURE_2D, this.#shadows.texture);
    this.#programs.mesh.use({ ...lit, opacity: 0.2 });
    this.#glass.draw();
    this.#drawParts(frame, viewProj, light);
    // Clearing depth obeys this mask too: left off, the next frame would keep the old depths.
    gl.depthMask(true);
    return camera;
  }

  /**
   * The ratio is held between 1 and 2 to limit the pixels drawn. A size of 800.6 by 600 at a ratio
   * of 3 becomes 800 by 600 with a canvas of 1600 by 1200. The floor of 1 keeps the aspect finite
   * when the canvas is hidden.
   */
  resize(width: number, height: number, ratio: number): void {
    this.#ratio = clamp(ratio, 1, 2);
    this.#width = Math.max(1, Math.floor(width));
    this.#height = Math.max(1, Math.floor(height));
    const { canvas } = this.#gl;
    const across = Math.floor(this.#width * this.#ratio);
    const down = Math.floor(this.#height * this.#ratio);
    if (canvas.width === across && canvas.height === down) return; // setting a size clears the picture
    canvas.width = across;
    canvas.height = down;
  }

  burst(...burst: Parameters<Scene["burst"]>): void {
    if (!this.#reduceMotion) this.#particles.burst(...burst);
  }

  setReduceMotion(on: boolean): void {
    this.#reduceMotion = on;
    // Parts are no longer stepped in this mode, so any left over would reappear in mid-flight once
    // it is turned off.
    if (on) this.#particles.clear();
  }

  size(): { width: number; height: number } {
    return { width: this.#width, height: this.#height };
  }

  /**
   * Losing the context frees everything made with it, so nothing is deleted one by one. The scene
   * cannot draw afterwards. Does nothing where the extension is missing.
   */
  dispose(): void {
    this.#gl.getExtension("WEBGL_lose_context")?.loseContext();
  }

  #castShadows({ hour, sun }: DayLight): void {
    // After a drawing at 12.00, an hour of 12.04 keeps the map and 12.06 draws it again. The step
    // from 23.99 to 0 counts as a large move, so midnight redraws too.
    if (Math.abs(hour - this.#shadowHour) < SHADOW_HOURS) return;
    this.#shadowHour = hour;
    const gl = this.#gl;
    const middle: Point3 = [0, 1.5, 0.7];
    // `sun` has length 1, so the eye stands 20 units from the middle of the office, looking back
    // at it.
    const eye: Point3 = [middle[0] + sun[0] * 20, middle[1] + sun[1] * 20, middle[2] + sun[2] * 20];
    this.#lightProj = multiply(orthographic(10, 10, 40), lookAt(eye, middle));
    // Depth is written only while the test is on, and it is still off when the first frame gets
    // here.
    gl.enable(gl.DEPTH_TEST);
    this.#shadows.render(() => {
      this.#programs.depth.use({ lightProj: this.#lightProj });
      this.#office.draw();
    });
  }

  #drawPanels(
    { desks, playing }: Frame,
    shared: { viewProj: Matrix; time: number; night: number; dusk: number; hour: number },
  ): void {
    for (const [id, panel] of this.#monitors) {
      const desk = desks.get(id);
      const skin = desk ? SKIN_RGB[desk.skin] : C.ink;
      // -1 stands for no progress to show, and a real 0 is kept. `busy` tells a desk at work on a
      // task of unknown size from an empty one.
      const progress = desk?.progress ?? -1;
      this.#programs.screen.use({ ...shared, skin, progress, busy: desk ? 1 : 0 });
      panel.draw();
    }
    for (const [panel, arcade, isPlayed] of [
      [this.#tv, 0, playing.tv],
      [this.#arcade, 1, playing.arcade],
    ] as const) {
      this.#programs.game.use({ ...shared, arcade, playing: isPlayed ? 1 : 0 });
      panel.draw();
    }
    this.#programs.window.use(shared);
    this.#window.draw();
    this.#programs.sign.use(shared);
    for (const { panel, texture } of this.#signs) {
      this.#gl.bindTexture(this.#gl.TEXTURE_2D, texture);
      panel.draw();
    }
  }

  #drawParts({ dt, time }: Frame, viewProj: Matrix, { night }: DayLight): void {
    if (this.#reduceMotion) return;
    const gl = this.#gl;
    // Uploads the whole scratch array but draws only the first `count` points, so stale reals
    // beyond them do no harm.
    const draw = (count: number, soft: number) => {
      this.#parts.write(this.#partReals);
      this.#programs.part.use({ viewProj, ratio: this.#ratio, soft });
      this.#parts.draw(gl.POINTS, count);
    };
    this.#motes.forEach(({ x, z, y, phase }, i) => {
      const drift = time * 0.12 + phase;
      const at = [x + Math.sin(drift) * 0.5, y + Math.sin(drift * 1.7) * 0.3, z];
      // By day the opacity swings between 0.04 and 0.28. At full night it is scaled by 0.4, to
      // between 0.016 and 0.112.
      const opacity = (0.16 + 0.12 * Math.sin(drift * 3)) * (1 - night * 0.6);
      // Three reals of place, three of colour, the opacity and the size fill the 3, 4, 1 layout of
      // #parts. PART_REALS must stay at that sum, and MAX_PARTS at no less than MOTES, or `set`
      // throws.
      this.#partReals.set([...at, ...C.cream, opacity, 4], i * PART_REALS);
    });
    draw(MOTES, 1);
    this.#particles.step(dt);
    if (this.#particles.count === 0) return;
    this.#particles.write(this.#partReals);
    draw(this.#particles.count, 0);
  }

  #paintSigns(): void {
    const gl = this.#gl;
    const pen = document.createElement("canvas").getContext("2d");
    if (!pen) return;
    // One canvas is reused for all the signs, so each is uploaded before the next is drawn over
    // it.
    Object.values(SIGN_SPECS).forEach((spec, i) => {
      drawSign(pen, spec);
      gl.bindTexture(gl.TEXTURE_2D, this.#signs[i]?.texture ?? null);
      gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, gl.RGBA, gl.UNSIGNED_BYTE, pen.canvas);
      // Mipmaps keep the lettering from shimmering when a sign is small on screen. They are made
      // from the image just uploaded, so each repaint has to make them again.
      gl.generateMipmap(gl.TEXTURE_2D);
      gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, gl.LINEAR_MIPMAP_LINEAR);
      gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE);
      gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_T, gl.CLAMP_TO_EDGE);
    });
  }

  /** Until the face has loaded, the signs are in the system's. */
  async #repaintWithFont(): Promise<void> {
    try {
      const weights = [600, 700, 800];
      // Drawing on a canvas does not wait for a font, so each weight is loaded explicitly. If one
      // fails, the signs are not repainted.
      await Promise.all(weights.map((weight) => document.fonts.load(`${weight} 64px Urbanist`)));
      // The scene may have been disposed of during the wait.
      if (!this.#gl.isContextLost()) this.#paintSigns();
    } catch {
      log.info("the signs keep the system's face");
    }
  }
}
