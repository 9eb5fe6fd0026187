import { buildViewMatrix, type Camera, type Size } from '../plane/camera.ts';
import { sizeCanvas } from './canvas-size.ts';

// A corner of the unit square is also its texture coordinate.
const VERTEX_SHADER = `#version 300 es
layout(location = 0) in vec2 a_pos;
uniform mat4 u_view;
uniform vec4 u_tile;
out vec2 v_uv;
void main() {
  gl_Position = u_view * vec4(u_tile.xy + a_pos * u_tile.zw, 0.0, 1.0);
  v_uv = a_pos;
}`;

const FRAGMENT_SHADER = `#version 300 es
precision mediump float;
uniform sampler2D u_tex;
in vec2 v_uv;
out vec4 colour;
void main() {
  colour = texture(u_tex, v_uv);
}`;

const UNIT_QUAD = new Float32Array([0, 0, 1, 0, 0, 1, 1, 1]);
const DESK_COLOUR = [0.42, 0.45, 0.5, 1] as const;

function buildProgram(gl: WebGL2RenderingContext): WebGLProgram {
  const program = gl.createProgram();
  for (const [type, source] of [
    [gl.VERTEX_SHADER, VERTEX_SHADER],
    [gl.FRAGMENT_SHADER, FRAGMENT_SHADER],
  ] as const) {
    const shader = gl.createShader(type)!;
    gl.shaderSource(shader, source);
    gl.compileShader(shader);
    if (!gl.getShaderParameter(shader, gl.COMPILE_STATUS)) throw new Error(`Shader compile failed: ${gl.getShaderInfoLog(shader)}`);
    gl.attachShader(program, shader);
    gl.deleteShader(shader);
  }
  gl.linkProgram(program);
  if (!gl.getProgramParameter(program, gl.LINK_STATUS)) throw new Error(`Program link failed: ${gl.getProgramInfoLog(program)}`);
  return program;
}

/** Draws tiles with WebGL 2: one program, one quad, one draw call a tile. */
export class GLRenderer {
  private readonly gl: WebGL2RenderingContext;
  private readonly viewMatrix = new Float32Array(16);
  private readonly listeners = new AbortController();
  /** Undefined while the context is lost. */
  private uniforms?: { view: WebGLUniformLocation | null; tile: WebGLUniformLocation | null };

  /** `onLost`: every texture is gone. `onRestored`: the context is back and empty. */
  constructor(
    private readonly canvas: HTMLCanvasElement,
    { onLost, onRestored }: { onLost(): void; onRestored(): void },
  ) {
    // No `desynchronized`: with it, a crash of the GPU process takes the whole page along.
    const gl = canvas.getContext('webgl2', { antialias: false, alpha: false, depth: false });
    if (!gl) throw new Error('WebGL 2 unavailable — required for tile renderer');
    this.gl = gl;
    const lose = (event: Event) => {
      // Without this the browser never restores the context.
      event.preventDefault();
      this.uniforms = undefined;
      onLost();
    };
    const restore = () => {
      this.setUp();
      onRestored();
    };
    canvas.addEventListener('webglcontextlost', lose, { signal: this.listeners.signal });
    canvas.addEventListener('webglcontextrestored', restore, { signal: this.listeners.signal });
    this.setUp();
  }

  /** Clears to the desk's colour. False while the context is lost: nothing can be drawn then. */
  beginFrame(cam: Camera, viewport: Size): boolean {
    const { gl, canvas, uniforms } = this;
    if (!uniforms) return false;
    sizeCanvas(canvas, viewport);
    gl.viewport(0, 0, canvas.width, canvas.height);
    gl.clear(gl.COLOR_BUFFER_BIT);
    gl.uniformMatrix4fv(uniforms.view, false, buildViewMatrix(cam, viewport, this.viewMatrix));
    return true;
  }

  drawTile(texture: WebGLTexture, { x, y, w, h }: Record<'x' | 'y' | 'w' | 'h', number>): void {
    const { gl } = this;
    gl.bindTexture(gl.TEXTURE_2D, texture);
    gl.uniform4f(this.uniforms!.tile, x, y, w, h);
    gl.drawArrays(gl.TRIANGLE_STRIP, 0, 4);
  }

  createTexture(bitmap: ImageBitmap): WebGLTexture {
    const { gl } = this;
    const texture = gl.createTexture();
    gl.bindTexture(gl.TEXTURE_2D, texture);
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA8, gl.RGBA, gl.UNSIGNED_BYTE, bitmap);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, gl.LINEAR_MIPMAP_LINEAR);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MAG_FILTER, gl.LINEAR);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_T, gl.CLAMP_TO_EDGE);
    gl.generateMipmap(gl.TEXTURE_2D);
    return texture;
  }

  deleteTexture(texture: WebGLTexture): void {
    this.gl.deleteTexture(texture);
  }

  /** Releases the WebGL context now: browsers allow only a few per page. */
  dispose(): void {
    this.listeners.abort();
    this.uniforms = undefined;
    this.gl.getExtension('WEBGL_lose_context')?.loseContext();
  }

  private setUp(): void {
    const { gl } = this;
    try {
      const program = buildProgram(gl);
      // biome-ignore lint/correctness/useHookAtTopLevel: a WebGL call, not a React hook.
      gl.useProgram(program);
      gl.bindBuffer(gl.ARRAY_BUFFER, gl.createBuffer());
      gl.bufferData(gl.ARRAY_BUFFER, UNIT_QUAD, gl.STATIC_DRAW);
      gl.enableVertexAttribArray(0);
      gl.vertexAttribPointer(0, 2, gl.FLOAT, false, 0, 0);
      gl.clearColor(...DESK_COLOUR);
      this.uniforms = { view: gl.getUniformLocation(program, 'u_view'), tile: gl.getUniformLocation(program, 'u_tile') };
    } catch (error) {
      // If the context was lost during the setup, `restore` runs the setup again.
      if (!gl.isContextLost()) throw error;
    }
  }
}
