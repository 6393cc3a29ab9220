/**
 * NAME     contacts: the addresses that users are told to write to
 * PURPOSE  A release sets them in one place.
 * SCOPE    SUPPORT_CONTACT and PRIVACY_CONTACT, for pages and the main process.
 */
export const SUPPORT_CONTACT = "support@ottervale.example";
export const PRIVACY_CONTACT = "privacy@ottervale.example";
