/**
 * NAME     desktop: the desktop beneath a run
 * PURPOSE  the simulated desktop where it is built, a plain grey one where it is not
 * SCOPE    openDesktop
 */
import { createPlainDesktop, type DesktopPort } from "./desktop-port.ts";

export interface DesktopWish {
  platform: "darwin" | "win32";
  scene: string | undefined;
}

export async function openDesktop(_wish: DesktopWish): Promise<DesktopPort> {
  return createPlainDesktop();
}
