/**
 * NAME     contacts: the addresses that users are told to write to, and the agreements that they are shown
 * PURPOSE  A release sets them in one place.
 * SCOPE    Constants, for pages and the main process.
 */
export const SUPPORT_CONTACT = "support@ottervale.example";
export const PRIVACY_CONTACT = "privacy@ottervale.example";
export const TERMS_PAGE = "https://www.ottervale.example/terms";
export const PRIVACY_PAGE = "https://www.ottervale.example/privacy";
/** Tells the other people on a call what the notes mean for them. */
export const NOTICE_PAGE = "https://www.ottervale.example/notes-on-your-call";
