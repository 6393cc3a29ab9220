/**
 * NAME     motion-template: reads one title, effect, generator or transition of Final Cut Pro
 * PURPOSE  Tells its published controls, with the keys under which a project can set them.
 */
import { readFileSync, statSync } from "node:fs";
import { basename } from "node:path/posix";
import { errorCode, errorMessage } from "#main/shared/errors.ts";
import { sha256 } from "#main/shared/values.ts";
import type { TemplateKind } from "../record/types.ts";
import type { Scene } from "./key-rules.ts";
import { type ParsedTemplate, parseMotionTemplate } from "./parse.ts";
import { templateKind, templateUid } from "./uid.ts";

export { KEY_RULE, keyOf, ROOT_KEY } from "./key-rules.ts";
export { type ParsedTemplate, parseMotionTemplate, type PublishedControl } from "./parse.ts";
export { templateKind, templateUid } from "./uid.ts";

export type ReadTemplate =
  | {
      ok: true;
      uid: string;
      name: string;
      kind: TemplateKind;
      sha256: string;
      parsed: ParsedTemplate;
    }
  | { ok: false; reason: string };

const MAX_BYTES = 32 * 1024 * 1024;

export function readMotionTemplate(file: string, { home }: { home: string }): ReadTemplate {
  const uid = templateUid(file, { home });
  const kind = templateKind(file);
  if (!uid || !kind)
    return { ok: false, reason: "not a Motion template in the user's templates or the app" };
  let bytes: Buffer;
  try {
    const found = statSync(file);
    if (!found.isFile() || found.size > MAX_BYTES)
      return { ok: false, reason: "not a readable template file" };
    bytes = readFileSync(file);
  } catch (error) {
    return { ok: false, reason: `cannot read the template (${errorCode(error) || "error"})` };
  }
  try {
    const parsed = parseMotionTemplate(bytes.toString("utf8"));
    const name = basename(file).replace(/\.[^.]+$/, "");
    return { ok: true, uid, name, kind, sha256: sha256(bytes), parsed };
  } catch (error) {
    return { ok: false, reason: `not a readable template: ${errorMessage(error)}` };
  }
}

/** Every object of the scene in the file's order, with its parent's id. */
export function objectsOf({ objectTable }: Scene) {
  return [...objectTable.values()].map(({ parent, ...object }) => ({
    ...object,
    parent: parent?.id ?? null,
  }));
}
