import { getOrMake } from '@/common/basics'
import { BASE_VERTEX_SHADER } from '../programs'
import { createTarget, deleteTarget, type RenderTarget } from '../targets'
import { COMPOSITOR_BLEND_INDEX, type CompositorLayer, DEFAULT_LAYER_FX, type LayerFx } from './layerFx'
import { COMPOSITE_FRAGMENT, MOST_LAYERS } from './shader'

/** Two triangles of a renderer's quad. */
const QUAD_INDICES = 6

/** Puts the pictures of up to eight tracks together, in one pass. */
export class CompositorEngine {
  private compositeProgram: WebGLProgram | null = null
  private readonly layers = new Map<string, RenderTarget>()
  private readonly locations = new Map<string, WebGLUniformLocation | null>()

  constructor(
    private readonly gl: WebGL2RenderingContext,
    readonly width: number,
    readonly height: number,
  ) {}

  /** The picture of a track; whoever draws fills its texture. */
  getOrCreateLayerFB(id: string): RenderTarget {
    return getOrMake(this.layers, id, () => createTarget(this.gl, this.width, this.height))
  }

  composite(layers: readonly CompositorLayer[], quad: WebGLVertexArrayObject): void {
    this.compositeProgram ??= this.compileProgram(COMPOSITE_FRAGMENT)
    if (!this.compositeProgram) return
    const visible = layers.filter((layer) => layer.visible)
    if (visible.length > 0) this.compositeLayerBatch(visible, quad, null)
  }

  compositeLayerBatch(
    layers: readonly CompositorLayer[],
    quad: WebGLVertexArrayObject,
    target: WebGLFramebuffer | null,
  ): void {
    const { gl, compositeProgram: program } = this
    if (!program) return
    // biome-ignore lint/correctness/useHookAtTopLevel: a call of the graphics interface, not a hook
    gl.useProgram(program)
    const drawn = layers.slice(0, MOST_LAYERS)
    for (const [i, { texture, opacity, blendMode, fx }] of drawn.entries()) {
      gl.activeTexture(gl.TEXTURE0 + i)
      gl.bindTexture(gl.TEXTURE_2D, texture)
      gl.uniform1i(this.place(program, `u_layers[${i}]`), i)
      gl.uniform1f(this.place(program, `u_opacities[${i}]`), opacity)
      gl.uniform1i(this.place(program, `u_blendModes[${i}]`), COMPOSITOR_BLEND_INDEX[blendMode] ?? 0)
      this.uploadLayerFx(program, i, fx ?? DEFAULT_LAYER_FX)
    }
    gl.uniform1i(this.place(program, 'u_layerCount'), drawn.length)
    gl.uniform2f(this.place(program, 'u_resolution'), this.width, this.height)
    gl.bindFramebuffer(gl.FRAMEBUFFER, target)
    gl.viewport(0, 0, this.width, this.height)
    gl.bindVertexArray(quad)
    gl.drawElements(gl.TRIANGLES, QUAD_INDICES, gl.UNSIGNED_SHORT, 0)
    gl.bindVertexArray(null)
    gl.activeTexture(gl.TEXTURE0)
  }

  uploadLayerFx(program: WebGLProgram, index: number, fx: LayerFx): void {
    const { gl } = this
    const at = (name: string) => this.place(program, `${name}[${index}]`)
    const vec4 = (name: string, [x = 0, y = 0, z = 0, w = 0]: readonly number[]) =>
      gl.uniform4f(at(name), x, y, z, w)
    const vec3 = (name: string, [x = 0, y = 0, z = 0]: readonly number[]) => gl.uniform3f(at(name), x, y, z)
    const overlay = fx.overlay ?? DEFAULT_LAYER_FX.overlay
    vec4('u_rect', fx.rect)
    gl.uniform1f(at('u_rectR'), fx.rectR)
    vec4('u_box', fx.box)
    gl.uniform1f(at('u_rot'), fx.rot)
    vec4('u_color', fx.color)
    vec4('u_blur', [fx.blur[0] ?? 0, fx.blur[1] ?? 0, fx.rgb[0] ?? 0, fx.rgb[1] ?? 0])
    gl.uniform1i(at('u_ovKind'), overlay.kind)
    for (const [name, colour] of Object.entries({
      u_ovC1: overlay.c1,
      u_ovC2: overlay.c2,
      u_ovC3: overlay.c3,
    }))
      vec3(name, colour)
    for (const [name, values] of Object.entries({ u_ovP: overlay.p, u_ovQ: overlay.q, u_ovO: overlay.o }))
      vec4(name, values)
    vec4('u_tint', overlay.tint)
  }

  removeLayer(id: string): void {
    deleteTarget(this.gl, this.layers.get(id) ?? null)
    this.layers.delete(id)
  }

  dispose(): void {
    for (const id of [...this.layers.keys()]) this.removeLayer(id)
    this.gl.deleteProgram(this.compositeProgram)
    this.compositeProgram = null
    this.locations.clear()
  }

  compileProgram(fragmentSource: string): WebGLProgram | null {
    const { gl } = this
    const stage = (kind: GLenum, source: string) => {
      const shader = gl.createShader(kind)!
      gl.shaderSource(shader, source)
      gl.compileShader(shader)
      return shader
    }
    const vertex = stage(gl.VERTEX_SHADER, BASE_VERTEX_SHADER)
    const fragment = stage(gl.FRAGMENT_SHADER, fragmentSource)
    const program = gl.createProgram()
    try {
      if (!gl.getShaderParameter(fragment, gl.COMPILE_STATUS)) {
        console.error('[CompositorEngine] Fragment shader error:', gl.getShaderInfoLog(fragment))
        gl.deleteProgram(program)
        return null
      }
      gl.attachShader(program, vertex)
      gl.attachShader(program, fragment)
      gl.linkProgram(program)
      if (gl.getProgramParameter(program, gl.LINK_STATUS)) return program
      console.error('[CompositorEngine] Link error:', gl.getProgramInfoLog(program))
      gl.deleteProgram(program)
      return null
    } finally {
      gl.deleteShader(vertex)
      gl.deleteShader(fragment)
    }
  }

  private place(program: WebGLProgram, name: string): WebGLUniformLocation | null {
    return getOrMake(this.locations, name, () => this.gl.getUniformLocation(program, name))
  }
}
