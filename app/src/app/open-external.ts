/**
 * NAME     open-external: opens a link outside the app
 * PURPOSE  A page may open web and mail links, never a file or a program.
 * SCOPE    openExternalAllowed
 */
const OPENS = ["http:", "https:", "mailto:"];

export async function openExternalAllowed(
  address: unknown,
  open: (address: string) => Promise<unknown>,
): Promise<boolean> {
  const url = typeof address === "string" && URL.canParse(address) ? new URL(address) : null;
  if (!url || !OPENS.includes(url.protocol)) return false;
  try {
    await open(url.href);
    return true;
  } catch {
    return false; // no browser, or no mail program
  }
}
