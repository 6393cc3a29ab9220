/**
 * NAME     refresh-target: re-resolves the element of a line that is being drawn
 * PURPOSE  Marks appear where their controls are now, not where they were when the answer was
 *          generated.
 * SCOPE    registerRefreshTargetIpc
 * NOTES    Returns native pixels of the scene's display. Vision results are already in that space.
 */
import { imageBoundsToDip } from "#main/screen/capture/coord-transform.ts";
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import { CONTROL_ROLES, isSecureField, TEXT_ROLES } from "#main/agents/gates/element-roles.ts";
import { isBrowser } from "#main/agents/gates/platform-browsers.ts";
import { dipBoundsToSceneLocal } from "../../grounding/action-scene.ts";
import type { LedgerHit, LedgerTarget, SceneLedger } from "../../grounding/scene-ledger/index.ts";
import type { LocateResult } from "../../grounding/vision-fallback.ts";
import { isRecord, toText } from "#main/shared/values.ts";
import type { Display } from "#main/shell/contract.ts";
import { boxCenter, type Box, containsPoint } from "#page/lib/common/geometry.ts";
import { refused } from "../requests.ts";
import { findAgain, privateNameAt, type TargetAsked } from "./find-again.ts";
import { lastPart } from "./menu-entry.ts";

export type RefreshReply =
  | {
      ok: true;
      bounds: Box;
      role: string;
      label: string;
      matchedToken: string | null;
      key: string | null;
      kind: "ax" | "menu" | "vision";
      app: string;
      /** It has the keyboard. False if another control has it, null if none does. */
      focused?: boolean | null;
      /** What stands in a field. Left out for a password. */
      text?: string;
      source: "ax" | "ax-menu" | "vision";
    }
  | { ok: false; reason: string };

interface Asked extends TargetAsked {
  /**
   * The mark was placed when the answer was generated, and only follows its element. Its name has
   * been checked, and no screenshot is searched.
   */
  isPlaced: boolean;
  /** Requests with the same number are answered from one read of the screen. */
  readId: number | null;
}

interface Deps {
  channels: ChannelRegistry;
  fromTrustedAppFrame: SenderCheck;
  /** The display of the latest scene. */
  sceneDisplay: () => Display;
  /** Reads the frontmost app, with menus from the last traversal. Null when it cannot be read. */
  readNow: (display: Display) => Promise<SceneLedger | null>;
  /** The read that the line was based on. */
  lastRead: () => SceneLedger | null;
  /** Our own window that lies over the app being read, in global points. */
  coveredBy: () => Box | null;
  /** The user's own words. */
  said: () => string;
  /** The vision fallback. Its box is in native pixels of that display. */
  locate: (
    label: string,
    read: { app: string } | null,
    display: Display,
  ) => Promise<LocateResult | null>;
  log: (line: string) => void;
}

export function registerRefreshTargetIpc(all: Deps): void {
  const { channels, fromTrustedAppFrame } = all;
  const deps = { ...all, readNow: sharedReads(all.readNow) };
  channels.handle("moxel:refresh-target", fromTrustedAppFrame, (_event, sent) => {
    const asked = readAsked(sent);
    return asked.label || asked.key || asked.token ? refresh(asked, deps) : refused("no-label");
  });
}

type ReadFor = (display: Display, readId: number | null) => ReturnType<Deps["readNow"]>;

/** A read takes much longer than finding an element in it. */
function sharedReads(readNow: Deps["readNow"]): ReadFor {
  let latest: { readId: number; scene: ReturnType<Deps["readNow"]> } | null = null;
  return (display, readId) => {
    if (readId === null) return readNow(display);
    if (latest?.readId !== readId) latest = { readId, scene: readNow(display) };
    return latest.scene;
  };
}

async function refresh(
  asked: Asked,
  deps: Omit<Deps, "readNow"> & { readNow: ReadFor },
): Promise<RefreshReply> {
  const display = deps.sceneDisplay(); // read before the first await: another scene may start
  const isCovered = (bounds: Box): boolean => {
    const cover = deps.coveredBy();
    return cover !== null && containsPoint(cover, boxCenter(bounds));
  };
  // The overlay doesn't wait for a slow read, and would draw the mark where it was placed.
  // The mark of an edge isn't at the element's centre.
  const isWhole = asked.isPlaced && !asked.edge;
  const placed = isWhole && deps.lastRead()?.targets.find(({ key }) => key === asked.key);
  if (placed && placed.bounds && isCovered(placed.bounds)) return refused("covered");
  const now = await deps.readNow(display, asked.readId);
  const found = now && findAgain(asked, now, deps.lastRead());
  const app = now?.bundle ?? "";
  const toScene = (bounds: Box): Box => dipBoundsToSceneLocal(bounds, display);
  const isPrivate = (bounds: Box): boolean =>
    now !== null && privateNameAt(boxCenter(bounds), deps.said(), now) !== "";

  if (found?.is === "shut-menu" || found?.is === "off-screen") return refused(found.is);
  if (found?.is === "menu") {
    const { path, bounds: at, token, key } = found.entry;
    const bounds = toScene(at);
    deps.log(`[moxel:refresh] menu "${path}" open → bounds=${JSON.stringify(bounds)}`);
    const of = { role: "AXMenuItem", label: lastPart(path), matchedToken: token, key, app };
    return { ok: true, bounds, ...of, kind: "menu", source: "ax-menu" };
  }
  if (found) {
    const { bounds, role, label, token, key } = found.hit;
    if (!bounds) return refused("no-place");
    if (isCovered(bounds)) return refused("covered");
    if (!asked.isPlaced && isPrivate(bounds)) return refused("own-name");
    const of = { role, label, matchedToken: token, key, app };
    const seen = { ...of, bounds: toScene(bounds), ...writingIn(found.hit, now?.targets ?? []) };
    return { ok: true, ...seen, kind: "ax", source: "ax" };
  }

  // An app that is still loading can report no elements at all.
  if (asked.isPlaced) {
    if (!now?.targets.length) return refused("unread");
    return refused(isElsewhere(now, deps.lastRead()) ? "off-screen" : "gone");
  }
  const { label } = asked;
  if (!label) return refused("not-found"); // the vision fallback needs a label, not a token
  const seen = await deps.locate(label, now && { app }, display);
  if (!seen?.bbox) return refused(seen?.reason ?? "not-found");
  const frame = {
    resizeScale: 1,
    scaleFactor: display.scaleFactor || 1,
    displayBounds: display.bounds,
  };
  const onDesktop = imageBoundsToDip(seen.bbox, frame); // the read is in global points
  if (onDesktop && isPrivate(onDesktop)) return refused("own-name");
  const of = { role: "", label, matchedToken: null, key: null, app };
  return { ok: true, bounds: seen.bbox, ...of, kind: "vision", source: "vision" };
}

/** What the user writes in a field, and whether it or a part of it has the keyboard. */
function writingIn({ token, bounds }: LedgerHit, targets: readonly LedgerTarget[]) {
  const element = targets.find((one) => one.token === token);
  const isField = TEXT_ROLES.has(element?.role ?? "") && !isSecureField(element);
  const holder = targets.find(({ focused, role = "" }) => focused && takesKeyboard(role));
  const isInside = bounds && holder?.bounds && containsPoint(bounds, boxCenter(holder.bounds));
  return {
    focused: element?.focused === true || (holder ? isInside === true : null),
    ...(isField && { text: element?.value ?? "" }),
  };
}

/** A window, a page or a group has the keyboard when none of its controls does. */
function takesKeyboard(role: string): boolean {
  return TEXT_ROLES.has(role) || CONTROL_ROLES.has(role);
}

/** The user may be in another app or on another page, so the element may still be where it was. */
function isElsewhere(now: SceneLedger, known: SceneLedger | null): boolean {
  if (!known) return true;
  const titleOf = ({ windows }: SceneLedger) => windows?.find(({ focused }) => focused)?.title;
  return known.bundle !== now.bundle || (isBrowser(now.bundle) && titleOf(known) !== titleOf(now));
}

function readAsked(sent: unknown): Asked {
  const { label, token, key, edge, isPlaced, readId } = isRecord(sent) ? sent : {};
  return {
    label: toText(label).trim(),
    token: toText(token).trim(),
    key: toText(key),
    edge: toText(edge),
    isPlaced: isPlaced === true,
    readId: typeof readId === "number" ? readId : null,
  };
}
