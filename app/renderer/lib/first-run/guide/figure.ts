/**
 * NAME     figure: the guide's character, as a 2D drawing or a 3D body
 * PURPOSE  The guide sends the same requests to either, and a failed 3D body falls back to 2D.
 * SCOPE    Drawing, skin, gaze, the hello and the 3D hand-off. The guide positions the element.
 */
import { attempt } from "../../common/attempt.ts";
import type { Point } from "../../common/geometry.ts";
import { createLog } from "../../common/log.ts";
import type { MoxelCharacter } from "../../moxel/character/index.ts";
import { MoxelLife } from "../../moxel/character/life/index.ts";
import { FIG } from "./place.ts";
import type { Mood } from "./pointing.ts";

/**
 * Owns what is drawn inside one element: 2D markup with an optional life attached, or a 3D body
 * that replaces it once loaded. The constructor draws 2D at once, and load3d may later swap the
 * body in. A failed or released body leads back through #drop3d to a fresh 2D drawing. Life and
 * body never run together, since each path that installs or keeps one stops the other. The hello
 * is shared state: #waved carries it across the switch, so a greeting finished in 2D is not
 * repeated in 3D.
 */
const log = createLog("first-run-guide");
/**
 * Passed to the 3D body as walkMs and used by the guide as the delay before a 2D wave, so both
 * work from one walk length.
 */
export const WALK_MS = 450;

export interface Beat {
  shown: boolean;
  firstTime: boolean;
  walked: boolean;
  fresh: boolean;
  cheer: boolean;
  mood: Mood;
}
export interface Body3d {
  setSkin(skin: string): void;
  mount(element: HTMLElement): void;
  beat(beat: Beat): void;
  stop(): void;
}
export interface Body3dRequest {
  doc: Document;
  skin: string;
  look: () => string;
  reduceMotion: () => boolean;
  life: () => boolean;
  walkMs: number;
  isOn: () => boolean;
  onFail: () => void;
}
export interface FigureOptions {
  doc: Document;
  character: Pick<typeof MoxelCharacter, "markup" | "applySkin">;
  skin?: string;
  reduceMotion?: () => boolean;
  life?: () => unknown;
  lifeApi?: Pick<typeof MoxelLife, "attach" | "GESTURES">;
  look?: () => string;
  guide3d?: { attach(request: Body3dRequest): Promise<Body3d | null> };
}

export class Figure {
  skin: string;
  body: Body3d | null = null;
  life: ReturnType<typeof MoxelLife.attach> | null = null;
  readonly #el: HTMLElement;
  readonly #options: FigureOptions;
  /**
   * Kept even when no life is running, so a redraw after a skin change can aim the eyes at the
   * same place.
   */
  #gaze: Point | null = null;
  #waved = false;
  /**
   * Once set, it stays set: a body that arrives late is stopped, and no new life is attached.
   */
  #released = false;

  constructor(el: HTMLElement, options: FigureOptions) {
    this.#el = el;
    this.#options = options;
    this.skin = options.skin || "turquoise";
    this.#draw();
  }

  reduceMotion(): boolean {
    return attempt(() => this.#options.reduceMotion?.()) ?? false;
  }

  /** `currentMood` returns null while the guide is not on screen. */
  async load3d(currentMood: () => Mood | null): Promise<void> {
    const { doc, look, guide3d } = this.#options;
    // Both options are needed; without either one the figure simply stays 2D.
    if (!guide3d || !look) return;
    try {
      const body = await guide3d.attach({
        doc,
        look,
        skin: this.skin,
        walkMs: WALK_MS,
        reduceMotion: () => this.reduceMotion(),
        life: () => this.#lifeIsOn(),
        isOn: () => currentMood() !== null,
        onFail: () => this.#drop3d(),
      });
      if (!body) return;
      // The guide may be released while attach is still pending. Nothing else would own this body
      // by then, so it has to be stopped here.
      if (this.#released) {
        body.stop();
        return;
      }
      this.#stopLife();
      this.body = body;
      body.setSkin(this.skin);
      body.mount(this.#el);
      const mood = currentMood();
      // Beats sent before the body arrived were dropped, so a guide already on screen replays its
      // state as a first beat. With a null mood the next show sends the beat instead.
      if (mood)
        this.beat({ shown: true, firstTime: true, walked: false, fresh: true, cheer: false, mood });
    } catch (error) {
      log.warn("staying in 2D", error);
      // If setSkin or mount threw, the body is already stored and must be stopped and replaced by
      // a drawing. If attach itself rejected, body is still null and the existing drawing is left
      // untouched.
      this.#drop3d();
    }
  }

  beat(beat: Beat): void {
    if (!this.body) return;
    // A first beat loses its firstTime flag when the hello has already happened, for example when
    // a 2D wave finished before the body loaded.
    attempt(() => this.body?.beat({ ...beat, firstTime: beat.firstTime && !this.#waved }));
    if (beat.firstTime) this.#waved = true;
  }

  /**
   * Life is synced before looking because this call may be what creates it. A null gaze is stored
   * but moves nothing.
   */
  lookAt(gaze: Point | null): void {
    this.#gaze = gaze;
    this.#syncLife();
    if (gaze) attempt(() => this.life?.look(gaze.x, gaze.y));
  }

  /** The hello counts only if it plays to its end. */
  wave(after: (ms: number, task: () => void) => void): void {
    const { life } = this;
    if (typeof attempt(() => life?.gesture("wave")) !== "number") return;
    after((this.#options.lifeApi ?? MoxelLife).GESTURES.wave.dur, () => {
      // The life is compared with the one that began the wave. If a redraw or a 3D body replaced
      // it midway, #waved stays false and the body may still greet.
      if (this.life === life) this.#waved = true;
    });
  }

  setSkin(skin: string): void {
    if (skin === "" || skin === this.skin) return;
    // Stored before either branch, so a later fallback from 3D draws the current skin.
    this.skin = skin;
    if (this.body) {
      attempt(() => this.body?.setSkin(skin));
      return;
    }
    // A truthy result means the drawing was recoloured in place. Otherwise it is redrawn, which
    // ends the life.
    if (attempt(() => this.#options.character.applySkin(this.#el, skin))) return;
    // Has to be read before #draw, which clears life.
    const wasAlive = this.life !== null;
    this.#draw();
    if (wasAlive) this.lookAt(this.#gaze);
  }

  release(): void {
    this.#released = true;
    this.#stopLife();
    this.#drop3d();
  }

  /**
   * Life goes first because replacing innerHTML removes the svg it was attached to.
   */
  #draw(): void {
    this.#stopLife();
    this.#el.innerHTML =
      attempt(() =>
        this.#options.character.markup({
          size: FIG.w,
          uid: "fr-guide",
          skin: this.skin,
          title: "",
        }),
      ) ?? "";
  }

  #drop3d(): void {
    const { body } = this;
    if (!body) return;
    // Cleared before stop, so an onFail raised while stopping finds no body and returns without a
    // second redraw.
    this.body = null;
    attempt(() => body.stop());
    this.#draw();
  }

  #lifeIsOn(): boolean {
    return attempt(() => this.#options.life?.()) === true;
  }

  /**
   * Runs on each lookAt, so a changed life or motion setting takes effect at the next show. An
   * existing life is kept rather than attached twice, and an inert one is not stored.
   */
  #syncLife(): void {
    if (this.#released || this.body || !this.#lifeIsOn() || this.reduceMotion()) {
      this.#stopLife();
      return;
    }
    const drawing = this.#el.querySelector("svg");
    if (this.life || !drawing) return;
    const life = attempt(() =>
      (this.#options.lifeApi ?? MoxelLife).attach(this.#el, drawing, { reduceMotion: false }),
    );
    if (!life || life.inert) return;
    this.life = life;
    attempt(() => life.own({ arms: true }));
  }

  #stopLife(): void {
    attempt(() => this.life?.stop());
    this.life = null;
  }
}
