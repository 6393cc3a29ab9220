/**
 * NAME     options: the development shell's command line
 * PURPOSE  A mistyped option or value is reported, instead of starting something else.
 * SCOPE    readOptions. `npm start -- --help` describes the options.
 */
import { existsSync } from "node:fs";
import { parseArgs } from "node:util";
import { isSceneName, type SceneName, scenes } from "#dev/desktop/scenes.ts";
import { type Access, ACCESS_STATES } from "./electron-api/system.ts";

export interface Options {
  data: string | undefined;
  platform: "win32" | "darwin";
  scene: SceneName;
  shot: string | undefined;
  microphone: string | undefined;
  systemSound: string | undefined;
  permissions: Access;
  isHeadless: boolean;
  hasHelpers: boolean;
}

/** Throws an error that says what is wrong with `args`. */
export function readOptions(args: string[]): Options {
  const { values } = parseArgs({
    args,
    options: {
      data: { type: "string" },
      platform: { type: "string", default: "win32" },
      scene: { type: "string", default: "charts" },
      shot: { type: "string" },
      microphone: { type: "string" },
      "system-sound": { type: "string" },
      headless: { type: "boolean", default: false },
      permissions: { type: "string", default: "granted" },
      "no-helpers": { type: "boolean", default: false },
    },
  });
  const { platform, scene } = values;
  if (platform !== "win32" && platform !== "darwin") throw unknown("platform", ["win32", "darwin"]);
  if (!isSceneName(scene)) throw unknown("scene", Object.keys(scenes));
  const permissions = ACCESS_STATES.find((state) => state === values.permissions);
  if (!permissions) throw unknown("permissions", ACCESS_STATES);
  for (const file of [values.microphone, values["system-sound"]])
    if (file !== undefined && !existsSync(file)) throw new Error(`There is no file ${file}.`);
  return {
    data: values.data,
    platform,
    scene,
    shot: values.shot,
    microphone: values.microphone,
    systemSound: values["system-sound"],
    permissions,
    isHeadless: values.headless,
    hasHelpers: !values["no-helpers"],
  };
}

function unknown(option: string, known: readonly string[]): Error {
  return new Error(`--${option} is one of ${known.join(", ")}.`);
}
