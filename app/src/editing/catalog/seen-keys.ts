/**
 * NAME     seen-keys: the template controls that a timeline from Final Cut sets
 * PURPOSE  A control's key that Final Cut wrote itself is proven, so captions may set it.
 */
import { parseXml, type XmlElement } from "#main/editing/story/harvest/index.ts";
import { KEY_RE } from "./record/template-forms.ts";
import type { EditorCatalog } from "./record/types.ts";
import type { Verification } from "./store.ts";

/** Throws for a text that is no XML. */
export function seenKeys(
  text: string,
  { templates }: Pick<EditorCatalog, "templates">,
  at: string,
): Verification[] {
  const uids = new Map<string, string>();
  const keys = new Map<string, Set<string>>();
  const visit = (element: XmlElement, effect: string | null): void => {
    const { name, attrs, children } = element;
    if (name === "effect") uids.set(attrs.get("id") ?? "", attrs.get("uid") ?? "");
    const own = attrs.has("ref") ? (attrs.get("ref") ?? null) : effect;
    const key = name === "param" ? attrs.get("key") : undefined;
    if (own && key && KEY_RE.test(key)) keys.set(own, (keys.get(own) ?? new Set()).add(key));
    for (const child of children) visit(child, own);
  };
  visit(parseXml(text), null);
  return [...keys].flatMap(([ref, set]) => {
    const uid = uids.get(ref) ?? "";
    // An umlaut can be two characters on disk and one in the timeline.
    const template = templates.find(
      (one) =>
        one.uid?.normalize("NFC") === uid.normalize("NFC") &&
        one.file_sha &&
        one["uid_ambiguous"] !== true,
    );
    const known = template?.controls.flatMap(({ key }) => (key && set.has(key) ? [key] : [])) ?? [];
    if (!uid || !template?.file_sha || known.length === 0) return [];
    return [{ sha256: template.file_sha, uid, keys: known, state: "used" as const, at }];
  });
}
