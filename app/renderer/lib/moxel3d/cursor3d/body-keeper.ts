/**
 * NAME     body-keeper: makes and releases the pen cursor's 3D body
 * PURPOSE  One canvas and one GPU context serve the page, made before they are needed.
 * SCOPE    Exports BodyKeeper.
 */
import type { Object3D } from "three";
import { attempt } from "../../common/attempt.ts";
import { type Body, Moxel3DBody } from "../body/index.ts";
import type { Library } from "../library.ts";
import { type FrameBudget, MoxelLook, releaseContext } from "../look.ts";
import { Moxel3DProps } from "../props/index.ts";
import { PEN_CLIP, type Pencil, penKinds } from "./pencils.ts";

/** The first lost context is survived. */
const LOSSES = 2;
/** Pixels per rig unit of a cursor at its usual size. */
const CURSOR_PPU = 40;

export interface PenBody {
  body: Body;
  canvas: HTMLCanvasElement;
  tips: ReadonlyMap<Pencil, Object3D>;
  budget: FrameBudget;
  /** Ends the listener for a lost context. */
  released: AbortController;
}

export interface KeeperOptions {
  load: () => Promise<Library>;
  onReady: () => void;
  /** After a final failure the cursor stays in 2D. */
  onFail: (reason: string, isFinal: boolean) => void;
}

export class BodyKeeper {
  readonly #options: KeeperOptions;
  #ready: PenBody | null = null;
  /** A new one for each making, so that one that was dropped ends unseen. */
  #making: object | null = null;
  #losses = 0;

  constructor(options: KeeperOptions) {
    this.#options = options;
  }

  get ready(): PenBody | null {
    return this.#ready;
  }

  /** Does nothing while a body exists or is being made. */
  make(skin: string): void {
    if (!this.#ready && !this.#making) void this.#make(skin);
  }

  drop(): void {
    this.#making = null;
    if (this.#ready) release(this.#ready);
    this.#ready = null;
  }

  async #make(skin: string): Promise<void> {
    const making = {};
    this.#making = making;
    let pen: PenBody | null = null;
    try {
      const T = await this.#options.load().catch(() => {
        throw new Error("no 3D library");
      });
      if (this.#making !== making) return;
      pen = this.#build(T, skin);
      await pen.body.warm();
      await pen.body.prepare(PEN_CLIP);
      if (this.#making !== making) return release(pen);
      this.#making = null;
      this.#ready = pen;
    } catch (error) {
      if (pen) release(pen);
      if (this.#making !== making) return;
      this.#making = null;
      return this.#options.onFail(reasonOf(error), true);
    }
    this.#options.onReady();
  }

  #build(T: Library, skin: string): PenBody {
    const canvas = document.createElement("canvas");
    canvas.className = "moxel-3d-canvas moxel-3d-cursor";
    canvas.ariaHidden = "true";
    canvas.style.cssText =
      "position: fixed; left: 0; top: 0; transform-origin: 0 0; pointer-events: none; visibility: hidden";
    const released = new AbortController();
    canvas.addEventListener("webglcontextlost", () => this.#onLost(), { signal: released.signal });

    const tips = new Map<Pencil, Object3D>();
    const kinds = new Map([...Moxel3DProps.KINDS, ...penKinds(tips)]);
    const body = Moxel3DBody.create(T, canvas, {
      ppu: CURSOR_PPU,
      skin,
      props: {
        createLayer: (lib, options) => Moxel3DProps.createLayer(lib, { ...options, kinds }),
      },
    });
    const pen = { body, canvas, tips, budget: MoxelLook.createBudget(), released };
    const { look, reason } = MoxelLook.choose({ gpu: body.gpu() });
    const fault = look === "3d" ? (body.props() ? "" : "no props") : reason;
    if (!fault) return pen;
    release(pen);
    throw new Error(fault);
  }

  #onLost(): void {
    const isFinal = ++this.#losses >= LOSSES;
    this.drop();
    this.#options.onFail(isFinal ? "context lost twice" : "context lost", isFinal);
  }
}

function release({ body, canvas, released }: PenBody): void {
  released.abort();
  const { context } = body;
  body.dispose();
  releaseContext(context);
  attempt(() => canvas.remove());
}

function reasonOf(error: unknown): string {
  const message = error instanceof Error ? error.message : "";
  return /webgl|context/i.test(message) ? "no WebGL" : message || "errors";
}
