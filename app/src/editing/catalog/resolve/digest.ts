/**
 * NAME     digest: DaVinci Resolve's catalog cut to what the video engine needs
 */
import type { UnknownRecord } from "#main/shared/values.ts";
import { bytesOf, DIGEST_MAX_BYTES, OMITTED_WIDTH, plainNames } from "../record/digest.ts";
import { plain } from "../record/plain-text.ts";
import type { CatalogCommand, CatalogTemplate, EditorCatalog } from "../record/types.ts";
import { featuresOf, unknownEdition } from "./features.ts";
import { KINDS } from "./fusion-templates.ts";
import { resolveStatus } from "./status.ts";

/**
 * Cuts a full catalog down to one record that stays within a byte limit. The fixed part is built
 * first and rebuilt with more trims while it takes over half of the limit. Templates then fill the
 * space that is left, one at a time, each in its full form or a bare one. The catalog itself is
 * only read.
 */
const MAX_COMMANDS = 32;
const MAX_CONTROLS = 40;
/** What is cut, in this order, until the templates have half of the digest. */
const TRIMS = ["api", "luts", "ofx", "template packs"] as const;
type Trim = (typeof TRIMS)[number];

export function digestResolve(
  catalog: EditorCatalog,
  { maxBytes = DIGEST_MAX_BYTES }: { maxBytes?: number } = {},
): UnknownRecord {
  // A caller can lower the limit but not raise it above `DIGEST_MAX_BYTES`.
  const max = Math.min(maxBytes, DIGEST_MAX_BYTES);
  let head = headOf(catalog, []);
  // Trims add up, and each round builds the head anew from the catalog. With a limit of 8000, a
  // head of 5000 loses "api" first; if that leaves 3900, the loop stops and the LUTs stay as they
  // were.
  for (const next of TRIMS) {
    if (bytesOf(head) <= max / 2) break;
    head = headOf(catalog, [...head.trimmed, next]);
  }
  let size = bytesOf(head);
  // A head that is still over half after the last trim is accepted and leaves less room for
  // templates. Only one over the whole limit throws.
  if (size > max) throw new RangeError("the catalog's fixed part does not fit the digest");

  const templates = catalog.templates
    .filter(({ kind }) => KINDS.has(kind))
    .toSorted(
      (a, b) =>
        Number(b.source === "user") - Number(a.source === "user") ||
        a.kind.localeCompare(b.kind) ||
        a.name.localeCompare(b.name),
    );
  for (const template of templates) {
    // The full form is tried before the one without controls and category. The extra byte allows
    // for the separator between entries.
    const fits = [templateOut(template), bareTemplate(template)].find(
      (form) => size + bytesOf(form) + 1 <= max,
    );
    // Goes on instead of stopping, since a later, smaller template may still fit.
    if (!fits) continue;
    head.templates.push(fits);
    size += bytesOf(fits) + 1;
  }
  // The head was measured with `OMITTED_WIDTH` in this place and is not measured again, so the
  // count must not take more bytes than that. Templates of a kind outside `KINDS` are not counted.
  head.templates_omitted = templates.length - head.templates.length;
  return head;
}

function headOf(catalog: EditorCatalog, trimmed: Trim[]) {
  const { installed, why, edition } = resolveStatus(catalog);
  const { v, bundle, app, api, hash, interchange, plugins, luts, template_packs: packs } = catalog;
  // Gives the lower limit once a part is trimmed: "luts" falls from 150 to 20.
  const most = (trim: Trim, all: number, few: number) => (trimmed.includes(trim) ? few : all);
  return {
    v,
    editor: "resolve",
    installed,
    why,
    bundle: installed ? bundle : null,
    version: (installed && app?.version) || null,
    build: (installed && app?.build) || null,
    edition: {
      value: edition ?? "unknown",
      proven: catalog.edition?.source === "product-name",
    },
    hash: hash || null,
    interchange,
    commands: catalog.commands.slice(0, MAX_COMMANDS).map(commandOut),
    features: catalog.features ?? featuresOf(unknownEdition(), null, "pending"),
    api: api && {
      classes: api.classes.map(({ name, methods }) => ({
        name: plain(name, 64),
        methods: trimmed.includes("api")
          ? methods.length
          : methods.map((method) => plain(method.name, 64)),
      })),
    },
    plugins: { ofx: plainNames(plugins["ofx"], most("ofx", 150, 20)) },
    luts: plainNames(luts, most("luts", 150, 20)),
    template_packs: plainNames(packs, most("template packs", 40, 5)),
    templates: [] as UnknownRecord[],
    trimmed,
    templates_omitted: OMITTED_WIDTH,
  };
}

function commandOut({ id, menu, keys, enabled, verified }: CatalogCommand): UnknownRecord {
  const isSeen = verified.how === "ax-menu";
  return {
    id: plain(id, 64),
    menu: (menu ?? []).slice(0, 4).map((title) => plain(title, 80)),
    keys: isSeen ? keys : null,
    ...(enabled !== null && { enabled }),
    verified: isSeen ? { how: verified.how, at: verified.at } : { how: "static" },
  };
}

function bareTemplate({ kind, name, source, controls }: CatalogTemplate): UnknownRecord {
  const shown = plain(name, 120) || "(unnamed)";
  return { kind, name: shown, source, controls_total: controls.length };
}

/**
 * `controls_total` keeps the whole count though the list is cut: 55 controls give 55 there and 40
 * entries here.
 */
function templateOut(template: CatalogTemplate): UnknownRecord {
  const category = plain(template.category, 120);
  return {
    ...bareTemplate(template),
    ...(category && { category }),
    controls: template.controls.slice(0, MAX_CONTROLS).map(({ name, key }) => ({
      name: plain(name, 80),
      key: plain(key, 160),
      verified: "candidate",
    })),
  };
}
