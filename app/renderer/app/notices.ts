/**
 * NAME     notices: plain sentences in the row below the title
 * PURPOSE  what went wrong is said where the person looks, and stays until they close it
 * SCOPE    startNotices, showNotice
 */
export function startNotices(): void {
  row()
    .querySelector("button")
    ?.addEventListener("click", () => {
      row().hidden = true;
    });
  window.ov.on("notice", ({ message, kind }) => showNotice(message, kind));
}

export function showNotice(message: string, kind?: string): void {
  const notice = row();
  notice.classList.toggle("is-error", kind === "error");
  notice.classList.toggle("is-warning", kind === "warning");
  const words = notice.querySelector("p");
  if (words) words.textContent = message;
  notice.hidden = message === "";
}

function row(): HTMLElement {
  const notice = document.getElementById("notice");
  if (!notice) throw new Error("the page has no notice row");
  return notice;
}
