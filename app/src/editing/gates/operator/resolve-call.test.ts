/*
 * Varies a request that would pass and checks which refusal or pass comes back. Rows at fault in
 * one field pin down one check each. Others pin down the order: with the ruling "maybe",
 * GetProductName is refused before it can count as a probe, and with no edition or api it still
 * passes as one.
 */
import { expect, test } from "vitest";
import { resolveCall } from "./resolve-call.ts";

const STUDIO = { value: "studio", source: "product-name" };
/**
 * Old and Later are listed but flagged, so asking for them still ends in "not-in-api".
 */
const api = {
  classes: [
    { name: "Timeline", methods: [{ name: "GetNodeGraph" }, { name: "Old", deprecated: true }] },
    { name: "Graph", methods: [{ name: "SetLUT" }, { name: "Later", unsupported: true }] },
  ],
};
const call = (method: unknown, changes: object = {}) =>
  resolveCall({ method, ruling: "yes", installed: true, edition: STUDIO, api, ...changes });

test.each([
  ["Graph.SetLUT", {}, "studio"],
  ["SetLUT", {}, "studio"],
  ["Timeline.SetLUT", {}, "not-in-api"],
  ["Timeline.Old", {}, "not-in-api"],
  ["Later", {}, "not-in-api"],
  ["Graph.SetLUT", { api: null }, "not-in-api"],
  ["Graph.SetLUT", { edition: { value: "studio", source: "info-plist" } }, "edition-unconfirmed"],
  ["Graph.SetLUT", { edition: { ...STUDIO, value: "free" } }, "free-edition"],
  ["Graph.SetLUT", { installed: "true" }, "not-installed"],
  ["Graph.SetLUT", { ruling: "no" }, "owner-ruling"],
  ["GetProductName", { ruling: "maybe" }, "owner-ruling"],
  ["GetProductName", { edition: null, api: null }, "probe"],
  ["Resolve.GetVersionString", { edition: null, api: null }, "probe"],
  ["Project.GetProductName", { edition: null }, "edition-unconfirmed"],
  ["a.b.c", {}, "bad-method"],
  ["", {}, "bad-method"],
  ["9lives", {}, "bad-method"],
  [`Graph.${"x".repeat(65)}`, {}, "bad-method"],
])("%s with %j: %s", (method, changes, answer) => {
  // A pass carries a null why, so the comparison falls through to its as.
  const { why, ...rest } = call(method, changes);
  expect(why ?? ("as" in rest && rest.as)).toBe(answer);
});
