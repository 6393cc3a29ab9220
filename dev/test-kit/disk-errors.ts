/**
 * NAME     disk-errors: makes a step on the disk fail until the test ends
 * PURPOSE  Code under test uses real files, but meets the errors that only other systems' disks produce.
 * SCOPE    failDisk, and replaceIn for any other function of Node's own modules
 */
import fs from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import { onTestFinished } from "vitest";

/** The next `times` calls of `step` throw an error with this code. */
export function failDisk<Step extends "fsyncSync" | "renameSync" | "unlinkSync">(
  step: Step,
  code: string,
  times = Infinity,
): void {
  // At its first use, rmSync takes these functions for good. A failing one would then fail every later test.
  fs.rmSync("no such file", { force: true });
  let left = times;
  const failing = (real: (typeof fs)[Step]) =>
    new Proxy(real, {
      apply(_target, self, input) {
        if (left-- > 0) throw diskError(code);
        return Reflect.apply(real, self, input);
      },
    });
  replaceIn(fs, step, failing);
}

export function diskError(code: string): Error {
  return Object.assign(new Error(code), { code });
}

/** All modules get the replacement, also those that import the function by its name. */
export function replaceIn<Module extends object, Name extends keyof Module>(
  module: Module,
  name: Name,
  by: (real: Module[Name]) => Module[Name],
): void {
  const real = module[name];
  const set = (value: Module[Name]): void => {
    module[name] = value;
    syncBuiltinESMExports();
  };
  set(by(real));
  onTestFinished(() => set(real));
}
