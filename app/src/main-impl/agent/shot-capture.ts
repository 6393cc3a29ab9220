/**
 * NAME     shot-capture: takes the pictures of a screen-control run
 * PURPOSE  A picture shows the run's app and nothing of any other, also when windows move while it is taken.
 * SCOPE    createShotCapture
 */
import type { ComputerRunOptions, Shot } from "#main/agents/cua/computer-loop/index.ts";
import type { InputHelper, ListedWindow } from "#main/agents/cua/input-helper/index.ts";
import { frontOf } from "#main/agents/cua/screen-checks/front-read.ts";
import {
  noticeThrough,
  TARGET_UNSEEN,
  windowsAgree,
} from "#main/agents/cua/screen-checks/shot-windows.ts";
import type { NoticeBook } from "#main/agents/cua/screen-control/notice-book.ts";
import { text } from "#main/agents/cua/screen-control/said.ts";
import { type CaptureMask, displayFingerprint } from "#main/screen/capture/computer-frame.ts";
import { keptReading } from "#main/screen/capture/cu-mask.ts";
import type { Display } from "#main/shell/contract.ts";
import { type Box, rectToBox } from "#page/lib/common/geometry.ts";
import type { Core } from "../core/contract.ts";

type Captures = ComputerRunOptions["capture"];

/** A window that moves is often still a moment later. */
const TRIES = 3;

interface Deps {
  core: Pick<Core, "screen" | "shell">;
  helper: Pick<InputHelper, "windows" | "probe">;
  book: NoticeBook;
  displayEpoch: () => number;
  /** What this application has painted. It is never shown to the model. */
  ownPainted: () => readonly Box[];
  isSelfApp: Parameters<typeof frontOf>[1];
}

interface Taken {
  mask: CaptureMask;
  windows: ListedWindow[];
  display: Display;
}

export function createShotCapture(deps: Deps): Captures {
  const { helper, book, displayEpoch } = deps;
  const { screen, shell } = deps.core;
  const displayById = (id: number | string | null): Display | null =>
    shell.screen.getAllDisplays().find((display) => String(display.id) === String(id)) ?? null;

  async function windows(): Promise<ListedWindow[] | null> {
    const listed = await helper.windows();
    return listed.ok ? listed.windows : null;
  }

  /** Takes a picture over windows that stay as they are. Returns null if they cannot be listed or keep moving. */
  async function take<T>(
    { displayId, targetPid }: { displayId: number | string | null; targetPid: number },
    picture: (taken: Taken) => Promise<T>,
  ): Promise<(Taken & { picture: T }) | null> {
    const display = displayById(displayId);
    if (!display) return null;
    const bounds = rectToBox(display.bounds);
    const menuBarHeight = Math.max(0, display.workArea.y - display.bounds.y);
    let before = await windows();
    for (let tries = 0; before && tries < TRIES; tries++) {
      const through = noticeThrough(before, bounds, book.side());
      const mask = { windows: before, targetPid, menuBarHeight, hide: deps.ownPainted(), through };
      const taken = { mask, windows: before, display };
      const shot = await picture(taken);
      const after = await windows();
      if (after && windowsAgree(before, after, { targetPid, menuBarHeight, display: bounds })) {
        book.keep(through);
        book.keepPointer(after);
        return { ...taken, picture: shot };
      }
      before = after;
    }
    return null;
  }

  return {
    async frame({ displayId, targetPid, longEdge }) {
      const epoch = displayEpoch();
      const taken = await take({ displayId, targetPid }, ({ mask }) =>
        screen.captureComputerFrame({ displayId, longEdge, mask, epoch }),
      );
      if (!taken) return { error: text.LINES.capture.shotFailed };
      const { picture, mask, windows: listed } = taken;
      if ("error" in picture) return picture;
      const { kept, of } = keptReading({ ...mask, displayBounds: picture.displayBounds });
      if (kept === "none") return { error: TARGET_UNSEEN, kept, keptOf: of };
      return {
        ...picture,
        windows: listed,
        kept,
        keptOf: of,
        ...(book.current() && { through: "notice" as const }),
      } satisfies Shot;
    },
    async zoom({ displayId, targetPid, ...options }) {
      const epoch = displayEpoch();
      const taken = await take({ displayId, targetPid }, ({ mask }) =>
        screen.captureComputerZoom({ ...options, displayId, mask, epoch }),
      );
      return taken?.picture ?? { error: text.LINES.capture.zoomFailed };
    },
    async probe(point) {
      const under = await helper.probe(point);
      return under.ok ? under : null;
    },
    async fingerprint(displayId) {
      const display = displayById(displayId);
      return display && displayFingerprint(display, displayEpoch());
    },
    frontmost: () => frontOf(screen.axReader, deps.isSelfApp),
    scene: () => screen.axReader.readFrontmostScene({ menus: false }),
    sheetScene: () => screen.axReader.readFrontmostScene({ menus: false, allRoles: true }),
    windows,
  };
}
