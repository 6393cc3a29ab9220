import { expect, test } from "vitest";
import { judge } from "./bench-report.mjs";

test.each([
  { group: "", baseline: null, row: "ours", ms: 1, verdict: "NO YARDSTICK" },
  { group: "within 2 ms", baseline: null, row: "ours", ms: 1, verdict: "met" },
  { group: "within 2 ms", baseline: null, row: "ours, under 500 µs", ms: 1, verdict: "MISSED" },
  { group: "", baseline: "peer: theirs", row: "ours", ms: 11, verdict: "MISSED" },
  { group: "within 12 ×", baseline: "peer: a tenth", row: "ours", ms: 110, verdict: "met" },
  { group: "", baseline: "limit: a copy", row: "ours", ms: 19, verdict: "met" },
  { group: "", baseline: "limit: a copy", row: "ours", ms: 5, verdict: "BEATS LIMIT" },
])(
  "$row at $ms ms against $baseline '$group': $verdict",
  ({ group, baseline, row, ms, verdict }) => {
    const rows = [
      { name: row, samples: [ms] },
      ...(baseline ? [{ name: baseline, samples: [10] }] : []),
    ];
    expect(judge({ name: group, rows })[0]?.verdict).toBe(verdict);
  },
);
