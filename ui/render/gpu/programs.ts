/*
 * Supplies the shared vertex shader and fragment head, and a cache of programs built from them.
 * getOrCompile pairs a fragment source with the one base vertex shader; failures are logged and
 * come back as null, so callers must check for it.
 */
import { messageOf } from '@/common/basics'
import { compileShader, linkProgram, type Program } from './program'

/**
 * The fixed locations 0 and 1 let the same quad serve any program linked with this shader.
 */
export const BASE_VERTEX_SHADER = `#version 300 es
layout(location = 0) in vec2 a_position;
layout(location = 1) in vec2 a_texCoord;
out vec2 v_texCoord;
void main() {
  // Places are counted from the upper edge.
  v_texCoord = vec2(a_texCoord.x, 1.0 - a_texCoord.y);
  gl_Position = vec4(a_position, 0.0, 1.0);
}`

/**
 * The version directive must open the source, so nothing may stand before it, not even a line
 * break.
 */
export const FRAGMENT_HEAD = `#version 300 es
precision highp float;
in vec2 v_texCoord;
out vec4 fragColor;
uniform sampler2D u_texture;`

export const PASSTHROUGH_SHADER = `${FRAGMENT_HEAD}
void main() { fragColor = texture(u_texture, v_texCoord); }`

/** Keeps linked programs by key. What the card refuses is told to the log. */
export class Programs {
  private readonly linked = new Map<string, Program>()
  private readonly baseVertexShader: WebGLShader | null

  constructor(private readonly gl: WebGL2RenderingContext) {
    this.baseVertexShader = this.compileShader(gl.VERTEX_SHADER, BASE_VERTEX_SHADER)
  }

  /** Failures aren't kept: the next call tries again. */
  getOrCompile(key: string, fragmentSource: string): Program | null {
    // The key alone decides: another source under a known key still gets the first program.
    const known = this.linked.get(key)
    if (known) return known
    const shader = this.compileShader(this.gl.FRAGMENT_SHADER, fragmentSource)
    if (!shader || !this.baseVertexShader) return null
    const program = this.createProgram(this.baseVertexShader, shader)
    // The linked program keeps its fragment shader alive. The base vertex shader stays, since
    // later programs need it too.
    this.gl.deleteShader(shader)
    if (program) this.linked.set(key, program)
    return program
  }

  compileShader(stage: GLenum, source: string): WebGLShader | null {
    try {
      return compileShader(this.gl, stage, source)
    } catch (error) {
      console.error('[GLRenderer] Shader compile error:', messageOf(error))
      console.error('Source:', source)
      return null
    }
  }

  createProgram(vertexShader: WebGLShader, fragmentShader: WebGLShader): Program | null {
    try {
      return linkProgram(this.gl, vertexShader, fragmentShader)
    } catch (error) {
      console.error('[GLRenderer] Program link error:', messageOf(error))
      return null
    }
  }

  dispose() {
    for (const program of this.linked.values()) program.dispose()
    this.linked.clear()
    this.gl.deleteShader(this.baseVertexShader)
  }
}
