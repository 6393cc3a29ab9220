/**
 * NAME     digest: Premiere Pro's catalog cut to what the video engine needs for one request
 */
import { isNumber, isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { KEYSPEC_RE } from "../record/key-chords.ts";
import { menuSeenRecently, plain, wordsOf } from "../record/plain-text.ts";
import { bytesOf, DIGEST_MAX_BYTES, OMITTED_WIDTH, plainNames } from "../record/digest.ts";
import { CATALOG_V, type CatalogTemplate, type EditorCatalog } from "../record/types.ts";

/**
 * Controls past this number are dropped from a template without a note in the digest.
 */
const MAX_CONTROLS = 24;

/**
 * Fills a byte budget: the fixed head is measured first, then templates are added in order of rank
 * until the next one doesn't fit. A caller can lower the budget through maxBytes but not raise it
 * above DIGEST_MAX_BYTES.
 */
export function premiereDigest(
  catalog: EditorCatalog | null,
  request: { words?: string },
  { maxBytes, now, command }: { maxBytes?: number; now: number; command?: unknown },
): UnknownRecord {
  if (!catalog?.installed) return { v: CATALOG_V, editor: "premiere", installed: false };
  const max = Math.min(maxBytes ?? DIGEST_MAX_BYTES, DIGEST_MAX_BYTES);
  const { bundle, app, lang, hash, delivery, effects, transitions, panel, plugins } = catalog;
  const plugIns = (count: number) => ({ mediacore: plainNames(plugins["mediacore"], count) });
  const head = {
    v: catalog.v,
    editor: catalog.editor,
    installed: true,
    bundle,
    version: app?.version ?? null,
    build: app?.build ?? null,
    year: app?.year ?? null,
    lang: lang ?? null,
    hash: hash || null,
    delivery,
    commands: sighting(command, now),
    effects: { state: effects?.state ?? "needs-panel" },
    transitions: { state: transitions?.state ?? "needs-panel" },
    panel: { state: panel?.state ?? "not-built" },
    plugins: plugIns(150),
    templates: [] as UnknownRecord[],
    templates_omitted: OMITTED_WIDTH,
    trimmed: [] as string[],
  };
  // Plug-ins give way first, so that a long list can't take the room of the templates. The size is
  // taken after this, so it includes the note in trimmed.
  if (bytesOf(head) > max / 2) {
    head.plugins = plugIns(20);
    head.trimmed.push("plug-ins");
  }
  let size = bytesOf(head);
  if (size > max) throw new RangeError("the catalog's fixed part does not fit the digest");

  const words = wordsOf(request.words ?? "");
  // Counts the words of the name and the pack that the request has too. On a tie the user's own
  // templates go first, and after that the catalog's order stays, since the sort is stable.
  const rank = ({ name, pack }: CatalogTemplate) =>
    [...wordsOf(`${name} ${pack ?? ""}`)].filter((word) => words.has(word)).length;
  const ranked = catalog.templates
    .map((template) => ({ template, rank: rank(template), own: template.source === "user" }))
    .toSorted((a, b) => b.rank - a.rank || Number(b.own) - Number(a.own));
  for (const { template } of ranked) {
    const told = templateOut(template);
    // The extra byte is the comma between two entries: three templates of 200 bytes add 602.
    size += bytesOf(told) + (head.templates.length > 0 ? 1 : 0);
    // Stops instead of trying smaller ones further down, so what is listed is always the top of
    // the ranking.
    if (size > max) break;
    head.templates.push(told);
  }
  // The size was counted with OMITTED_WIDTH in this field. The real count is known only now.
  head.templates_omitted = ranked.length - head.templates.length;
  return head;
}

/** What `importCommand` returned earlier, while it is recent. */
function sighting(command: unknown, now: number): UnknownRecord[] {
  // The command comes in as unknown, so each field is checked before use. Any doubt gives an empty
  // list, which tells of no command at all.
  if (!isRecord(command) || command["id"] !== "Import") return [];
  const { id, keys, menu, enabled, verified } = command;
  const { how, at } = isRecord(verified) ? verified : {};
  const isSeen = how === "ax-menu" && menuSeenRecently(at, now);
  if (!isSeen || typeof keys !== "string" || !KEYSPEC_RE.test(keys) || !Array.isArray(menu))
    return [];
  // Keeps at most four titles of the menu path. An enabled field that is missing counts as true.
  const path = menu.slice(0, 4).map((title) => plain(title, 80));
  return [{ id, keys, menu: path, enabled: enabled !== false, verified: { how, at } }];
}

/**
 * Absent fields are left out rather than set to null, which saves bytes for more templates. A
 * default is passed on only if it is a number.
 */
function templateOut({ name, source, pack, uid, controls }: CatalogTemplate): UnknownRecord {
  return {
    name: plain(name, 120) || "(unnamed)",
    source,
    ...(pack && { pack: plain(pack, 80) }),
    ...(uid && { uid }),
    verified: "static",
    placeable: false,
    needs: "panel",
    controls: controls.slice(0, MAX_CONTROLS).map((control) => ({
      name: plain(control.name, 60),
      verified: "candidate",
      ...(isNumber(control.default) && { default: control.default }),
    })),
  };
}
