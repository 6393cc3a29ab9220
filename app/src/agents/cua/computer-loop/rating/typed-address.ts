/**
 * NAME     typed-address: holds an address in a browser's address field to the task's open permit
 * PURPOSE  Typing an address opens it just as the `open` tool does.
 * SCOPE    checkTypedAddress
 * NOTES    The user is asked before the address goes into the field: a browser connects to it while it is typed, and a
 *          click on a suggestion opens it. Where the focus cannot be read, or the address is spelled key by key, Return
 *          asks.
 */
import type { FocusedRecord } from "#main/agents/gates/cu-action-tier/index.ts";
import { TEXT_ROLES } from "#main/agents/gates/element-roles.ts";
import { checkOpen, type OpenLines } from "#main/agents/gates/open-target/index.ts";
import type { AxScene } from "#main/screen/ax/reader/types.ts";
import { boxCenter, containsPoint } from "#page/lib/common/geometry.ts";
import { gateSpec } from "../../key-parser.ts";
import { text } from "../../screen-control/said.ts";
import { isBrowserTarget, type Run } from "../run-state.ts";
import type { MappedAction } from "../../screen-control/map-member.ts";
import type { StepReads } from "./step-reads.ts";

export type AddressVerdict =
  | { refused: string; needsYou: boolean }
  /** The user is asked before this site opens. */
  | { asks: { app: string; host: string } }
  | null;

/** The refusals of the open check, each remembered with the call that wrote it. */
export const OPEN_CHECK_LINES: OpenLines = {
  ...text.OPEN,
  openOnly: (list) => text.openOnly(list),
  openOnlyNotUrl: (allowed) => text.openOnlyNotUrl(allowed),
  openUrlIn: (browser) => text.openUrlIn(browser),
};

export function checkTypedAddress(
  run: Run,
  action: MappedAction,
  reads: StepReads,
): AddressVerdict {
  const { focused, scene } = reads;
  const goesToAddress = isBrowserTarget(run.target) ? addressField(scene, focused, reads) : "no";
  if (goesToAddress === "no") return null;
  const { member, text: typed = "", keys } = action;
  const isReturn = /(?:^|\+)(?:return|enter)$/u.test(gateSpec(keys) ?? "");
  const opens =
    isReturn ||
    goesToAddress === "yes" ||
    (member === "type" && typed.trimEnd() !== typed && typed.includes("\n"));
  // Without a Return, what is typed into a page's field opens nothing.
  if (!opens) return null;
  // The field may not say what it holds.
  const held = focused?.value || run.record.lastTyped;
  const address = addressIn(isReturn ? held : member === "type" ? typed : (reads.pasteText ?? ""));
  if (address === null || (isReturn && isOpenPage(address, scene))) return null;

  // An address in the field is never the run's first open: the model has already looked and typed.
  const verdict = checkOpen(
    { url: address },
    run.options.permit,
    Math.max(1, run.opensHanded),
    OPEN_CHECK_LINES,
  );
  if (!verdict.ok) return { refused: verdict.text, needsYou: verdict.needsYou };
  if (verdict.kind !== "url" || verdict.covered) return null;
  const { app, host } = verdict;
  return run.allowedHosts.has(host) ? null : { asks: { app, host } };
}

/** Whether the focus is in a text field outside the page. */
function addressField(
  scene: AxScene | null,
  focused: FocusedRecord | null,
  { typedAt }: StepReads,
): "yes" | "maybe" | "no" {
  if (focused?.known !== true) return "maybe";
  if (!TEXT_ROLES.has(focused.role ?? "")) return "no";
  const page = scene?.targets.find(({ role }) => role === "AXWebArea")?.bounds;
  if (!page || !typedAt) return "maybe";
  return containsPoint(page, boxCenter(typedAt)) ? "no" : "yes";
}

/** With a space in it, "word: more words" is a search, but these are opened or run. */
const OPENED_RE =
  /^(?:https?|ftp|file|data|blob|javascript|vbscript|about|view-source|chrome|edge|brave):/iu;
const SCHEME_RE = /^[a-z][a-z0-9+.-]*:(?!\d)\S*$/iu;
const HOST_RE = /^(?:[^\s/?#]+\.[^\s/?#.]{2,}|localhost|[\d.]+|\[[^\]\s]+\])(?::\d+)?(?:[/?#]|$)/iu;

/** Returns what a browser would open for this text, or null for a search. */
function addressIn(written: string): string | null {
  const line = written.replace(/[\t\r\n]+/gu, "").trim();
  if (OPENED_RE.test(line) || SCHEME_RE.test(line)) return line;
  return HOST_RE.test(line) ? `https://${line}` : null;
}

/** Return on the address of the open page loads it again. Some browsers show its host only. */
function isOpenPage(address: string, scene: AxScene | null): boolean {
  const url = scene?.url ?? "";
  if (!URL.canParse(address) || !URL.canParse(url)) return false;
  const [to, open] = [new URL(address), new URL(url)];
  const [site, openSite] = [to, open].map(({ host }) => host.replace(/^www\./u, ""));
  const path = to.pathname + to.search;
  return site === openSite && (path === "/" || path === open.pathname + open.search);
}
