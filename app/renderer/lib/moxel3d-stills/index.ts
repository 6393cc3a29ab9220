/**
 * NAME     moxel3d-stills: draws the main window's small pictures of Moxel in 3D
 * PURPOSE  Where Moxel is 3D, the pictures in Settings and setup are too. They do not move.
 * SCOPE    Exports createStills and Moxel3DStills, the page's own.
 * NOTES    A batch of pictures shares one body, whose GPU context is given back at once. After any
 *          failure the page keeps the 2D pictures.
 */
import type { MoxelSkin } from "#bridge/types/settings.ts";
import { createLog } from "../common/log.ts";
import { loadMoxel3d, type Moxel3d } from "../moxel3d/load.ts";
import { MoxelLook, releaseContext } from "../moxel3d/look.ts";
import { feetIn, GLYPH, unitPx } from "../moxel3d/resident3d/placing.ts";

const log = createLog("moxel-3d");
/** The longest wait for the shaders before the first picture. */
const WARM_MS = 1500;
/** Each picture is drawn this much larger and scaled down, or its edges show steps at small sizes. */
const OVERSIZE = 2;

interface Job {
  image: HTMLImageElement;
  skin: MoxelSkin;
}

export type Stills = ReturnType<typeof createStills>;

export function createStills({
  load = loadMoxel3d,
  probe = () => MoxelLook.probe(document),
}: { load?: () => Promise<Moxel3d>; probe?: typeof MoxelLook.probe | (() => Probed) } = {}) {
  /** By skin and width. */
  const drawn = new Map<string, string>();
  const pending = new Map<HTMLImageElement, MoxelSkin>();
  let probed: Probed | null = null;
  let failure: string | null = null;
  let queue = Promise.resolve();

  /** Whether this page can draw in 3D, whatever the setting. */
  function can3d(): boolean {
    probed ??= probe(document);
    return MoxelLook.choose({ ...probed, failed: failure }).look === "3d";
  }

  function wants3d(setting: unknown): boolean {
    return MoxelLook.normalize(setting) === "3d" && can3d();
  }

  /** Keeps the page in 2D from now on. */
  function fail(reason: string): void {
    failure ??= reason;
    log.info("pictures in 2D:", reason);
  }

  /** Shows Moxel in an image. The image's width decides the size. Without a change it does nothing. */
  function paint(image: HTMLImageElement, skin: MoxelSkin, setting: unknown): void {
    const is3d = wants3d(setting);
    const wanted = `${is3d ? "3d" : "2d"} ${skin}`;
    if (image.dataset["still"] === wanted) return;
    image.dataset["still"] = wanted;
    pending.delete(image);
    const ready = drawn.get(keyOf({ image, skin }));
    if (!is3d) image.src = flatPicture(skin);
    else if (ready) image.src = ready;
    else {
      // The earlier picture stays until this one is drawn.
      if (pending.size === 0) queue = queue.then(drawBatch);
      pending.set(image, skin);
    }
  }

  async function drawBatch(): Promise<void> {
    const jobs = [...pending].map(([image, skin]) => ({ image, skin }));
    pending.clear();
    if (jobs.length === 0) return;
    try {
      if (failure === null) await render(await load(), jobs, drawn);
    } catch (error) {
      fail(error instanceof Error ? error.message : "error");
    }
    for (const job of jobs) {
      // A later request for the same image wins.
      if (job.image.dataset["still"] !== `3d ${job.skin}`) continue;
      job.image.src = drawn.get(keyOf(job)) ?? flatPicture(job.skin);
    }
  }

  return { paint, wants3d, can3d, fail, failed: () => failure };
}

export const Moxel3DStills = createStills();

type Probed = ReturnType<typeof MoxelLook.probe>;

function flatPicture(skin: MoxelSkin): string {
  return `look/moxel/${skin}.svg`;
}

function keyOf({ image, skin }: Job): string {
  return `${skin}@${image.width}`;
}

/** Draws every job that is not in `drawn` yet, and adds it there. */
async function render(
  { T, Moxel3DBody, Moxel3DMind, Moxel3DPersonalities }: Moxel3d,
  jobs: readonly Job[],
  drawn: Map<string, string>,
): Promise<void> {
  const canvas = document.createElement("canvas");
  const body = Moxel3DBody.create(T, canvas);
  const { context } = body;
  try {
    const { look, reason } = MoxelLook.choose({ gpu: body.gpu() });
    if (look !== "3d") throw new Error(reason);
    await Promise.race([body.warm(), new Promise((done) => setTimeout(done, WARM_MS))]);
    const personality = Moxel3DPersonalities.personalityFor("turquoise");
    const mind = Moxel3DMind.create({ clips: [], personality, now: () => 0, reduce: true });
    mind.step();
    for (const job of jobs) {
      if (drawn.has(keyOf(job))) continue;
      body.setSize(OVERSIZE * unitPx(job.image.width));
      body.setSkin(job.skin);
      body.draw(mind.rig.pose, [], []);
      body.render(0);
      drawn.set(keyOf(job), copy(canvas, body, job.image.width));
    }
  } finally {
    body.dispose();
    releaseContext(context);
  }
}

/** Copies the figure into a picture of the 2D drawing's size, with its feet where those stand. */
function copy(
  canvas: HTMLCanvasElement,
  body: ReturnType<Moxel3d["Moxel3DBody"]["create"]>,
  w: number,
): string {
  const dims = { w, h: (w * GLYPH.h) / GLYPH.w };
  const scale = canvas.width / body.size().w;
  const [inPicture, onCanvas] = [feetIn(dims), body.feet()];
  const place = (feet: number, onCanvasFeet: number) =>
    Math.round((feet - onCanvasFeet / OVERSIZE) * scale);
  const picture = document.createElement("canvas");
  picture.width = Math.round(dims.w * scale);
  picture.height = Math.round(dims.h * scale);
  const paint = picture.getContext("2d");
  if (!paint) throw new Error("no 2D canvas");
  paint.imageSmoothingQuality = "high";
  paint.drawImage(
    canvas,
    place(inPicture.x, onCanvas.x),
    place(inPicture.y, onCanvas.y),
    canvas.width / OVERSIZE,
    canvas.height / OVERSIZE,
  );
  return picture.toDataURL();
}
