/**
 * NAME     edit-studio: prints what the Edit Studio shows of an edit, without its window
 * SCOPE    node dist/dev/previews/video/edit-studio.js SPEC.json [FRAME …] lays a render spec out, and says what
 *          plays, shows and is zoomed at those frames, or at every cut.
 *          node dist/dev/previews/video/edit-studio.js plan [FIELD=VALUE …] prints every page of a plan and its
 *          preview card, such as `plan editor=premiere captions.look=karaoke`.
 *          Both end with the window's toolbar, timeline, inspector, conversation and Export sheet.
 */
import { readFileSync } from "node:fs";
import { defaultSpec, setField } from "#main/jobs/edit-spec/index.ts";
import { listed } from "#page/lib/common/wording.ts";
import { EditStudioEdited } from "#page/lib/edit-studio/edited/index.ts";
import { EditStudioPreview } from "#page/lib/edit-studio/preview-card.ts";
import {
  EditStudioSections,
  type Row,
  type StudioContext,
} from "#page/lib/edit-studio/sections/index.ts";
import { type EditorModel, EditStudioView } from "#page/lib/edit-studio/view/index.ts";

const [what, ...rest] = process.argv.slice(2);
if (!what) throw new Error("Name a render spec, or say plan.");
if (what === "plan") printPlan(rest);
else printEdit(JSON.parse(readFileSync(what, "utf8")), rest.map(Number));

function printEdit(spec: unknown, asked: readonly number[]): void {
  const { fromSpec, clipAt, zoomAt, captionAt, titlesAt, cutsOf, timecodeOf } = EditStudioEdited;
  const layout = fromSpec(spec);
  if (!layout.ok) throw new Error("This spec can't be laid out.");
  const { frames, seconds, shape, cuts, punches, tracks, fps, logo } = layout;
  console.log(
    `${shape.w} × ${shape.h}, ${frames} frames, ${seconds} s, ${cuts} cuts, ${punches} punch-ins`,
  );
  for (const [track, items] of Object.entries(tracks)) {
    console.log(`\n${track}`);
    for (const { at, label } of items) console.log(`  ${at}  ${JSON.stringify(label)}`);
  }
  if (logo) console.log("\nlogo", logo);
  for (const frame of asked.length > 0 ? asked : cutsOf(layout)) {
    const clip = clipAt(layout, frame);
    const words = captionAt(layout, frame)?.words ?? [];
    const { scale, anchor } = zoomAt(layout, frame);
    console.log(`\n${timecodeOf(frame, fps)} (frame ${frame})`);
    console.log(`  plays   ${clip?.media ?? "nothing"} at ${clip?.source_s.toFixed(3)} s`);
    console.log(`  zoomed  ${scale} towards ${anchor.x}, ${anchor.y}`);
    console.log(`  caption ${words.map(({ text, lit }) => (lit ? `[${text}]` : text)).join(" ")}`);
    for (const { kind, text } of titlesAt(layout, frame)) console.log(`  ${kind} ${text}`);
  }
  const thread = [
    { who: "me" as const, text: "Make it shorter" },
    { who: "moxel" as const, text: "Version 2 is ready.", tone: "done" as const, version: 2 },
  ];
  const made = {
    edit: layout,
    version: 2,
    thread,
    history: { back: { version: 1 }, forward: null },
    exporting: { state: "idle" as const },
    sheet: {},
  };
  const input = { sections: EditStudioSections.list(), spec: defaultSpec(), ctx: {} };
  printWindow(EditStudioView.build({ ...input, part: "overview", made }));
}

function printWindow({ header, footer, timeline, tracks, card, chat, sheet }: EditorModel): void {
  const buttons = footer.actions.map(({ label }) => `[${label}]`).join(" ");
  console.log(`\nToolbar: ${header.file.line} | ${footer.lines.join(" / ")} ${buttons}`);
  console.log(`Timeline: ${timeline.length} | ${timeline.note}`);
  for (const { label, on, note, spans } of tracks) {
    console.log(`  ${label}: ${note ?? (on ? `${spans.length} pieces` : "off")}`);
  }
  const words = card.kind === "overview" ? card.words.map(({ text }) => text).join("") : "";
  console.log(`Inspector: ${card.title}: ${words}`);
  for (const { kind, text } of chat?.items ?? []) console.log(`  ${kind}: ${text}`);
  if (!sheet) return;
  console.log(`${sheet.title}: ${sheet.actions.map(({ label }) => `[${label}]`).join(" ")}`);
  for (const row of sheet.rows) {
    const value = row.kind === "switch" ? row.on : row.options.find((it) => it.selected)?.label;
    console.log(`  ${row.label}: ${value}`);
  }
}

function printPlan(fields: readonly string[]): void {
  let spec = defaultSpec();
  for (const field of fields) {
    const [path = "", value = ""] = field.split("=");
    spec = setField(spec, path, readValue(value));
  }
  const ctx: StudioContext = {
    editor: spec.editor,
    source: { width: 1920, height: 1080 },
    kit: null,
  };
  const pages = EditStudioSections.list();
  console.log(`${listed(pages.flatMap((page) => page.phrase(spec, ctx) || []))}.`);
  for (const page of pages) {
    console.log(`\n${page.title}: ${page.summary(spec, ctx)}`);
    const tiles = page.gallery?.(spec, ctx) ?? [];
    if (tiles.length > 0) console.log(`  looks: ${tiles.map(({ label }) => label).join(", ")}`);
    for (const row of page.rows(spec, ctx)) printRow(row);
  }
  const layers = pages.flatMap((page) => page.preview?.(spec, ctx) ?? []);
  console.log("\n", EditStudioPreview.card({ layers, spec, ctx, stills: false }));
  printWindow(EditStudioView.build({ sections: pages, spec, ctx, part: "overview" }));
}

function printRow({ label, kind, value, options = [], held, note }: Row): void {
  const drawn = options.map((option) => {
    const mark = JSON.stringify(option.value) === JSON.stringify(value) ? "*" : "";
    return `${mark}${option.label}${option.held ? ` (${option.held.why})` : ""}`;
  });
  console.log(`  ${label}: ${drawn.join(" | ") || `${kind} ${JSON.stringify(value)}`}`);
  for (const line of [held && `Held: ${held.why}`, note]) if (line) console.log(`      ${line}`);
}

function readValue(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}
