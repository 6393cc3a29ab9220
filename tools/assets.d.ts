/** A test in Chromium may load a page's style sheet. */
declare module "*.css";
