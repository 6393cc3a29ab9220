/**
 * NAME     notices: plain sentences in the row below the title
 * PURPOSE  Shows a failure with the one action that helps, until the user closes it.
 * SCOPE    startNotices, showNotice, hideNotice
 */
export interface NoticeAction {
  label: string;
  run: () => unknown;
}

export function startNotices(): void {
  row().querySelector(".ot-icon")?.addEventListener("click", hideNotice);
  window.ov.on("notice", ({ message, kind }) => showNotice(message, kind));
}

export function showNotice(message: string, kind?: string, action?: NoticeAction): void {
  const notice = row();
  notice.classList.toggle("is-error", kind === "error");
  notice.classList.toggle("is-warning", kind === "warning");
  const words = notice.querySelector("p");
  if (words) words.textContent = message;
  const button = notice.querySelector<HTMLButtonElement>(".ot-btn");
  if (button) {
    button.textContent = action?.label ?? "";
    button.onclick = () => void action?.run();
    button.hidden = !action;
  }
  notice.hidden = message === "";
}

export function hideNotice(): void {
  row().hidden = true;
}

function row(): HTMLElement {
  const notice = document.getElementById("notice");
  if (!notice) throw new Error("the page has no notice row");
  return notice;
}
