/**
 * NAME     software-gpu: passes a software renderer off as a graphics card
 * PURPOSE  The 3D character refuses software renderers, and a test machine has no other.
 * SCOPE    Exports acceptSoftwareGpu. Call it in a page before anything draws in 3D. It uses nothing outside
 *          itself, so a journey can send its source to a page.
 * NOTES    `plainRoom` samples the room that Moxel reflects more coarsely. That is most of what a software renderer
 *          draws before the first frame.
 */
export function acceptSoftwareGpu({ plainRoom = false } = {}): void {
  HTMLCanvasElement.prototype.getContext = new Proxy(
    Reflect.get(HTMLCanvasElement.prototype, "getContext"),
    {
      apply: (getContext, canvas, [id, options]: [string, object?]) =>
        Reflect.apply(getContext, canvas, [
          id,
          { ...options, failIfMajorPerformanceCaveat: false },
        ]),
    },
  );
  WebGL2RenderingContext.prototype.getParameter = new Proxy(
    Reflect.get(WebGL2RenderingContext.prototype, "getParameter"),
    {
      apply(getParameter, context, args) {
        const value: unknown = Reflect.apply(getParameter, context, args);
        return typeof value === "string" && /swiftshader|llvmpipe/i.test(value)
          ? "Test GPU"
          : value;
      },
    },
  );
  if (!plainRoom) return;
  WebGL2RenderingContext.prototype.shaderSource = new Proxy(
    Reflect.get(WebGL2RenderingContext.prototype, "shaderSource"),
    {
      apply: (shaderSource, context, [shader, source]: [WebGLShader, string]) =>
        Reflect.apply(shaderSource, context, [
          shader,
          source.replace(/(#define (?:GGX_)?SAMPLES) \d+/, "$1 4"),
        ]),
    },
  );
}
