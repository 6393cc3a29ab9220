// Judges benchmark rows against their yardsticks. A yardstick is part of a name:
//   "peer: …"        a row that does the same work. The group's other rows must be at least as fast.
//   "limit: …"       a row that does the least possible work. The others may take twice as long, and cannot be faster.
//   "… within 8 ms"  a budget, in a row's name or its group's. "under 8 ms" and "budget 8 ms" mean the same.
//   "… within 12 ×"  replaces the factor allowed over the peer or limit.
// A group named "60 s of …" is also compared with real time.
const BASELINE = /^(peer|limit):\s*/;
const BUDGET = /\b(?:within|under|budget:?) ([\d.]+) ?(µs|ms|s)(?!\w)/;
const FACTOR = /\b(?:within|under) ([\d.]+) ?×/;
const REAL_TIME = /^(\d+) s of /;
const UNIT_MS = { µs: 0.001, ms: 1, s: 1000 };
const DEFAULT_FACTOR = { peer: 1, limit: 2 };
/** A row this much faster than its limit shows that the limit is not one. */
const BEATS_LIMIT = 0.85;

/** `rows` are {name, samples} in milliseconds, one sample per round. Returns {name, ms, verdict, detail} for each. */
export function judge({ name: group, rows }) {
  const baseline = rows.find(({ name }) => BASELINE.test(name));
  const kind = baseline && BASELINE.exec(baseline.name)[1];
  const realMs = Number(REAL_TIME.exec(group)?.[1] ?? 0) * 1000;
  return rows.map(({ name, samples }) => {
    const ms = median(samples);
    if (BASELINE.test(name)) return { name, ms, verdict: "", detail: "" };
    const stated = (pattern) => pattern.exec(name) ?? pattern.exec(group);
    const [budget, factor] = [stated(BUDGET), stated(FACTOR)];
    const details = [];
    const checks = [];
    if (budget) checks.push(ms <= Number(budget[1]) * UNIT_MS[budget[2]] ? "met" : "MISSED");
    if (baseline) {
      // Each ratio is between two samples of one round, which met the same load.
      const ratio = median(samples.map((sample, round) => sample / baseline.samples[round]));
      const allowed = factor ? Number(factor[1]) : budget ? null : DEFAULT_FACTOR[kind];
      details.push(`${ratio.toFixed(2)} × the ${kind}${allowed ? ` (at most ${allowed})` : ""}`);
      if (allowed) checks.push(ratio <= allowed ? "met" : "MISSED");
      if (kind === "limit" && ratio < BEATS_LIMIT) checks.push("BEATS LIMIT");
    }
    if (realMs) details.push(`${Math.round(realMs / ms)} × as fast as real time`);
    const verdict = checks.find((check) => check !== "met") ?? checks[0] ?? "NO YARDSTICK";
    return { name, ms, verdict, detail: details.join(", ") };
  });
}

function median(values) {
  return values.toSorted((a, b) => a - b)[values.length >> 1];
}
