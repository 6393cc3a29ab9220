/**
 * NAME     fair-shares: divides a limit among documents
 * PURPOSE  Short documents stay whole, and only the long ones are cut.
 * SCOPE    fairShares. Pure.
 */

/** Returns how much of each document is kept. Together they take `limit` at most. */
export function fairShares(sizes: readonly number[], limit: number): number[] {
  const shares = [...sizes];
  let left = limit;
  const shortestFirst = [...sizes.entries()].sort(([, a], [, b]) => a - b);
  for (const [served, [at, size]] of shortestFirst.entries()) {
    const share = Math.min(size, Math.floor(left / (sizes.length - served)));
    shares[at] = share;
    left -= share;
  }
  return shares;
}
