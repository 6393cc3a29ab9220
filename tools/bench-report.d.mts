export function judge(group: {
  name: string;
  rows: { name: string; samples: number[] }[];
}): { name: string; ms: number; verdict: string; detail: string }[];
