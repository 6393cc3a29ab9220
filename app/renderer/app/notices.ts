/**
 * NAME     notices: the main process's plain sentences, in the row below the title
 * PURPOSE  what went wrong is said where the person looks, and stays until they close it
 * SCOPE    startNotices
 */
export function startNotices(): void {
  const row = document.getElementById("notice");
  const words = row?.querySelector("p");
  if (!row || !words) throw new Error("the page has no notice row");
  row.querySelector("button")?.addEventListener("click", () => {
    row.hidden = true;
  });
  window.ov.on("notice", ({ message, kind }) => {
    words.textContent = message;
    row.classList.toggle("is-error", kind === "error");
    row.classList.toggle("is-warning", kind === "warning");
    row.hidden = message === "";
  });
}
