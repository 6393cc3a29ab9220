/**
 * NAME     compose-mirror: the main process's copy of the native typing field's text
 * PURPOSE  Keys typed while another app has the focus can edit the field without reading it back each time.
 * SCOPE    Exports mirrorAfterBackspace, mirrorAfterChar, decodeComposeCharEscape and resolveSetComposeOpts.
 */
export function mirrorAfterBackspace(mirror: unknown): string {
  return textOr(mirror).slice(0, -1);
}

/** `maxLen` is in UTF-16 units. If it is invalid, nothing is cut. */
export function mirrorAfterChar(mirror: unknown, typed: unknown, maxLen?: unknown): string {
  const text = textOr(mirror) + textOr(typed);
  return typeof maxLen === "number" && maxLen > 0 ? text.slice(0, maxLen) : text;
}

/** Decodes in one pass, so that a typed backslash before an "n" stays a backslash. */
export function decodeComposeCharEscape(raw: unknown): string {
  return textOr(raw).replace(/\\([^])/g, (_, escaped: string) =>
    escaped === "n" ? "\n" : escaped,
  );
}

/** Writes are silent by default, so that they are not reported back as typing. */
export function resolveSetComposeOpts(options: unknown): object {
  return typeof options === "object" && options !== null ? options : { suppressCallback: true };
}

function textOr(value: unknown): string {
  return typeof value === "string" ? value : "";
}
