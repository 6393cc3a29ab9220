/**
 * NAME     cut-text: the main process's door to the one text cutter
 * PURPOSE  gates and stores shorten texts by the same rule as the pages
 * SCOPE    cutText
 */
export { cutText } from "#page/lib/common/cut-text.ts";
