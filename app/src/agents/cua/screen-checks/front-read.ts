/**
 * NAME     front-read: which app is in front, read without its contents
 * PURPOSE  A run asks before every key press, and a full read of a large window takes seconds.
 * SCOPE    Exports frontOf. Null means unknown, and a caller must not take that for its own app.
 */
import type { AxReader } from "#main/screen/ax/reader/index.ts";
import { attempt } from "#main/shared/errors.ts";
import { isPositiveCount } from "#main/shared/values.ts";
import { cutText } from "#page/lib/common/cut-text.ts";

export const LIGHT_TIMEOUT_MS = 1000;
/** The full read is only the fallback. */
export const FULL_TIMEOUT_MS = 2000;
const NAME_MAX = 80;

export interface FrontApp {
  pid: number;
  /** This application itself. */
  self: boolean;
  /** The app's id. */
  bundle?: string;
  name?: string;
}

interface FrontRead {
  available: boolean;
  granted: boolean;
  pid: number | null;
  app: string;
  appName?: string;
}

export async function frontOf(
  ax: Pick<AxReader, "readFront" | "readFrontmost">,
  isSelfApp: (front: { pid: number; app: string; appName: string }) => boolean,
): Promise<FrontApp | null> {
  const light: FrontRead | null = await ax
    .readFront({ timeoutMs: LIGHT_TIMEOUT_MS })
    .catch(() => null);
  const isUsable = light?.available === true && isPositiveCount(light.pid);
  const read: FrontRead | null = isUsable
    ? light
    : await ax.readFrontmost({ timeoutMs: FULL_TIMEOUT_MS }).catch(() => null);
  if (read?.granted !== true || !isPositiveCount(read.pid)) return null;

  const { pid, app, appName = "" } = read;
  const bundle = app.trim();
  const name = cutText(appName.trim(), NAME_MAX);
  return {
    pid,
    self: attempt(() => isSelfApp({ pid, app, appName })) === true,
    ...(bundle && { bundle }),
    ...(name && { name }),
  };
}
