/**
 * NAME     header: the Studio's toolbar, but for its actions
 */
import { valueAt } from "#page/lib/common/records.ts";
import { EDITOR_LABELS, type EditorId } from "#page/lib/video-lane/edit-rules.ts";
import type { Spec, StudioContext } from "../sections/contract.ts";
import type { NamedPreset, StudioState, VersionsView } from "../studio-state.ts";
import { rowOf } from "./rows.ts";
import type {
  AskField,
  EditorInput,
  Header,
  History,
  HistoryButton,
  PresetItem,
  PresetMenu,
  ViewRow,
} from "./types.ts";
import { durationOf, isText, joined, lengthOf, positive, rateOf, versionOf } from "./values.ts";
import { SHAPE_OPTIONS } from "./viewer.ts";

const EDITORS: readonly EditorId[] = ["finalcut", "resolve", "premiere"];
const NOT_THIS_EDITOR = "edits go to Final Cut Pro for now";

/** An edit that was made has no menus: its choices change only through Moxel. */
export function header(
  spec: Spec,
  ctx: StudioContext,
  x: Pick<EditorInput, "presets" | "preset">,
  isMade = false,
): Header {
  const editor = ctx.editorOnly ? null : valueAt(spec, "editor");
  const name = isText(ctx.file?.name) ? ctx.file.name : "Your recording";
  return {
    wordmark: "ottervale",
    title: "Edit Studio",
    file: {
      name,
      meta: fileMeta(ctx.source, editor),
      line: joined([name, fileMeta(ctx.source)]),
    },
    skin: typeof ctx.skin === "string" ? ctx.skin : null,
    editor: ctx.editorOnly || isMade ? null : editorRow(spec, ctx),
    shape: isMade
      ? null
      : rowOf("file", {
          id: "aspect",
          label: "Shape",
          kind: "menu",
          path: "shape.aspect",
          value: valueAt(spec, "shape.aspect"),
          options: SHAPE_OPTIONS,
        }),
    preset: isMade ? null : presetMenu(spec, x),
    history: null,
    ask: null,
  };
}

function editorRow(spec: Spec, { editors }: StudioContext): ViewRow | null {
  const allowed = editors?.length ? editors : EDITORS;
  return rowOf("file", {
    id: "editor",
    label: "Editor",
    kind: "menu",
    path: "editor",
    value: valueAt(spec, "editor"),
    options: EDITORS.map((value) => ({
      value,
      label: EDITOR_LABELS[value],
      held: allowed.includes(value) ? undefined : { why: NOT_THIS_EDITOR },
    })),
  });
}

function presetMenu(
  spec: Spec,
  { presets, preset }: Pick<EditorInput, "presets" | "preset">,
): PresetMenu {
  const chosen = preset?.id ?? valueAt(spec, "preset");
  const items = (group: PresetItem["group"], list: readonly NamedPreset[] = []): PresetItem[] =>
    list
      .filter(({ id, name }) => typeof id === "string" && isText(name))
      .map(({ id, name }) => ({
        id,
        name,
        group,
        key: `preset.${id}`,
        selected: id === chosen,
      }));
  const all = [...items("built-in", presets?.builtIn), ...items("saved", presets?.saved)];
  const current = all.find(({ selected }) => selected);
  return {
    label: "Start from",
    value: current?.id ?? null,
    name: current?.name ?? "Your own choices",
    items: all,
    save: { key: "preset.save", label: "Save as a preset…" },
    default: { key: "preset.default", label: "Save these as my default" },
  };
}

/** "8:21 · 4K 25p · Final Cut Pro" */
export function fileMeta(source: StudioContext["source"], editor?: unknown): string {
  const duration = durationOf(source);
  const rate = rateOf(source);
  const fps = rate && `${Number.isInteger(rate) ? rate : rate.toFixed(2)}p`;
  return joined([
    duration && lengthOf(duration),
    [sizeName(source), fps].filter(Boolean).join(" "),
    EDITORS.find((it) => it === editor) && EDITOR_LABELS[editor as EditorId],
  ]);
}

function sizeName(source: StudioContext["source"]): string | null {
  const [width, height] = [positive(source?.width), positive(source?.height)];
  if (!width || !height) return null;
  const longer = Math.max(width, height);
  if (longer >= 3840) return "4K";
  return longer >= 1920 ? "HD" : `${width}×${height}`;
}

/**
 * Null when the edit's versions aren't known. Undo first takes back the changes made by hand that wait, or brings back
 * those that were discarded.
 */
export function historyOf(
  history: VersionsView | null | undefined,
  { busy, waiting, hasDiscarded }: { busy: boolean; waiting: number; hasDiscarded: boolean },
): History | null {
  if (!history) return null;
  const [back, forward] = [versionOf(history.back), versionOf(history.forward)];
  const byHand = waiting > 0 ? "your last change" : hasDiscarded ? "bring your changes back" : null;
  const undo: HistoryButton = {
    key: "history.undo",
    id: "undo",
    label: "Undo",
    name: byHand ? `Undo: ${byHand}` : back ? `Undo: back to version ${back}` : "Undo",
    to: byHand ? null : back,
    keys: "Meta+Z",
    disabled: busy || (!byHand && !back),
  };
  const redo: HistoryButton | null = forward
    ? {
        key: "history.redo",
        id: "redo",
        label: "Redo",
        name: `Redo: forward to version ${forward}`,
        to: forward,
        keys: "Meta+Shift+Z",
        disabled: busy,
      }
    : null;
  return { undo, redo };
}

const PLACEHOLDERS = {
  asking: "Asking Moxel…",
  waiting: "Your change waits on Moxel’s card",
  making: "Moxel is making your change…",
} as const;

export function askOf(
  ask: StudioState["ask"] | null | undefined,
  { waiting, sending }: { waiting: number; sending: boolean },
): AskField {
  const live = ask?.change ?? (ask?.busy || sending ? "asking" : null);
  const placeholder = live ? PLACEHOLDERS[live] : "Ask for a change…";
  const byHand = waiting > 0 ? "Make or discard your own changes first" : null;
  return {
    key: "ask.field",
    label: "Ask Moxel for a change",
    placeholder,
    busy: live !== null,
    why: live ? placeholder : byHand,
    working: live === "making",
  };
}
