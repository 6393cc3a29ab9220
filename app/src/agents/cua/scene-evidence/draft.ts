/**
 * NAME     draft: identifies the message or form that the user approved
 * PURPOSE  A yes to "send it" must not cover another recipient or another attachment.
 * SCOPE    draftFingerprint, recipientsOf; pure
 */
import { isSecureField, TEXT_ROLES } from "#main/agents/gates/element-roles.ts";
import { isAddressField } from "#main/agents/gates/step-effect/index.ts";
import type { SceneRecord } from "#main/screen/ax/reader/types.ts";
import { sha256 } from "#main/shared/values.ts";

const FINGERPRINT_CHARS = 16;

/** A file's name, perhaps with its size. Addresses such as "example.com" are none. */
const ATTACHMENT_RE =
  /^(?:(?:attachment|attached file|anhang|pièce jointe|adjunto|allegato|anexo|bijlage|bilaga|вложение|添付ファイル|附件|첨부 파일)(?!\p{L})|.*[^\s.]\.(?:pdf|docx?|xlsx?|pptx?|pages|numbers|key|odt|ods|odp|txt|rtfd?|md|csv|json|xml|html?|epub|zip|rar|7z|tar|gz|dmg|jpe?g|png|gif|heic|webp|tiff?|svg|psd|ai|mov|mp4|m4v|avi|mkv|webm|mp3|m4a|wav|aiff?|flac|ics|vcf|eml|log)(?=$|[\s,;:()[\]–—-]))/iu;

type Scene = Pick<SceneRecord, "pid" | "targets"> | null | undefined;

/** A long text is bound by its length only. Returns null if there is nothing to identify. */
export function draftFingerprint(scene: Scene, pid: number): string | null {
  if (!scene || scene.pid !== pid) return null;
  const parts = scene.targets.flatMap((element) => {
    const { role, label, value } = element;
    const held = role === "AXTextArea" ? `n${value.length}` : value;
    const file = label.trim();
    return [
      ...(TEXT_ROLES.has(role) && !isSecureField(element) ? [`${role}|${label}|${held}`] : []),
      ...(role !== "AXRow" && ATTACHMENT_RE.test(file) ? [`file|${file}`] : []),
    ];
  });
  if (parts.length === 0) return null;
  return sha256(parts.toSorted().join("\n")).slice(0, FINGERPRINT_CHARS);
}

/** Returns the content of the message's address field, or an empty text. */
export function recipientsOf(scene: Scene, pid: number): string {
  if (!scene || scene.pid !== pid) return "";
  const field = scene.targets.find((one) => isAddressField(one) && one.value.trim() !== "");
  return field?.value.trim() ?? "";
}
