/**
 * NAME     operator-flows: compiles what an edit needs done inside an editor into keyboard plans
 * PURPOSE  The user sees every step on the card before anything is pressed.
 * SCOPE    compile. Pure: it reads what its caller has gathered, and returns a plan or a refusal.
 */
import { OWN } from "#main/editing/premiere/features.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { compileConfirmImport, compileExportFile, compileExportXml } from "./final-cut.ts";
import { compilePremiereExport, compilePremiereExportXml } from "./premiere-export.ts";
import { compilePremiereImport } from "./premiere-import.ts";
import { premiereOwnCompiler } from "./premiere-own.ts";
import { compileResolveImport } from "./resolve-import.ts";
import { type Compiled, type FlowContext, refuse } from "./steps.ts";

export { type HelperCaps, HELPER_KEYS, keyPressable, slashProven } from "./helper-keys.ts";
export { exportXmlName, jobFile } from "./job-file.ts";
export { commandIn, liveCommand, menuSearchText, seenCommand } from "./reach.ts";
export type * from "./steps.ts";
export { checkPlanShape } from "./steps.ts";

export type Compiler = (args: UnknownRecord, ctx: FlowContext) => Compiled;

export const RECIPES: ReadonlyMap<string, Compiler> = new Map<string, Compiler>([
  ["fcp.export-xml", compileExportXml],
  ["fcp.export-file", compileExportFile],
  ["fcp.confirm-import", compileConfirmImport],
  ["premiere.import-files", compilePremiereImport],
  ["premiere.export-media", compilePremiereExport],
  ["premiere.export-xml", compilePremiereExportXml],
  ...[...OWN.keys()].map((id) => [id, premiereOwnCompiler(id)] as const),
  ["resolve.import-timeline", compileResolveImport],
]);

export function compile(recipe: unknown, args: unknown, ctx: FlowContext): Compiled {
  const make = typeof recipe === "string" ? RECIPES.get(recipe) : undefined;
  return make ? make(isRecord(args) ? args : {}, ctx) : refuse("unknown-recipe");
}
