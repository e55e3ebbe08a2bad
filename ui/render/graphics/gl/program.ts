/*
 * Wraps the making of WebGL2 shaders, textures and framebuffers, so that a failure throws a
 * `GLError` instead of leaving a null or a silent status. `buildProgram` compiles and links two
 * sources into a `Program`, which looks up uniforms by name. `createTarget` builds on
 * `createTexture` to give a texture that can be drawn into; whoever gets a target frees it with
 * `deleteTarget`.
 */
import { getOrMake } from '@/common/basics'

class GLError extends Error {
  override readonly name = 'GLError'

  constructor(message: string) {
    super(`graphics/gl: ${message}`)
  }
}

type Gl = WebGL2RenderingContext

function shader(gl: Gl, type: number, source: string): WebGLShader {
  const made = gl.createShader(type)
  if (!made) throw new GLError('createShader failed')
  gl.shaderSource(made, source)
  gl.compileShader(made)
  if (gl.getShaderParameter(made, gl.COMPILE_STATUS)) return made
  // The log goes with the shader, so it is read before the deletion.
  const log = gl.getShaderInfoLog(made) ?? ''
  gl.deleteShader(made)
  throw new GLError(`shader compile failed: ${log}`)
}

/** A pair of shaders, its uniforms looked up once each. */
export class Program {
  /**
   * Null is a proper value here: the linker drops uniforms that have no effect, and WebGL ignores
   * what is set at a null location.
   */
  private readonly uniforms = new Map<string, WebGLUniformLocation | null>()

  constructor(
    private readonly gl: Gl,
    private readonly program: WebGLProgram,
  ) {}

  /**
   * Uniforms are set on the program in use, so this comes before setting them.
   */
  start() {
    // biome-ignore lint/correctness/useHookAtTopLevel: a call of the graphics interface, not a hook
    this.gl.useProgram(this.program)
  }

  uniform(name: string): WebGLUniformLocation | null {
    return getOrMake(this.uniforms, name, () => this.gl.getUniformLocation(this.program, name))
  }
}

export function buildProgram(gl: Gl, vertex: string, fragment: string): Program {
  const program = gl.createProgram()
  if (!program) throw new GLError('createProgram failed')
  const stages = [shader(gl, gl.VERTEX_SHADER, vertex), shader(gl, gl.FRAGMENT_SHADER, fragment)]
  for (const stage of stages) gl.attachShader(program, stage)
  // Takes effect only when linking, so it must come before. With `aPos` in slot 0 everywhere, one
  // vertex layout serves all programs.
  gl.bindAttribLocation(program, 0, 'aPos')
  gl.linkProgram(program)
  // Only marks the shaders: they live on while the program holds them and go with it.
  for (const stage of stages) gl.deleteShader(stage)
  if (!gl.getProgramParameter(program, gl.LINK_STATUS)) {
    const log = gl.getProgramInfoLog(program) ?? ''
    gl.deleteProgram(program)
    throw new GLError(`program link failed: ${log}`)
  }
  return new Program(gl, program)
}

/**
 * The texture stays bound on return, which `createTarget` relies on to give it its size.
 */
export function createTexture(gl: Gl, filter: number): WebGLTexture {
  const texture = gl.createTexture()
  if (!texture) throw new GLError('createTexture failed')
  gl.bindTexture(gl.TEXTURE_2D, texture)
  for (const side of [gl.TEXTURE_WRAP_S, gl.TEXTURE_WRAP_T])
    gl.texParameteri(gl.TEXTURE_2D, side, gl.CLAMP_TO_EDGE)
  // The default filter for shrinking wants mipmaps, and a texture without them would read as
  // black.
  for (const size of [gl.TEXTURE_MIN_FILTER, gl.TEXTURE_MAG_FILTER])
    gl.texParameteri(gl.TEXTURE_2D, size, filter)
  return texture
}

export interface Target {
  framebuffer: WebGLFramebuffer
  texture: WebGLTexture
}

export function createTarget(gl: Gl, width: number, height: number): Target {
  const texture = createTexture(gl, gl.NEAREST)
  // Null reserves the memory, filled with zeros, without uploading anything.
  gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA8, width, height, 0, gl.RGBA, gl.UNSIGNED_BYTE, null)
  const framebuffer = gl.createFramebuffer()
  if (!framebuffer) throw new GLError('createFramebuffer failed')
  gl.bindFramebuffer(gl.FRAMEBUFFER, framebuffer)
  gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, texture, 0)
  const status = gl.checkFramebufferStatus(gl.FRAMEBUFFER)
  // On success the new framebuffer is still bound, so a caller must bind its own before drawing
  // elsewhere.
  if (status === gl.FRAMEBUFFER_COMPLETE) return { framebuffer, texture }
  gl.deleteFramebuffer(framebuffer)
  gl.deleteTexture(texture)
  throw new GLError(`framebuffer incomplete (${status}) at ${width}x${height}`)
}

/**
 * A framebuffer does not own its texture; deleting one leaves the other.
 */
export function deleteTarget(gl: Gl, { framebuffer, texture }: Target): void {
  gl.deleteFramebuffer(framebuffer)
  gl.deleteTexture(texture)
}
