/**
 * NAME     second-try: asks twice for what the browser's graphics process provides
 * PURPOSE  While that process starts again, the computer seems to lack an encoder or WebGL2.
 * SCOPE    withSecondTry
 */
import { RenderError } from "../spec/index.ts";

const RESTART_MS = 3000;

export async function withSecondTry<T>(make: () => T | Promise<T>): Promise<T> {
  try {
    return await make();
  } catch (error) {
    if (!(error instanceof RenderError) || error.code !== "codec_unsupported") throw error;
    await new Promise((resolve) => setTimeout(resolve, RESTART_MS));
    return make();
  }
}
