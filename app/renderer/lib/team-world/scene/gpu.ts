/**
 * NAME     gpu: the few GPU operations that the office needs
 * PURPOSE  Keeps the drawing free of the GPU's bookkeeping.
 * SCOPE    createProgram, createBatch, createShadowMap
 */
import type { Corners } from "./layout.ts";

export interface Program {
  /** Selects the program and sets its uniforms, by name. */
  use(values: Readonly<Record<string, number | readonly number[]>>): void;
}

/** Throws with the compiler's or the linker's message. */
export function createProgram(
  gl: WebGL2RenderingContext,
  [vertex, fragment]: readonly [string, string],
): Program {
  const program = gl.createProgram();
  for (const [kind, text] of [
    [gl.VERTEX_SHADER, vertex],
    [gl.FRAGMENT_SHADER, fragment],
  ] as const) {
    const shader = gl.createShader(kind);
    if (!shader) throw new Error("shader: none");
    gl.shaderSource(shader, text);
    gl.compileShader(shader);
    if (!gl.getShaderParameter(shader, gl.COMPILE_STATUS))
      throw new Error(`shader: ${gl.getShaderInfoLog(shader)}`);
    gl.attachShader(program, shader);
  }
  gl.linkProgram(program);
  if (!gl.getProgramParameter(program, gl.LINK_STATUS))
    throw new Error(`link: ${gl.getProgramInfoLog(program)}`);

  // An array uniform is reported as "lamps[0]", so the suffix is stripped from the key and callers
  // can pass plain "lamps". The location is still looked up under the reported name.
  const uniforms = new Map<string, WebGLUniformLocation | null>();
  const count: number = gl.getProgramParameter(program, gl.ACTIVE_UNIFORMS);
  for (let i = 0; i < count; i++) {
    const name = gl.getActiveUniform(program, i)?.name ?? "";
    uniforms.set(name.replace(/\[0\]$/, ""), gl.getUniformLocation(program, name));
  }
  return {
    use(values) {
      gl.useProgram(program);
      for (const [name, value] of Object.entries(values)) {
        const location = uniforms.get(name);
        // A name that the program does not use is skipped, so one set of shared values can serve
        // several programs.
        if (!location) continue;
        // The value's shape picks the setter: a number goes as a float, 16 reals as a matrix, and
        // other lists as vec3s, so their length must be a multiple of three.
        if (typeof value === "number") gl.uniform1f(location, value);
        else if (value.length === 16) gl.uniformMatrix4fv(location, false, value);
        else gl.uniform3fv(location, value);
      }
    },
  };
}

/** Vertices on the GPU, with how their reals are split up. */
export interface Batch {
  draw(mode?: number, count?: number): void;
  /** Replaces the first reals. */
  write(reals: Float32Array): void;
}

/**
 * `sizes` gives the reals of each attribute, in the order of the shader's attribute locations.
 * Sizes 3, 3 and 4 make a stride of 10 reals, or 40 bytes, with offsets of 0, 12 and 24 bytes.
 */
export function createBatch(
  gl: WebGL2RenderingContext,
  reals: Float32Array,
  sizes: readonly number[],
  usage: number = gl.STATIC_DRAW,
): Batch {
  const layout = gl.createVertexArray();
  const buffer = gl.createBuffer();
  const stride = sizes.reduce((sum, size) => sum + size, 0);
  // The vertex array must be bound first, as it records the attribute pointers set below.
  // Unbinding it at the end keeps later batches from changing them.
  gl.bindVertexArray(layout);
  gl.bindBuffer(gl.ARRAY_BUFFER, buffer);
  gl.bufferData(gl.ARRAY_BUFFER, reals, usage);
  let offset = 0;
  sizes.forEach((size, i) => {
    gl.enableVertexAttribArray(i);
    gl.vertexAttribPointer(i, size, gl.FLOAT, false, stride * 4, offset * 4);
    offset += size;
  });
  gl.bindVertexArray(null);
  return {
    draw(mode = gl.TRIANGLES, count = reals.length / stride) {
      gl.bindVertexArray(layout);
      gl.drawArrays(mode, 0, count);
      gl.bindVertexArray(null);
    },
    // The buffer keeps its first size: a shorter array leaves the tail as it was, and a longer one
    // is a GL error that writes nothing.
    write(next) {
      gl.bindBuffer(gl.ARRAY_BUFFER, buffer);
      gl.bufferSubData(gl.ARRAY_BUFFER, 0, next);
    },
  };
}

/**
 * Splits the quad into triangles a-b-c and a-c-d, with a texture position after each corner, from
 * 0, 0 at `a` to 1, 1 at `c`. That makes 30 reals, or six vertices of five.
 */
export function createPanel(gl: WebGL2RenderingContext, [a, b, c, d]: Corners): Batch {
  const half = [...a, 0, 0, ...b, 1, 0, ...c, 1, 1];
  const reals = [...half, ...a, 0, 0, ...c, 1, 1, ...d, 0, 1];
  return createBatch(gl, new Float32Array(reals), [3, 2]);
}

export interface ShadowMap {
  texture: WebGLTexture;
  /** Runs `draw` with the map as its target. */
  render(draw: () => void): void;
}

const SHADOW_SIZE = 2048;

export function createShadowMap(gl: WebGL2RenderingContext): ShadowMap {
  const texture = gl.createTexture();
  gl.bindTexture(gl.TEXTURE_2D, texture);
  gl.texStorage2D(gl.TEXTURE_2D, 1, gl.DEPTH_COMPONENT24, SHADOW_SIZE, SHADOW_SIZE);
  // With the compare mode on, a lookup returns the result of a depth test, not the depth. Linear
  // filtering of this depth format depends on that mode.
  for (const [name, value] of [
    [gl.TEXTURE_MIN_FILTER, gl.LINEAR],
    [gl.TEXTURE_MAG_FILTER, gl.LINEAR],
    [gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE],
    [gl.TEXTURE_WRAP_T, gl.CLAMP_TO_EDGE],
    [gl.TEXTURE_COMPARE_MODE, gl.COMPARE_REF_TO_TEXTURE],
    [gl.TEXTURE_COMPARE_FUNC, gl.LEQUAL],
  ] as const)
    gl.texParameteri(gl.TEXTURE_2D, name, value);
  const target = gl.createFramebuffer();
  gl.bindFramebuffer(gl.FRAMEBUFFER, target);
  gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.DEPTH_ATTACHMENT, gl.TEXTURE_2D, texture, 0);
  gl.bindFramebuffer(gl.FRAMEBUFFER, null);
  return {
    texture,
    render(draw) {
      gl.bindFramebuffer(gl.FRAMEBUFFER, target);
      gl.viewport(0, 0, SHADOW_SIZE, SHADOW_SIZE);
      gl.clear(gl.DEPTH_BUFFER_BIT);
      draw();
      // Only the target is put back. The viewport stays at the map's size, so the caller must set
      // its own before it draws to the canvas.
      gl.bindFramebuffer(gl.FRAMEBUFFER, null);
    },
  };
}
