/*
 * Builds a program from two shader sources and sets its uniforms by name. Locations are looked up
 * on first use and kept in a map. Values go to whichever program is current, so activate has to be
 * called before the setters.
 */
import { getOrMake } from '@/common/basics'
/** A linked program that knows its uniforms by name; those that it doesn't use are skipped. */
export class SpaceProgram {
  private readonly program: WebGLProgram
  private readonly places = new Map<string, WebGLUniformLocation | null>()

  constructor(
    private readonly gl: WebGL2RenderingContext,
    vertex: string,
    fragment: string,
  ) {
    this.program = gl.createProgram()
    for (const [kind, source] of [
      [gl.VERTEX_SHADER, vertex],
      [gl.FRAGMENT_SHADER, fragment],
    ] as const) {
      const shader = gl.createShader(kind)!
      gl.shaderSource(shader, source)
      gl.compileShader(shader)
      gl.attachShader(this.program, shader)
      // Only marks the shader: it lives on while attached, so its status can still be read below.
      gl.deleteShader(shader)
      // On a lost context the status says nothing about the source, so no error is thrown then.
      if (!gl.getShaderParameter(shader, gl.COMPILE_STATUS) && !gl.isContextLost())
        throw new Error(`A shader of the scene doesn't build: ${gl.getShaderInfoLog(shader)}`)
    }
    gl.linkProgram(this.program)
    if (!gl.getProgramParameter(this.program, gl.LINK_STATUS) && !gl.isContextLost())
      throw new Error(`A program of the scene doesn't link: ${gl.getProgramInfoLog(this.program)}`)
  }

  activate() {
    // biome-ignore lint/correctness/useHookAtTopLevel: a call of the graphics interface
    this.gl.useProgram(this.program)
  }

  private at = (name: string) =>
    getOrMake(this.places, name, () => this.gl.getUniformLocation(this.program, name))

  /**
   * Booleans become 0 or 1.
   */
  int = (name: string, value: number | boolean) => this.gl.uniform1i(this.at(name), Number(value))
  float = (name: string, value: number) => this.gl.uniform1f(this.at(name), value)
  vec3 = (name: string, value: readonly number[]) => this.gl.uniform3fv(this.at(name), value as number[])
  /**
   * The numbers are passed column by column, as transposing is off.
   */
  mat3 = (name: string, value: readonly number[]) =>
    this.gl.uniformMatrix3fv(this.at(name), false, value as number[])
  mat4 = (name: string, value: readonly number[]) =>
    this.gl.uniformMatrix4fv(this.at(name), false, value as number[])

  /**
   * The sampler receives the number of the unit, not the texture. That unit stays active
   * afterwards.
   */
  texture(name: string, unit: number, texture: WebGLTexture | null) {
    this.gl.activeTexture(this.gl.TEXTURE0 + unit)
    this.gl.bindTexture(this.gl.TEXTURE_2D, texture)
    this.int(name, unit)
  }
}
