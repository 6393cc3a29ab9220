/** A test in Chromium may load a page's style sheet. */
declare module "*.css";
/** And its markup, as text. */
declare module "*?raw" {
  const text: string;
  export default text;
}
