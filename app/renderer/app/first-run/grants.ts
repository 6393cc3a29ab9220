/**
 * NAME     grants: first run's permissions step
 * PURPOSE  Each grant has a row that follows the system's answer, and the guide speaks about the latest one.
 * SCOPE    readGrants, buildPermissions
 */
import { make } from "#page/lib/dom/make.ts";
import { PermFlow } from "#page/lib/first-run/permissions/index.ts";
import type { PermissionFlow } from "#page/lib/first-run/permissions/flow.ts";
import type { PermRow } from "#page/lib/first-run/permissions/row.ts";
import type { PermPhase } from "#page/lib/first-run/permissions/rules.ts";
import { type GrantKind, PlatformFace } from "#page/lib/words/platform-face.ts";
import { byId } from "../elements.ts";
import { drawIcon, frPaintSkip, heading } from "./frame.ts";
import { frGuideShow } from "./guide-link.ts";
import { fr, isAt } from "./state.ts";

const CHEVRON = "M4.5 6.5L8 10l3.5-3.5";
/** In the order of the step. */
const rows = new Map<GrantKind, PermRow>();

/** Call it before the step is shown, so that no row offers what is allowed already. */
export function readGrants(): void {
  void frPermFlow().refresh();
}

export function buildPermissions(): Node[] {
  const flow = frPermFlow();
  const asked = PermFlow.ROWS.filter(({ row }) => row);
  rows.clear();
  for (const spec of asked) {
    const row = PermFlow.buildRow(spec, document, (kind) => flow.act(kind));
    row.update(PermFlow.rowView(spec.kind, flow.phase(spec.kind)));
    rows.set(spec.kind, row);
  }
  readGrants();
  const about = PermFlow.ROWS.flatMap(({ title, about: text }) => [
    make(document, "dt", {}, title),
    make(document, "dd", {}, text),
  ]);
  return [
    ...(asked.length > 1
      ? heading(
          "Three permissions",
          "So Moxel can hear you, see what you ask about and point at it.",
        )
      : heading("Your microphone", "So Moxel can hear you when you hold his keys.")),
    make(document, "div", { class: "fr-card" }, ...[...rows.values()].map(({ row }) => row)),
    make(
      document,
      "details",
      { class: "fr-about" },
      make(document, "summary", {}, "About these permissions", drawIcon(CHEVRON, 14)),
      make(document, "dl", {}, ...about),
    ),
  ];
}

function frPermFlow(): PermissionFlow {
  const { ov } = window;
  fr.flow ??= PermFlow.createPermFlow({
    request: ov.permRequest,
    openSettings: ov.permOpenSettings,
    status: ov.permStatus,
    onChange: frPermChanged,
    prompts: PlatformFace.grantPrompt,
  });
  return fr.flow;
}

function frPermChanged(kind: GrantKind, phase: PermPhase, prev: PermPhase): void {
  const row = rows.get(kind);
  const hadFocus = row?.button === document.activeElement;
  row?.update(PermFlow.rowView(kind, phase));
  fr.context.change = { kind, phase, prev };
  if (!isAt("permissions")) return;
  frPaintSkip();
  frGuideShow();
  if (!hadFocus || !row?.button.hidden) return;
  const next = [...rows.values()].find(({ button }) => !button.hidden && button.dataset["action"]);
  (next?.button ?? byId("fr-next")).focus();
}
