/**
 * NAME     layout-items: gives the clips of a timeline their names
 * PURPOSE  An app that labels each clip with its length makes two clips of one length read alike.
 * SCOPE    nameLayoutItems, the last step of normalising a scene
 * NOTES    Labels are for display. Keys also include the length, so that clips with the same name
 *          stay distinct.
 */
import type { Box } from "#page/lib/common/geometry.ts";
import { type AxTarget, sceneTargetKey } from "./types.ts";

const PATH_SEP = " > ";
const IDENT_SEP = "\u001f";
const NAME_FIELD_HELP = "item name";
/** Elements that the reader labels with their kind, " of " and their owner's label. */
const OWNED_ROLES: ReadonlySet<string> = new Set(["AXHandle", "AXValueIndicator"]);
/** Points; the name field can sit a little above its clip. */
const FRAME_TOLERANCE = 2;

/** The values that an element is keyed by, when they differ from its displayed ones. */
interface Identity {
  label: string;
  path: string;
  named: boolean;
}

export function nameLayoutItems(targets: AxTarget[]): void {
  const identities = new Map<AxTarget, Identity>();
  const identityOf = (target: AxTarget): Identity => {
    const known = identities.get(target);
    if (known) return known;
    const fresh = { label: target.label, path: target.path, named: false };
    identities.set(target, fresh);
    return fresh;
  };

  for (const item of targets) {
    const { label: duration, bounds } = item;
    if (item.role !== "AXLayoutItem" || !duration || duration !== item.value || !bounds) continue;
    const tails = tailsOf(item.path);
    const parts = targets.flatMap((target) => {
      if (target === item || target.win !== item.win) return [];
      if (target.parent !== item.token && !liesIn(target.bounds, bounds)) return [];
      const direct = swapSegment(target.path, tails, duration, duration)?.last;
      return direct === undefined ? [] : [{ target, direct }];
    });
    const fields = parts.filter(
      ({ target, direct }) =>
        direct && target.role === "AXTextField" && target.help === NAME_FIELD_HELP,
    );
    const names = new Set(fields.map(({ target }) => target.value.trim() || target.label.trim()));
    names.delete("");
    const [name] = names;
    if (name === undefined || names.size !== 1) continue;

    const identity = identityOf(item);
    const keyTails = tailsOf(identity.path);
    identity.label = `${name}${IDENT_SEP}${duration}`;
    identity.named = true;
    for (const { target, direct } of parts) {
      const its = identityOf(target);
      its.path = swapSegment(its.path, keyTails, duration, identity.label)?.path ?? its.path;
      target.path = swapSegment(target.path, tails, duration, name)?.path ?? target.path;
      const owned = ` of ${duration}`;
      if (direct && !its.named && OWNED_ROLES.has(target.role) && target.label.endsWith(owned)) {
        target.label = `${target.label.slice(0, -owned.length)} of ${name}`;
        its.label = target.label;
      }
    }
    for (const { target } of fields) target.nameOf = item.token;
    item.label = name;
  }

  for (const [target, { label, path }] of identities)
    target.key = sceneTargetKey({ win: target.win, role: target.role, label, path });
}

/**
 * Returns the suffixes of a path, longest first: the reader keeps only the last few names of a
 * descendant's path.
 */
function tailsOf(path: string): string[] {
  const names = path ? path.split(PATH_SEP) : [];
  return [...names.map((_, i) => names.slice(i).join(PATH_SEP)), ""];
}

/** Renames the item within a path that leads through it; `last` when it ends there. */
function swapSegment(
  path: string,
  tails: readonly string[],
  from: string,
  to: string,
): { path: string; last: boolean } | null {
  for (const tail of tails) {
    const above = tail && tail + PATH_SEP;
    const head = above + from;
    if (path === head) return { path: above + to, last: true };
    if (path.startsWith(head + PATH_SEP))
      return { path: above + to + path.slice(head.length), last: false };
  }
  return null;
}

function liesIn(inner: Box | null, outer: Box): boolean {
  return (
    inner !== null &&
    inner.x >= outer.x - FRAME_TOLERANCE &&
    inner.y >= outer.y - FRAME_TOLERANCE &&
    inner.x + inner.w <= outer.x + outer.w + FRAME_TOLERANCE &&
    inner.y + inner.h <= outer.y + outer.h + FRAME_TOLERANCE
  );
}
