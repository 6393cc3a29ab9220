/**
 * NAME     persona-form: keeps the persona that the user filled in as a form
 * PURPOSE  It becomes one Markdown file, which is loaded like any persona folder.
 * SCOPE    readPersonaForm, savePersonaForm, dropAccountCopies, PERSONA_STYLES
 * NOTES    The form itself is kept in a comment in the file, so that it can be filled in again.
 */
import { rmSync } from "node:fs";
import { join } from "node:path";
import type { PersonaForm, PersonaStyle } from "#bridge/types/content-sources.ts";
import type { Refused } from "#bridge/types/skills.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { readTextIfExists, writeFileAtomicSync } from "#main/shared/files.ts";
import { createLog } from "#main/shared/log.ts";
import { parseRecord, toText, type UnknownRecord } from "#main/shared/values.ts";

const log = createLog("persona");

export const PERSONA_STYLES = [
  { id: "usual", label: "Moxel’s usual way" },
  { id: "friendly", label: "Friendly and plain" },
  { id: "brief", label: "Short and to the point" },
  { id: "teacher", label: "Patient, one step at a time" },
  { id: "formal", label: "Formal" },
  { id: "own", label: "In my own words" },
] as const satisfies readonly { id: PersonaStyle; label: string }[];

const MANNERS: Readonly<Record<PersonaStyle, string>> = {
  usual: "",
  friendly: "Speak in a warm, plain way. Use everyday words, and explain any term that is not one.",
  brief: "Keep it short. Give the answer first, and add a reason only if it matters.",
  teacher: "Be patient. Explain one step at a time, and say why each is needed.",
  formal: "Speak formally and politely. Use no slang and no jokes.",
  own: "",
};

const FILE = "00_PERSONA.md";
const SAVED_FORM = /<!-- form (.*) -->/;
const MAX_WORDS = 200;

/** Returns null if no form was saved. Throws if there is one that cannot be read. */
export function readPersonaForm(folder: string): PersonaForm | null {
  const saved = SAVED_FORM.exec(readTextIfExists(join(folder, FILE)) ?? "")?.[1];
  const record = saved && parseRecord(saved);
  return record ? cleanForm(record) : null;
}

/** A form with every field blank is removed. */
export function savePersonaForm(
  folder: string,
  given: UnknownRecord,
): { ok: true; empty: boolean } | Refused {
  const form = cleanForm(given);
  const text = describe(form);
  try {
    if (text)
      writeFileAtomicSync(join(folder, FILE), `${text}\n\n<!-- form ${inComment(form)} -->\n`);
    else rmSync(join(folder, FILE), { force: true });
    return { ok: true, empty: !text };
  } catch (error) {
    log.warn("could not save the form:", errorMessage(error));
    return { ok: false, reason: "Couldn’t save it. Try again." };
  }
}

/**
 * Removes a name and work that are the account's own. Earlier versions filled them in and saved them, and the copy would
 * outlive a correction. Throws if the form cannot be read.
 */
export function dropAccountCopies(
  folder: string,
  account: Readonly<Record<"name" | "role", string>>,
): void {
  const form = readPersonaForm(folder);
  if (!form) return;
  const name = form.name === account.name.trim() ? "" : form.name;
  const role = form.role === account.role.trim() ? "" : form.role;
  if (name !== form.name || role !== form.role) savePersonaForm(folder, { ...form, name, role });
}

function cleanForm(given: UnknownRecord): PersonaForm {
  const field = (name: keyof PersonaForm, max: number) => cutText(toText(given[name]).trim(), max);
  const words = Array.isArray(given["words"]) ? given["words"] : toText(given["words"]).split("\n");
  return {
    name: field("name", 80).replace(/\s+/g, " "),
    role: field("role", 160).replace(/\s+/g, " "),
    style: PERSONA_STYLES.find(({ id }) => id === given["style"])?.id ?? "usual",
    styleOwn: field("styleOwn", 600),
    words: words
      .map((word) => toText(word).trim()) // a line may hold many names, and the persona is cut as a whole
      .filter(Boolean)
      .slice(0, MAX_WORDS),
    always: field("always", 1000),
    never: field("never", 1000),
  };
}

/** Returns "" for a form that says nothing. */
function describe({ name, role, style, styleOwn, words, always, never }: PersonaForm): string {
  const manner = style === "own" ? styleOwn : MANNERS[style];
  const paragraphs = [
    name && `The user’s name is ${name}.`,
    role && `The user’s work: ${role}`,
    manner && `How to speak: ${manner}`,
    words.length > 0 && `Get these words and names right: ${words.join(", ")}`,
    always && `Always: ${always}`,
    never && `Never: ${never}`,
  ];
  // An opened comment would hide the rest of the file.
  return paragraphs.filter(Boolean).join("\n\n").replaceAll("<!--", "< !--");
}

function inComment(form: PersonaForm): string {
  return JSON.stringify(form).replaceAll("<", "\\u003c").replaceAll(">", "\\u003e");
}
