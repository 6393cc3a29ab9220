/**
 * NAME     same-data: whether two plain JSON values hold the same
 * PURPOSE  gates, which import nothing from outside, compare settings and records as everybody else does
 * SCOPE    isSameData
 * NOTES    the order of an object's fields does not count, that of a list's items does
 */
export { isDeepStrictEqual as isSameData } from "node:util";
