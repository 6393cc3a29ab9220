/**
 * NAME     store: the user's own presets, and the choices that new edits start from
 * SCOPE    createStudioStore. Nothing is kept in memory.
 */
import { randomBytes } from "node:crypto";
import { plainText } from "#main/jobs/plain-text.ts";
import {
  defaultSpec,
  type EditSpec,
  forAnotherRecording,
  validateSpec,
} from "#main/jobs/edit-spec/index.ts";
import { JOB_EDITORS } from "#main/jobs/video-options/index.ts";
import { isNumber, isRecord, type UnknownRecord } from "#main/shared/values.ts";
import type { EditorId } from "#main/shared/video-wire.ts";
import { type AccountFileDeps, createAccountFile, type FileRefusal } from "./account-file.ts";
import type { SavedPreset } from "./presets.ts";

/**
 * Serves two limits: savePreset refuses a new name once this many are kept, and a read returns no
 * more than this many.
 */
export const MAX_PRESETS = 20;
const MAX_NAME = 40;
const VERSION = 1;
/**
 * The twelve hex digits are the six random bytes that savePreset draws, two digits to a byte. An
 * entry whose id has another form is dropped on reading.
 */
const PRESET_ID = /^mine-[0-9a-f]{12}$/;
/**
 * The key under which a spec's `fixed` marks the music level as the user's own choice. toStored
 * sets it and fromStored looks for it.
 */
const MUSIC_LEVEL = "sound.music.gainDb";
/** Earlier versions saved this if the user had chosen no level. The music then played at the usual one. */
const OLD_USUAL_GAIN_DB = -18;
/** Any printable text: the preset is kept by its id. */
const NAME = /^[^\p{Cc}\p{Cs}\p{Zl}\p{Zp}]+$/u;

/**
 * `updatedAt` is the time of the last save under this name, and it alone decides the order of the
 * list.
 */
export interface StoredPreset extends SavedPreset {
  updatedAt: number;
}
type Refused<Why extends string> = { ok: false; why: Why | FileRefusal };

export interface StudioStore {
  /** The newest first. */
  presets(): StoredPreset[];
  /** A preset of the same name is replaced. */
  savePreset(
    name: string,
    spec: unknown,
  ): { ok: true; id: string } | Refused<"bad-name" | "bad-spec" | "full">;
  deletePreset(id: string): { ok: true } | Refused<"no-preset">;
  defaultFor(editor: string): EditSpec | null;
  /** For the spec's own editor. */
  saveDefault(spec: unknown): { ok: true } | Refused<"bad-spec">;
}

/**
 * Both files are read again on each call, so a change made through one store is seen by another on
 * the same files. Each save writes its whole file from what was just read.
 */
export function createStudioStore(deps: AccountFileDeps): StudioStore {
  const presetsFile = createAccountFile("presets.json", deps);
  const defaultsFile = createAccountFile("default.json", deps);

  // An unreadable file or a `presets` value that is no list gives an empty list. A bad entry is
  // dropped by itself, and the others stay.
  function presets(): StoredPreset[] {
    const stored = presetsFile.read();
    const list = stored.state === "read" ? stored.record["presets"] : null;
    return (Array.isArray(list) ? list : [])
      .flatMap((entry) => presetOf(entry) ?? [])
      .toSorted((a, b) => b.updatedAt - a.updatedAt)
      .slice(0, MAX_PRESETS);
  }
  // Replaces the whole list in the file, so callers must pass the presets to keep as well as the
  // changed one.
  const save = (list: readonly StoredPreset[]) =>
    presetsFile.write(JSON.stringify({ v: VERSION, presets: list }));

  // Walks the known editors and not the stored keys, so an unknown key is ignored. An editor
  // without a usable spec is simply absent from the result.
  function defaults(): Partial<Record<EditorId, EditSpec>> {
    const stored = defaultsFile.read();
    const byEditor = stored.state === "read" ? stored.record["byEditor"] : null;
    const found: Partial<Record<EditorId, EditSpec>> = {};
    for (const editor of JOB_EDITORS) {
      const spec = fromStored(isRecord(byEditor) ? byEditor[editor] : null);
      // A spec filed under another editor's key is ignored. Without this check, defaultFor could
      // return a spec for the wrong editor.
      if (spec?.editor === editor) found[editor] = spec;
    }
    return found;
  }

  return {
    presets,
    defaultFor(editor) {
      // Looking the id up turns a free string into a known editor. A string such as "toString"
      // finds nothing and gives null, not an inherited property.
      const known = JOB_EDITORS.find((id) => id === editor);
      return (known && defaults()[known]) ?? null;
    },
    savePreset(given, spec) {
      const name = nameOf(given);
      // `length` counts UTF-16 units, so many emoji take two of the 40.
      if (!name || name.length > MAX_NAME) return { ok: false, why: "bad-name" };
      const checked = validateSpec(spec);
      if (!checked.ok) return { ok: false, why: "bad-spec" };
      const list = presets();
      // Names that differ only in case are the same preset: saving "Travel" over "travel" keeps
      // the id and takes the new spelling.
      const key = name.toLowerCase();
      const known = list.find((preset) => preset.name.toLowerCase() === key);
      // Replacing is allowed when the list is full, because the count stays at 20. Only a new name
      // is refused.
      if (!known && list.length >= MAX_PRESETS) return { ok: false, why: "full" };
      const id = known?.id ?? `mine-${randomBytes(6).toString("hex")}`;
      const preset = { id, name, spec: toStored(checked.spec), updatedAt: deps.now() };
      // Filtering by id takes out the version being replaced. For a new preset it removes nothing.
      const saved = save([preset, ...list.filter((other) => other.id !== id)]);
      return saved.ok ? { ok: true, id } : saved;
    },
    deletePreset(id) {
      const list = presets();
      const rest = list.filter((preset) => preset.id !== id);
      // Equal lengths mean that no preset had this id, so the file isn't written.
      if (rest.length === list.length) return { ok: false, why: "no-preset" };
      const saved = save(rest);
      return saved.ok ? { ok: true } : saved;
    },
    saveDefault(given) {
      const { spec } = validateSpec(given);
      if (!spec) return { ok: false, why: "bad-spec" };
      // The default stands for itself and keeps no tie to the preset it may have come from.
      const own = { ...toStored(spec), preset: null };
      // The other editors' defaults are read back and written again, since the write replaces the
      // file. The new spec comes last so that it wins over the old one for its editor.
      const byEditor = { ...defaults(), [spec.editor]: own };
      const saved = defaultsFile.write(JSON.stringify({ v: VERSION, byEditor }));
      return saved.ok ? { ok: true } : saved;
    },
  };
}

/**
 * Text that is no string becomes "", which NAME refuses because it needs at least one character.
 * Saving and reading share this check.
 */
function nameOf(given: unknown): string | null {
  const name = typeof given === "string" ? plainText(given) : "";
  return NAME.test(name) ? name : null;
}

/**
 * Stored data is checked as strictly as new input, apart from the name's length. A missing time
 * becomes 0, which sorts the preset behind those with a later time.
 */
function presetOf(entry: unknown): StoredPreset | null {
  const { id, name: given, spec: stored, updatedAt }: UnknownRecord = isRecord(entry) ? entry : {};
  const name = nameOf(given);
  const spec = fromStored(stored);
  if (typeof id !== "string" || !PRESET_ID.test(id) || !name || !spec) return null;
  return { id, name, spec, updatedAt: isNumber(updatedAt) ? updatedAt : 0 };
}

/**
 * Marks a level of exactly -18 as chosen before it is saved. Without the mark, fromStored would
 * take it for the old placeholder and replace it.
 */
function toStored(given: EditSpec): EditSpec {
  const spec = forAnotherRecording(given);
  if (spec.sound.music.gainDb === OLD_USUAL_GAIN_DB) spec.fixed[MUSIC_LEVEL] = true;
  return spec;
}

/**
 * An unmarked -18 becomes the present default level, while a marked -18 stays. Every other level
 * passes through unchanged. Returns null for a spec that doesn't validate.
 */
function fromStored(stored: unknown): EditSpec | null {
  const { spec } = validateSpec(stored);
  if (spec?.sound.music.gainDb === OLD_USUAL_GAIN_DB && !spec.fixed[MUSIC_LEVEL])
    spec.sound.music.gainDb = defaultSpec().sound.music.gainDb;
  return spec;
}
