/**
 * NAME     studio-player: photographs the Edit Studio's player, without a session behind its page
 * SCOPE    openStudioPlayer, after a build
 */
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import sharp from "sharp";
import { createShell } from "#dev/shell/index.ts";
import { createStudioMedia, PRIVILEGES, SCHEME } from "#main/editing/studio/media.ts";
import { forWindow } from "#main/editing/studio/session/window-spec.ts";
import { windowOptions } from "#main/editing/studio/window.ts";
import { defaultSpec } from "#main/jobs/edit-spec/index.ts";
import { inApp } from "#main/shared/paths.ts";
import type { RenderSpecWire, SpineClipWire } from "#main/shared/render-spec-wire.ts";
import type { StudioState } from "#page/lib/edit-studio/studio-state.ts";

/**
 * The window and the media handler must name the same partition, or the page's requests would go
 * to a session without the handler.
 */
const PARTITION = "studio-media";
const BOUNDS = { x: 0, y: 0, width: 1900, height: 1060 };
/** The page draws its text and the frame that it went to. */
const SETTLE_MS = 500;
const TRY_MS = 100;
/**
 * With 100 ms between tries, a wait gives up after about a minute.
 */
const MAX_TRIES = 600;

type StandIns = NonNullable<StudioState["ctx"]["fontStandIns"]>;

/**
 * One window and one current state serve all pictures, so a picture must be finished before the
 * next is asked for.
 */
export interface StudioPlayer {
  /** Returns a PNG of the player at a frame of the movie. */
  picture(spec: RenderSpecWire, frame: number): Promise<Buffer>;
  close(): Promise<void>;
}

/**
 * Starts a shell on a throwaway data folder, answers the page's channels from local variables, and
 * loads the page once. Each picture then swaps the state and drives that same page.
 */
export async function openStudioPlayer(fontStandIns: StandIns): Promise<StudioPlayer> {
  const data = mkdtempSync(join(tmpdir(), "ottervale-player-"));
  const dev = await createShell({ data, deferReady: true });
  const { shell, host } = dev;
  // Electron takes privileged schemes only before the app is ready, which is why readiness is
  // deferred and released on the next line.
  shell.protocol.registerSchemesAsPrivileged([{ scheme: SCHEME, privileges: PRIVILEGES }]);
  dev.becomeReady();
  await shell.app.whenReady();
  const media = createStudioMedia();
  shell.session
    .fromPartition(PARTITION)
    .protocol.handle(SCHEME, (request) => media.handle(request));

  // The handlers read these three when the page asks, so giving them new values is enough to
  // change the answer.
  let state: StudioState | null = null;
  let logo: object = { ok: false };
  let revision = 0;
  shell.ipcMain.handle("studio:state", () => state ?? { ok: false, why: "closed" });
  shell.ipcMain.handle("studio:logo", () => logo);
  // The page may ask for these as well; a plain refusal answers it, where a channel without a
  // handler would raise an error.
  for (const channel of ["studio:stills", "studio:bed"])
    shell.ipcMain.handle(channel, () => ({ ok: false }));
  const window = new shell.BrowserWindow(
    windowOptions({ bounds: BOUNDS, dark: false, isMac: true, partition: PARTITION }),
  );
  // Loaded after all handlers are in place, because the page can ask for its state as soon as it
  // runs.
  await window.loadFile(inApp("renderer", "studio.html"));
  window.show();
  const run = (code: string) => window.webContents.executeJavaScript(code);
  const until = async (code: string) => {
    for (let tries = 0; !(await run(code)); tries++) {
      if (tries === MAX_TRIES) throw new Error(`The page never got so far: ${code}`);
      await pause(TRY_MS);
    }
  };

  /** Shows the edit as a new version, which the page opens at its first frame. */
  async function open(spec: RenderSpecWire): Promise<void> {
    // Videos alone get a URL of the media scheme; the logo travels as a data URL through its own
    // channel.
    const urls = new Map<string, string>();
    for (const { id, kind, file } of spec.media) {
      const url = kind === "video" ? await media.mint(file) : null;
      if (url) urls.set(id, url);
    }
    const logoFile = spec.media.find(({ id }) => id === spec.logo?.media)?.file;
    if (logoFile) logo = await readLogo(logoFile);
    // The number only grows, so the text waited for below cannot already stand there from an
    // earlier version.
    revision += 1;
    const hasLogo = logoFile !== undefined;
    state = madeState(forWindow(spec, urls), { revision, hasLogo, fontStandIns });
    // Sent after the state is replaced: a page that asks at once must get the new one.
    window.webContents.send("studio:state-changed");
    await until(
      `document.querySelector(".ws-tl-bar")?.textContent.includes("Version ${revision}")`,
    );
  }

  return {
    async picture(spec, frame) {
      const video = spec.video.flatMap((clip) => splitAt(clip, frame));
      await open({ ...spec, video });
      // The index of the clip that starts at the frame is also the number of cuts to step over.
      // For frame 30 of a clip from 0 to 96, the split gives 0 to 30 and 30 to 96, so one click;
      // frame 0 needs none.
      const cuts = video.findIndex(({ seq }) => seq.start === frame);
      for (let cut = 0; cut < cuts; cut++)
        await run(`document.querySelector("[data-key='preview.next']").click()`);
      await until(
        `(({ seeking, readyState }) => !seeking && readyState >= 2)(document.querySelector("video.is-shown"))`,
      );
      await pause(SETTLE_MS);
      // The page measures in CSS pixels and the picture is cut in device pixels: at a ratio of 2,
      // an x of 100 becomes 200.
      const [left = 0, top = 0, width = 0, height = 0]: number[] = JSON.parse(
        String(
          await run(
            `(({ x, y, width, height }) => JSON.stringify([x, y, width, height].map((length) => Math.round(length * devicePixelRatio))))(document.querySelector(".ws-frame").getBoundingClientRect())`,
          ),
        ),
      );
      const [shown] = host.windows;
      return sharp(await shown?.webContents.picture())
        .extract({ left, top, width, height })
        .png()
        .toBuffer();
    },
    async close() {
      // The shell stops first, so that it no longer uses the folder being removed.
      await dev.stop();
      rmSync(data, { recursive: true, force: true });
    },
  };
}

/** The player stops at cuts only. */
function splitAt(clip: SpineClipWire, frame: number): SpineClipWire[] {
  const { seq, src } = clip;
  // At either edge there is already a cut, and splitting would make an empty clip.
  if (frame <= seq.start || frame >= seq.end) return [clip];
  // Moves as far into the source as into the movie: with seq from 48 and src from 100, frame 60
  // cuts the source at 112.
  const cut = src.start + frame - seq.start;
  return [
    { ...clip, seq: { ...seq, end: frame }, src: { ...src, end: cut } },
    { ...clip, seq: { ...seq, start: frame }, src: { ...src, start: cut } },
  ];
}

async function readLogo(file: string): Promise<object> {
  const { width, height } = await sharp(file).metadata();
  const url = `data:image/png;base64,${readFileSync(file).toString("base64")}`;
  return { ok: true, url, width, height };
}

/**
 * Fills in the least that the page needs to show an edit. The outer `spec` holds default choices,
 * while the movie itself is in `edit.spec`; without a logo the `logo` field is left out
 * altogether.
 */
function madeState(
  spec: object,
  {
    revision,
    hasLogo,
    fontStandIns,
  }: { revision: number; hasLogo: boolean; fontStandIns: StandIns },
): StudioState {
  return {
    ok: true,
    spec: defaultSpec(),
    ctx: { editor: "finalcut", kit: null, fontStandIns },
    preset: null,
    price: { state: "none", line: null, why: null },
    presets: { builtIn: [], saved: [] },
    plan: null,
    mode: "editor",
    export: { state: "idle" },
    edit: {
      id: "talk",
      revision,
      project: "Preview",
      spec,
      held: [],
      handles: null,
      handlesOmitted: null,
      ...(hasLogo && { logo: { has: true as const } }),
    },
  };
}
