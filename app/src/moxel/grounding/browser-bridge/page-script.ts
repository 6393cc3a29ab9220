/**
 * NAME     page-script: lists the interactive elements of a page's document
 * PURPOSE  A page that the app hosts reports its controls directly, independent of the
 *          accessibility reader.
 * SCOPE    SNAPSHOT_SCRIPT, run by captureSnapshot inside the page
 */
export const MAX_TARGETS = 500;
export const MAX_LABEL_LEN = 120;
const MAX_HREF_LEN = 200;

export const INTERACTIVE_ROLES = [
  "button",
  "link",
  "textbox",
  "checkbox",
  "radio",
  "combobox",
  "menuitem",
  "tab",
  "switch",
  "slider",
  "spinbutton",
  "searchbox",
  "option",
  "menuitemcheckbox",
  "menuitemradio",
  "treeitem",
] as const;

export const INTERACTIVE_SELECTOR = [
  "a[href]",
  "button",
  "input",
  "select",
  "textarea",
  ...INTERACTIVE_ROLES.slice(0, 9).map((role) => `[role="${role}"]`),
  '[contenteditable="true"]',
  "[tabindex]",
].join(", ");

export const SNAPSHOT_SCRIPT = `(() => {
  const targets = [];
  for (const element of document.querySelectorAll(${JSON.stringify(INTERACTIVE_SELECTOR)})) {
    if (targets.length >= ${MAX_TARGETS}) break;
    const { x, y, width, height, top, right, bottom, left } = element.getBoundingClientRect();
    if (width < 1 || height < 1) continue;
    if (bottom < 0 || top > innerHeight || right < 0 || left > innerWidth) continue;
    const named = ["aria-label", "title", "alt", "placeholder"]
      .map((name) => element.getAttribute(name))
      .find(Boolean);
    const label = named ?? (element.textContent ?? "").trim();
    const tag = element.tagName.toLowerCase();
    const attrs = {};
    if (element.id) attrs.id = element.id;
    for (const name of ["name", "type"])
      if (element.hasAttribute(name)) attrs[name] = element.getAttribute(name);
    if (tag === "a") attrs.href = String(element.href ?? "").slice(0, ${MAX_HREF_LEN});
    if (element.disabled === true) attrs.disabled = true;
    if (element.checked === true) attrs.checked = true;
    const [rx, ry, w, h] = [x, y, width, height].map(Math.round);
    targets.push({
      label: label.slice(0, ${MAX_LABEL_LEN}),
      role: element.getAttribute("role") || tag,
      tag,
      bounds: { x: rx, y: ry, w, h },
      attrs,
    });
  }
  return {
    url: location.href,
    title: document.title,
    viewport: { width: innerWidth, height: innerHeight },
    scrollY: Math.round(scrollY),
    targetCount: targets.length,
    targets,
  };
})()`;
