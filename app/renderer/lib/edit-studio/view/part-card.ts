/**
 * NAME     part-card: one part of the edit in the inspector
 * NOTES    A reason that holds several controls is said once, at the top of the card.
 */
import type { Row, Section, Spec, StudioContext } from "../sections/contract.ts";
import { galleryOf } from "./galleries.ts";
import { heldWhy, MADE, rowOf } from "./rows.ts";
import type { Gallery, PartCard } from "./types.ts";
import { isText } from "./values.ts";

/** The rows that show before "more settings". */
const ESSENTIALS = 4;

/** `more` lists the parts whose further settings are open. `image` is the still under the looks. */
export function cardOf(
  byId: ReadonlyMap<string, Section>,
  spec: Spec,
  ctx: StudioContext,
  open: string,
  more: readonly string[],
  image: string | null,
  made: boolean,
): PartCard | null {
  const page = byId.get(open);
  if (!page) return null;
  const rows = page
    .rows(spec, ctx)
    .map((row): Row => (made ? { ...row, held: { why: MADE } } : row));
  const gallery = galleryOf(page, spec, ctx, image, made ? MADE : undefined);
  const shared = sharedReasons(rows, gallery);
  const heldId = `card-held-${page.id}`;

  const drawn = rows.flatMap((row) => rowOf(page.id, row, shared) ?? []);
  const rest = drawn.slice(ESSENTIALS);
  const isOpen = more.includes(page.id);
  const notice = page.notice?.(spec, ctx);
  return {
    kind: "part",
    key: "card",
    id: page.id,
    title: page.title,
    role: page.role,
    line: page.line,
    notice: isText(notice) ? notice : null,
    summary: page.summary(spec, ctx),
    held: shared.length > 0 ? { id: heldId, why: shared.join(". ") } : null,
    gallery:
      gallery?.why && shared.includes(gallery.why)
        ? { ...gallery, why: null, whyId: heldId }
        : gallery,
    rows: drawn.slice(0, ESSENTIALS),
    more:
      rest.length > 0
        ? {
            key: `more.${page.id}`,
            id: `card-more-${page.id}`,
            open: isOpen,
            rows: rest,
            label: isOpen
              ? "Fewer settings"
              : rest.length === 1
                ? "1 more setting"
                : `${rest.length} more settings`,
          }
        : null,
  };
}

function sharedReasons(rows: readonly Row[], gallery: Gallery | null): string[] {
  const reasons = [
    ...rows.flatMap(({ held }) => (held ? heldWhy(held.why) : [])),
    ...(gallery?.why ? [gallery.why] : []),
  ];
  return [...new Set(reasons.filter((why, at) => reasons.indexOf(why) !== at))];
}
