/**
 * NAME     safe-run: the only way in which a read of clips starts a program
 * PURPOSE  Whatever a recording makes the reader do, nothing but the system's media tools runs.
 */
import type { AppsArea, Runner } from "#main/platform/types.ts";

const TOOLS = ["osascript", "afconvert", "avconvert"];

/** The signal ends a tool that runs when the read is stopped. */
export function safeRun(apps: Pick<AppsArea, "tool" | "toolPath">, signal: AbortSignal): Runner {
  return async (program, args, options) => {
    const name = TOOLS.find((tool) => program !== "" && apps.toolPath(tool) === program);
    if (name) return apps.tool(name, args, { ...options, signal });
    const error = new Error("that program is not run by the clip read");
    throw Object.assign(error, { code: "EREFUSED" });
  };
}
