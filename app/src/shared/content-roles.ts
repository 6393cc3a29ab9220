/**
 * NAME     content-roles: the accessibility roles of content
 * PURPOSE  A press on one is not treated as an action based on its name alone.
 */
export const CONTENT_ROLES: ReadonlySet<string> = new Set([
  "AXRow",
  "AXCell",
  "AXTextField",
  "AXTextArea",
  "AXStaticText",
  "AXImage",
  "AXHeading",
  "AXList",
  "AXTable",
  "AXOutline",
  "AXColumn",
  "AXDocument",
]);
