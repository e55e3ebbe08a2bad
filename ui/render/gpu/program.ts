/*
 * Turns GLSL source into linked programs and wraps them for setting uniforms and textures.
 * buildProgram compiles both stages and hands them to linkProgram, which returns a Program; a
 * refused shader or link ends in a GLError with the driver's log. The setters of Program write to
 * whichever program is in use, so activate must come first.
 */
import { getOrMake } from '@/common/basics'

export class GLError extends Error {
  override readonly name = 'GLError'

  constructor(message: string) {
    super(`graphics/gl: ${message}`)
  }
}

type Gl = WebGL2RenderingContext

export function compileShader(gl: Gl, type: number, source: string): WebGLShader {
  const made = gl.createShader(type)
  if (!made) throw new GLError('createShader failed')
  gl.shaderSource(made, source)
  gl.compileShader(made)
  // A lost context reports no success even for good source, so it isn't treated as a compile
  // error.
  if (gl.getShaderParameter(made, gl.COMPILE_STATUS) || gl.isContextLost()) return made
  // The log has to be read before the shader is deleted.
  const log = gl.getShaderInfoLog(made) ?? ''
  gl.deleteShader(made)
  throw new GLError(`shader compile failed: ${log}`)
}

/** A linked program that knows its uniforms by name; those that it doesn't use are skipped. */
export class Program {
  private readonly places = new Map<string, WebGLUniformLocation | null>()
  private pictures: readonly string[] | undefined

  constructor(
    private readonly gl: Gl,
    private readonly program: WebGLProgram,
  ) {}

  activate() {
    // biome-ignore lint/correctness/useHookAtTopLevel: a call of the graphics interface
    this.gl.useProgram(this.program)
  }

  dispose = () => this.gl.deleteProgram(this.program)

  /**
   * A name without an active uniform gives a null location, which WebGL's uniform calls ignore
   * without an error.
   */
  at = (name: string) => getOrMake(this.places, name, () => this.gl.getUniformLocation(this.program, name))

  int = (name: string, value: number | boolean) => this.gl.uniform1i(this.at(name), Number(value))
  float = (name: string, value: number) => this.gl.uniform1f(this.at(name), value)
  vec3 = (name: string, value: readonly number[]) => this.gl.uniform3fv(this.at(name), value as number[])
  mat3 = (name: string, value: readonly number[]) =>
    this.gl.uniformMatrix3fv(this.at(name), false, value as number[])
  mat4 = (name: string, value: readonly number[]) =>
    this.gl.uniformMatrix4fv(this.at(name), false, value as number[])

  /** The pictures that it reads beside `u_texture`. */
  get samplers(): readonly string[] {
    const { gl, program } = this
    // Asked once and kept, as a linked program's active uniforms don't change. An array of
    // samplers is listed once, with [0] after its name.
    this.pictures ??= Array.from(
      { length: gl.getProgramParameter(program, gl.ACTIVE_UNIFORMS) },
      (_, i) => gl.getActiveUniform(program, i)!,
    )
      .filter(({ name, type }) => type === gl.SAMPLER_2D && name !== 'u_texture')
      .map(({ name }) => name)
    return this.pictures
  }

  /**
   * The sampler gets the unit's number, not the texture. The unit stays the active one afterwards.
   */
  texture(name: string, unit: number, texture: WebGLTexture | null) {
    this.gl.activeTexture(this.gl.TEXTURE0 + unit)
    this.gl.bindTexture(this.gl.TEXTURE_2D, texture)
    this.int(name, unit)
  }
}

export function linkProgram(gl: Gl, ...stages: readonly WebGLShader[]): Program {
  const program = gl.createProgram()
  for (const stage of stages) gl.attachShader(program, stage)
  gl.linkProgram(program)
  if (gl.getProgramParameter(program, gl.LINK_STATUS) || gl.isContextLost()) return new Program(gl, program)
  const log = gl.getProgramInfoLog(program) ?? ''
  gl.deleteProgram(program)
  throw new GLError(`program link failed: ${log}`)
}

export function buildProgram(gl: Gl, vertex: string, fragment: string): Program {
  const stages = [
    compileShader(gl, gl.VERTEX_SHADER, vertex),
    compileShader(gl, gl.FRAGMENT_SHADER, fragment),
  ]
  try {
    return linkProgram(gl, ...stages)
  } finally {
    // Deleting only marks an attached shader: it lives on until its program is gone, so the result
    // keeps working.
    for (const stage of stages) gl.deleteShader(stage)
  }
}
