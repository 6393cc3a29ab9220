/**
 * NAME     dev-engine: loads the development video engine, which only a checkout has
 * PURPOSE  An edit can be tried without an account, and without the gateway.
 * SCOPE    createDevEngine. It loads on demand and once; a failure is final until the app restarts.
 */
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { errorMessage } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import { isRecord } from "#main/shared/values.ts";
import type { Backend } from "./runner/types.ts";

const log = createLog("video");

/** It carries its own runs, and hears recordings itself. */
export type DevVideoHost = Omit<Backend, "kind">;

export interface DevEngineDeps {
  packaged: boolean;
  /** The app's own folder. */
  appRoot: string;
  importModule?: (url: string) => Promise<unknown>;
}

export interface DevEngine {
  /** Null until it has loaded. */
  host: () => DevVideoHost | null;
  loadVideoDev: () => Promise<DevVideoHost | null>;
}

const MODULE = "dist/dev/gateway/video/host.js";
const NOT_HERE = "this build has no development video engine";
const MAX_REASON = 200;

export function createDevEngine(deps: DevEngineDeps): DevEngine {
  const { packaged, appRoot, importModule = (url) => import(url) } = deps;
  let host: DevVideoHost | null = null;
  let loading: Promise<DevVideoHost | null> | null = null;

  async function load(): Promise<DevVideoHost | null> {
    try {
      if (packaged) throw new Error(NOT_HERE);
      const module = await importModule(pathToFileURL(join(appRoot, MODULE)).href);
      host =
        isRecord(module) && isFactory(module["createDevVideoEngine"])
          ? module["createDevVideoEngine"]()
          : null;
      if (!host) throw new Error(NOT_HERE);
    } catch (error) {
      const reason = errorMessage(error).slice(0, MAX_REASON);
      log.warn(`the development engine is unavailable: ${reason}`);
    }
    return host;
  }

  return { host: () => host, loadVideoDev: () => (loading ??= load()) };
}

const isFactory = (value: unknown): value is () => DevVideoHost => typeof value === "function";
