/**
 * NAME     compose-mirror: the text of the native typing field, as the main process keeps it
 * PURPOSE  keys that are typed while another app has the keyboard edit the field without reading it back each time
 * SCOPE    mirrorAfterBackspace, mirrorAfterChar, decodeComposeCharEscape; resolveSetComposeOpts for the field's writes
 */
export function mirrorAfterBackspace(mirror: unknown): string {
  return textOr(mirror).slice(0, -1);
}

/** `maxLen`: in UTF-16 units; without a sensible one nothing is cut. */
export function mirrorAfterChar(mirror: unknown, typed: unknown, maxLen?: unknown): string {
  const text = textOr(mirror) + textOr(typed);
  return typeof maxLen === "number" && maxLen > 0 ? text.slice(0, maxLen) : text;
}

/** One pass, so that a typed backslash before an "n" stays one. */
export function decodeComposeCharEscape(raw: unknown): string {
  return textOr(raw).replace(/\\([^])/g, (_, escaped: string) =>
    escaped === "n" ? "\n" : escaped,
  );
}

/** A write that says nothing else never comes back as if a person had typed it. */
export function resolveSetComposeOpts(options: unknown): object {
  return typeof options === "object" && options !== null ? options : { suppressCallback: true };
}

function textOr(value: unknown): string {
  return typeof value === "string" ? value : "";
}
