/**
 * NAME     money-signs: what a window shows that could tell whether it takes money
 * PURPOSE  Input of the money evidence gate, which decides.
 * SCOPE    moneySigns; pure
 */
import { TEXT_ROLES } from "#main/agents/gates/element-roles.ts";
import { showsFiles } from "#main/agents/gates/written-entries.ts";
import { isBrowser } from "#main/agents/gates/platform-browsers.ts";
import type { MoneyRecord } from "#main/agents/gates/step-effect/index.ts";
import type { AxTarget, SceneRecord } from "#main/screen/ax/reader/types.ts";
import { cutText } from "#page/lib/common/cut-text.ts";

const SIGN_TEXTS = 400;
const SIGN_FIELDS = 60;
const SIGN_CONTROLS = 120;
const VALUE_MAX = 80;

export interface MoneySigns extends MoneyRecord {
  /** Empty where it is a file's name. */
  title: string;
  url: string;
  texts: string[];
  fields: AxTarget[];
  controls: string[];
  /** A browser whose page was not read. */
  unread: boolean;
  browser: boolean;
  /** There was more than was taken. A total may be among the rest. */
  cut: boolean;
}

export interface EvidenceTarget {
  pid: number;
  app: string;
  bundle?: string | undefined;
}

/** Returns null for a read of another process. */
export function moneySigns(
  scene: Pick<SceneRecord, "pid" | "targets" | "windowTitle" | "docTitle" | "url"> | null,
  target: EvidenceTarget,
): MoneySigns | null {
  if (!scene || scene.pid !== target.pid) return null;
  const { targets, windowTitle, docTitle, url } = scene;
  const fields = targets.filter(({ role }) => TEXT_ROLES.has(role));
  const controls = targets.filter(
    ({ role, label }) => (role === "AXButton" || role === "AXLink") && label.trim() !== "",
  );
  const browser = isBrowser(target.bundle) || isBrowser(target.app);
  return {
    title: showsFiles(target) ? "" : windowTitle || docTitle,
    url,
    texts: targets
      .slice(0, SIGN_TEXTS)
      .map(({ label, value }) => `${label} ${cutText(value, VALUE_MAX)}`),
    fields: fields.slice(0, SIGN_FIELDS),
    controls: controls.slice(0, SIGN_CONTROLS).map(({ label }) => label),
    unread: browser && !targets.some(({ role }) => role === "AXWebArea"),
    browser,
    cut:
      targets.length > SIGN_TEXTS || fields.length > SIGN_FIELDS || controls.length > SIGN_CONTROLS,
  };
}
