/** Lets a Chromium test import a page's style sheet. */
declare module "*.css";
/** Lets it import a page's markup as text. */
declare module "*?raw" {
  const text: string;
  export default text;
}
