/**
 * NAME     public-address: tells whether an IP address is on the public internet
 * PURPOSE  A web address that the user drops must not reach this computer, its network or a cloud host's metadata.
 * SCOPE    isPublicAddress, for fetch-address.ts. Pure.
 * NOTES    Many IPv6 addresses carry an IPv4 address, which then decides.
 */

/** The first address of each block, and how many leading bits it fixes. */
const BLOCKED_IPV4: readonly (readonly [first: string, bits: number])[] = [
  ["0.0.0.0", 8], // this network
  ["10.0.0.0", 8], // private
  ["100.64.0.0", 10], // shared by a provider's customers
  ["127.0.0.0", 8], // this computer
  ["169.254.0.0", 16], // link-local, and cloud metadata
  ["172.16.0.0", 12], // private
  ["192.0.0.0", 24], // special purposes
  ["192.0.2.0", 24], // documentation
  ["192.88.99.0", 24], // retired relays
  ["192.168.0.0", 16], // private
  ["198.18.0.0", 15], // benchmarks
  ["198.51.100.0", 24], // documentation
  ["203.0.113.0", 24], // documentation
  ["224.0.0.0", 3], // multicast and reserved
];

/** False for anything that is not an IP address, such as a host's name. */
export function isPublicAddress(ip: unknown): boolean {
  const text = (typeof ip === "string" ? ip : "").replace(/^\[/, "").replace(/\]$/, "");
  const address = text.replace(/%.*$/s, "");
  const v4 = parseIpv4(address);
  if (v4 !== null) return isPublicIpv4(v4);
  const groups = parseIpv6(address);
  return groups !== null && isPublicIpv6(groups);
}

function isPublicIpv4(address: number): boolean {
  return !BLOCKED_IPV4.some(([first, bits]) => {
    const size = 2 ** (32 - bits);
    return Math.floor(address / size) === Math.floor((parseIpv4(first) ?? 0) / size);
  });
}

function isPublicIpv6(groups: readonly number[]): boolean {
  const [a = 0, b = 0, c = 0, , e = 0, f = 0, g = 0, h = 0] = groups;
  const embedded = g * 0x10000 + h;
  const start = groups
    .slice(0, 6)
    .map((group) => group.toString(16))
    .join(":");
  switch (start) {
    case "0:0:0:0:0:ffff": // mapped
    case "0:0:0:0:0:0": // compatible, which includes this computer's ::1
    case "0:0:0:0:ffff:0": // translated
    case "64:ff9b:0:0:0:0": // NAT64
      return isPublicIpv4(embedded);
  }
  const isGlobalUnicast = a >> 13 === 1;
  if (!isGlobalUnicast) return false;
  if (a === 0x2002) return isPublicIpv4(b * 0x10000 + c); // 6to4
  if (a === 0x2001 && (b < 0x200 || b === 0xdb8)) return false; // special purposes, documentation
  if (a === 0x3fff && b < 0x1000) return false; // documentation
  const isIsatap = (e & ~0x300) === 0 && f === 0x5efe;
  return !isIsatap || isPublicIpv4(embedded);
}

function parseIpv4(text: string): number | null {
  const parts = text.split(".");
  if (parts.length !== 4 || !parts.every((part) => /^\d{1,3}$/.test(part) && Number(part) < 256)) {
    return null;
  }
  return parts.reduce((address, part) => address * 256 + Number(part), 0);
}

/** Returns the eight groups. */
function parseIpv6(text: string): number[] | null {
  const tail = /^(.*:)([^:]*\.[^:]*)$/s.exec(text);
  const v4 = tail && parseIpv4(tail[2] ?? "");
  if (tail && v4 === null) return null;
  const hex = (value: number): string => value.toString(16);
  const plain =
    tail && v4 !== null ? `${tail[1]}${hex(Math.floor(v4 / 0x10000))}:${hex(v4 % 0x10000)}` : text;

  const halves = plain.split("::").map((half) => (half ? half.split(":") : []));
  const [left = [], right] = halves;
  const known = left.length + (right?.length ?? 0);
  if (halves.length > 2 || (right ? known > 7 : known !== 8)) return null;
  const zeros = Array.from({ length: 8 - known }, () => "0");
  const groups = [...left, ...zeros, ...(right ?? [])];
  if (!groups.every((group) => /^[0-9a-f]{1,4}$/i.test(group))) return null;
  return groups.map((group) => Number.parseInt(group, 16));
}
