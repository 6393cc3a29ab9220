/**
 * NAME     engine-choice: decides which video engine a job runs on
 * PURPOSE  A packaged build never runs the development engine, whatever its environment says.
 */
export const ENGINE_OVERRIDE_ENV = "OTTERVALE_VIDEO_ENGINE";
export const SIGN_IN = "Sign in to Ottervale to edit a video.";
export const NO_DEV_HOST = "The development video engine is not available in this build.";

export interface EngineFacts {
  packaged?: boolean;
  override?: string | undefined;
  signedIn?: boolean;
  /** The development engine has loaded. */
  devHost?: boolean;
}

export type EngineChoice =
  | { engine: "gateway" | "dev"; reason: null }
  | { engine: null; reason: string };

export function chooseEngine({ packaged, override, signedIn, devHost }: EngineFacts): EngineChoice {
  const gateway: EngineChoice =
    signedIn === true ? { engine: "gateway", reason: null } : { engine: null, reason: SIGN_IN };
  if (packaged !== false) return gateway;
  const wanted = override?.trim().toLowerCase();
  if (wanted === "gateway") return gateway;
  if (wanted === "dev") {
    return devHost === true
      ? { engine: "dev", reason: null }
      : { engine: null, reason: NO_DEV_HOST };
  }
  return signedIn !== true && devHost === true ? { engine: "dev", reason: null } : gateway;
}
