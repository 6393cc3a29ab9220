/**
 * NAME     grounding: places a reply's target marks on real elements, or withholds them
 * PURPOSE  A mark outlines the element that the answer names, and an untrusted one is never drawn.
 * SCOPE    groundTargets, stepWords, provisionalStepTarget; pure
 * NOTES    A withheld beat keeps no token, label or place, so no later stage can draw it.
 */
import type { GroundedTarget, SceneBeat, WithheldTarget } from "#bridge/types/overlay.ts";
import {
  labelAgreement,
  labelCheckedHit,
  toolbarOnlyBrowser,
} from "#main/moxel/grounding/label-check/index.ts";
import {
  isAskedByName,
  onScreen,
  ownNameInList,
  resolveViaLedger,
  type SceneLedger,
  withoutEnding,
} from "#main/moxel/grounding/scene-ledger/index.ts";
import { attempt } from "#main/shared/errors.ts";
import type { TargetBeat } from "#page/lib/moxel/script/beats/index.ts";

type WithheldReason = "label-not-token" | "off-screen" | "own-name-unsaid";

/**
 * `said`: the words spoken outside these beats. `asked`: the user's own among them, which may name a file by a part of
 * its name. The result has the same length and order.
 */
export function groundTargets(
  beats: readonly SceneBeat[],
  ledger: SceneLedger | null | undefined,
  said = "",
  asked = "",
): readonly SceneBeat[] {
  if (!ledger) return beats;
  return beats.map((beat, index) => {
    if (beat.kind !== "target" || "withheld" in beat) return beat;
    // A target tag's own label must not count as saying the name.
    const words = (): string => `${stepWords(beats, index)} ${said.replace(/\[[^[\]]*\]/g, " ")}`;
    const isSaid = (name: string): boolean =>
      isAskedByName(name, asked) || containsPhrase(words(), withoutEnding(name));
    return attempt(() => groundTarget(beat, ledger, isSaid)) ?? beat;
  });
}

function groundTarget(
  beat: TargetBeat,
  ledger: SceneLedger,
  isSaid: (name: string) => boolean,
): SceneBeat {
  const found = resolveViaLedger(beat, ledger);
  if (!found) return beat;
  const hit = labelCheckedHit(found, beat.label, beat.edge, ledger);
  if (!hit) return withheld("label-not-token");
  const name = ownNameInList(hit, ledger);
  if (name && !isSaid(name)) return withheld("own-name-unsaid");

  const { bounds, token, key, kind, role, match, menuBar, path } = hit;
  if (kind === "menu" && !bounds && match === "token" && menuBar?.bounds) {
    return {
      ...beat,
      label: path ?? beat.label,
      bounds: menuBar.bounds,
      key: menuBar.key,
      ledgerKind: "menu-title",
      role: "AXMenuBarItem",
      grounded: true,
    };
  }
  if (!bounds) return beat;
  if (!onScreen(bounds, ledger)) return withheld("off-screen");
  return { ...beat, token, bounds, key, ledgerKind: kind, role, grounded: true };
}

const withheld = (reason: WithheldReason): WithheldTarget => ({ kind: "target", withheld: reason });

/** Whole words only, ignoring case and punctuation. */
export function containsPhrase(text: string, phrase: string): boolean {
  const spaced = (value: string): string =>
    ` ${(value.toLowerCase().match(/[\p{L}\p{M}\p{N}]+/gu) ?? []).join(" ")} `;
  return spaced(phrase).trim() !== "" && spaced(text).includes(spaced(phrase));
}

/** The title and narration of the step that contains the beat at `index`. */
export function stepWords(beats: readonly SceneBeat[], index: number): string {
  const start = beats.findLastIndex(({ kind }, at) => kind === "step" && at < index);
  const end = beats.findIndex(({ kind }, at) => kind === "step" && at > index);
  return beats
    .slice(Math.max(start, 0), end < 0 ? undefined : end)
    .flatMap((beat) => (beat.kind === "step" || beat.kind === "narrate" ? beat.text || [] : []))
    .join(" ");
}

const FIRST_STEP_RE = /^\s*1\s*[.)]/;
const BRACED_TOKEN_RE = /\{(n\d+)\}/;
const NAMED_MENU_RE = /([\p{L}\p{N}]+(?:[&'’.-][\p{L}\p{N}]+)*)\s+menu\b/iu;

/** Grounds step 1 of a guide's plan, so that it can be shown before the guide is drawn. */
export function provisionalStepTarget(
  line: string,
  ledger: SceneLedger | null | undefined,
  words: string,
): GroundedTarget | null {
  if (!ledger || !FIRST_STEP_RE.test(line) || toolbarOnlyBrowser(ledger)) return null;
  const braced = BRACED_TOKEN_RE.exec(line);
  const token = braced?.[1];
  if (!token) return null;
  const menu = NAMED_MENU_RE.exec(line.slice(0, braced.index))?.[1];
  if (menu && contradictsMenu(token, menu, ledger)) return null;

  const step: TargetBeat = { kind: "target", token, label: "", step: 1 };
  const [beat] = groundTargets([step], ledger, `${words} ${line}`, words);
  return beat?.kind === "target" && "grounded" in beat ? { ...beat, provisional: true } : null;
}

/** The reader lists no Apple menu, so a token given for it belongs to an unrelated element. */
function contradictsMenu(token: string, menu: string, ledger: SceneLedger): boolean {
  const element = ledger.targets.find((target) => target.token === token);
  if (!element?.bounds) return false;
  const path = "path" in element && typeof element.path === "string" ? element.path : element.label;
  const owner = path?.split(">")[0]?.trim().toLowerCase();
  if (element.role === "AXMenuItem" && owner === menu.toLowerCase()) return false;
  const hit = { match: "token", token, bounds: element.bounds } as const;
  return labelAgreement(hit, `${menu} menu`, ledger) === "withhold";
}
