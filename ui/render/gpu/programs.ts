import { getOrMake } from '@/common/basics'
import type { GlEffectUniform } from './types'

export const BASE_VERTEX_SHADER = `#version 300 es
layout(location = 0) in vec2 a_position;
layout(location = 1) in vec2 a_texCoord;
out vec2 v_texCoord;
void main() {
  // Places are counted from the upper edge.
  v_texCoord = vec2(a_texCoord.x, 1.0 - a_texCoord.y);
  gl_Position = vec4(a_position, 0.0, 1.0);
}`

export const FRAGMENT_HEAD = `#version 300 es
precision highp float;
in vec2 v_texCoord;
out vec4 fragColor;
uniform sampler2D u_texture;`

export const PASSTHROUGH_SHADER = `${FRAGMENT_HEAD}
void main() { fragColor = texture(u_texture, v_texCoord); }`

/** Compiles shaders and keeps linked programs by key. */
export class Programs {
  private readonly linked = new Map<string, WebGLProgram>()
  private readonly places = new WeakMap<WebGLProgram, Map<string, WebGLUniformLocation | null>>()
  private readonly samplers = new WeakMap<WebGLProgram, readonly string[]>()
  private readonly baseVertexShader: WebGLShader | null

  constructor(private readonly gl: WebGL2RenderingContext) {
    this.baseVertexShader = this.compileShader(gl.VERTEX_SHADER, BASE_VERTEX_SHADER)
  }

  /** Failures aren't kept: the next call tries again. */
  getOrCompile(key: string, fragmentSource: string): WebGLProgram | null {
    const known = this.linked.get(key)
    if (known) return known
    const shader = this.compileShader(this.gl.FRAGMENT_SHADER, fragmentSource)
    if (!shader || !this.baseVertexShader) return null
    const program = this.createProgram(this.baseVertexShader, shader)
    this.gl.deleteShader(shader)
    if (program) this.linked.set(key, program)
    return program
  }

  compileShader(stage: GLenum, source: string): WebGLShader | null {
    const { gl } = this
    const shader = gl.createShader(stage)
    if (!shader) return null
    gl.shaderSource(shader, source)
    gl.compileShader(shader)
    if (gl.getShaderParameter(shader, gl.COMPILE_STATUS)) return shader
    console.error('[GLRenderer] Shader compile error:', gl.getShaderInfoLog(shader))
    console.error('Source:', source)
    gl.deleteShader(shader)
    return null
  }

  createProgram(vertexShader: WebGLShader, fragmentShader: WebGLShader): WebGLProgram | null {
    const { gl } = this
    const program = gl.createProgram()
    gl.attachShader(program, vertexShader)
    gl.attachShader(program, fragmentShader)
    gl.linkProgram(program)
    if (gl.getProgramParameter(program, gl.LINK_STATUS)) return program
    console.error('[GLRenderer] Program link error:', gl.getProgramInfoLog(program))
    gl.deleteProgram(program)
    return null
  }

  activate(program: WebGLProgram) {
    // biome-ignore lint/correctness/useHookAtTopLevel: a call of the graphics interface, not a hook
    this.gl.useProgram(program)
  }

  /** Null for uniforms that the program doesn't use. Asking the context anew each time would stall it. */
  locationOf(program: WebGLProgram, name: string): WebGLUniformLocation | null {
    const places = getOrMake(this.places, program, () => new Map())
    return getOrMake(places, name, () => this.gl.getUniformLocation(program, name))
  }

  /** Of the active program. */
  setUniform(program: WebGLProgram, { name, type }: GlEffectUniform, value: number | number[]) {
    const { gl } = this
    const place = this.locationOf(program, name)
    if (!place) return
    if (type === 'int') gl.uniform1i(place, Number(value))
    else if (typeof value === 'number') gl.uniform1f(place, value)
    else if (type === 'vec2') gl.uniform2fv(place, value)
    else if (type === 'vec3') gl.uniform3fv(place, value)
    else gl.uniform1fv(place, value)
  }

  /** The pictures that a program reads beside `u_texture`. */
  samplersOf(program: WebGLProgram): readonly string[] {
    const { gl } = this
    return getOrMake(this.samplers, program, () => {
      const count: number = gl.getProgramParameter(program, gl.ACTIVE_UNIFORMS)
      return Array.from({ length: count }, (_, i) => gl.getActiveUniform(program, i)!)
        .filter(({ name, type }) => type === gl.SAMPLER_2D && name !== 'u_texture')
        .map(({ name }) => name)
    })
  }

  dispose() {
    for (const program of this.linked.values()) this.gl.deleteProgram(program)
    this.linked.clear()
    this.gl.deleteShader(this.baseVertexShader)
  }
}
