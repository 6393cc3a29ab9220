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

const MAX_COMMANDS = 32;
const MAX_NAMES = 150;
const MAX_CONTROLS = 40;

export function digestResolve(
  catalog: EditorCatalog,
  { maxBytes = DIGEST_MAX_BYTES }: { maxBytes?: number } = {},
): UnknownRecord {
  const max = Math.min(maxBytes, DIGEST_MAX_BYTES);
  const { installed, why, edition } = resolveStatus(catalog);
  const { v, bundle, app, api, hash, interchange, plugins, luts, template_packs: packs } = catalog;
  const classes = (api?.classes ?? []).map(({ name, methods }) => ({
    name: plain(name, 64),
    methods: methods.map((method) => plain(method.name, 64)),
  }));
  const head = {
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
    api: api ? { classes: classes as { name: string; methods: string[] | number }[] } : null,
    plugins: { ofx: plainNames(plugins["ofx"], MAX_NAMES) },
    luts: plainNames(luts, MAX_NAMES),
    template_packs: plainNames(packs, 40),
    templates: [] as UnknownRecord[],
    trimmed: [] as string[],
    templates_omitted: OMITTED_WIDTH,
  };

  const shrinks: readonly (readonly [name: string, shrink: () => void])[] = [
    [
      "api",
      () => {
        const counted = classes.map(({ name, methods }) => ({ name, methods: methods.length }));
        if (head.api) head.api.classes = counted;
      },
    ],
    ["luts", () => (head.luts.length = Math.min(head.luts.length, 20))],
    ["ofx", () => (head.plugins.ofx.length = Math.min(head.plugins.ofx.length, 20))],
    [
      "template packs",
      () => (head.template_packs.length = Math.min(head.template_packs.length, 5)),
    ],
  ];
  for (const [name, shrink] of shrinks) {
    if (bytesOf(head) <= max / 2) break;
    shrink();
    head.trimmed.push(name);
  }
  let size = bytesOf(head);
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
    const fits = [templateOut(template), bareTemplate(template)].find(
      (form) => size + bytesOf(form) + 1 <= max,
    );
    if (!fits) continue;
    head.templates.push(fits);
    size += bytesOf(fits) + 1;
  }
  head.templates_omitted = templates.length - head.templates.length;
  return head;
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
