/**
 * NAME     address: checks the address of a tool server
 * PURPOSE  The gateway reaches public https servers only. The user learns at once why another address is refused.
 * SCOPE    checkAddress, ConnectorError. Pure.
 */
export type ConnectorErrorCode =
  | "address_invalid"
  | "too_many"
  | "token_invalid"
  | "id_failed"
  | "vault_failed"
  | "not_found"
  | "disconnected"
  | "signed_out"
  | "tool_unknown"
  | "needs_approval"
  | "not_saved";

/** The message is for the user. */
export class ConnectorError extends Error {
  readonly code: ConnectorErrorCode;

  constructor(code: ConnectorErrorCode, message: string) {
    super(message);
    this.code = code;
  }
}

const MAX_LENGTH = 2048;
const LOCAL_NAME =
  /(?:^localhost|\.(?:local|localhost|internal|lan|home\.arpa|intranet|corp|localdomain))$/;

/** Returns the address in its normal form. */
export function checkAddress(raw: unknown): string {
  const text = (typeof raw === "string" ? raw : "").trim();
  const url = URL.canParse(text) ? new URL(text) : null;
  if (!url) throw refusal("That is not a web address.");
  if (url.protocol !== "https:") throw refusal("A connector address starts with https://.");
  if (url.username || url.password) {
    throw refusal("Put the token in its own field, not in the address.");
  }
  if (url.port) throw refusal("A connector is reached on the standard https port.");
  const host = url.hostname.toLowerCase().replace(/\.+$/, "");
  const isNamed = host.includes(".") && !/^[\d.]+$|^\[/.test(host);
  if (!isNamed || LOCAL_NAME.test(host)) throw refusal("Use the connector's public name.");
  if (text.length > MAX_LENGTH) throw refusal("That address is too long.");
  return url.href;
}

function refusal(message: string): ConnectorError {
  return new ConnectorError("address_invalid", message);
}
