/*
 * Blends the textures of visible layers into one picture with a single draw call. Targets for
 * layers are made on first request, kept by id and freed one by one or all together, while the
 * layers to draw are handed in anew each time. The shader is compiled on the first call to
 * composite, which passes the visible layers on to the batch; the batch draws nothing before that.
 */
import { getOrMake, messageOf } from '@/common/basics'
import { buildProgram, type Program } from '../program'
import { BASE_VERTEX_SHADER } from '../programs'
import { createTarget, deleteTarget, type RenderTarget } from '../targets'
import { COMPOSITOR_BLEND_INDEX, type CompositorLayer, DEFAULT_LAYER_FX, type LayerFx } from './layerFx'
import { COMPOSITE_FRAGMENT, MOST_LAYERS } from './shader'

/** Two triangles of a renderer's quad. */
const QUAD_INDICES = 6

/** Puts the pictures of up to eight tracks together, in one pass. */
export class CompositorEngine {
  /**
   * Stays null when compiling fails, so the next call to composite tries again.
   */
  private compositeProgram: Program | null = null
  private readonly layers = new Map<string, RenderTarget>()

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
    program.activate()
    // Layers beyond the limit are dropped from the end of the list. The index serves as both
    // texture unit and place in the uniform arrays.
    const drawn = layers.slice(0, MOST_LAYERS)
    for (const [i, { texture, opacity, blendMode, fx }] of drawn.entries()) {
      program.texture(`u_layers[${i}]`, i, texture)
      program.float(`u_opacities[${i}]`, opacity)
      // A blend mode without an index falls back to 0.
      program.int(`u_blendModes[${i}]`, COMPOSITOR_BLEND_INDEX[blendMode] ?? 0)
      this.uploadLayerFx(program, i, fx ?? DEFAULT_LAYER_FX)
    }
    program.int('u_layerCount', drawn.length)
    gl.uniform2f(program.at('u_resolution'), this.width, this.height)
    // Null stands for the canvas itself.
    gl.bindFramebuffer(gl.FRAMEBUFFER, target)
    gl.viewport(0, 0, this.width, this.height)
    gl.bindVertexArray(quad)
    gl.drawElements(gl.TRIANGLES, QUAD_INDICES, gl.UNSIGNED_SHORT, 0)
    // Unbound so that a later change of the index buffer doesn't end up in the quad.
    gl.bindVertexArray(null)
    gl.activeTexture(gl.TEXTURE0)
  }

  uploadLayerFx(program: Program, index: number, fx: LayerFx): void {
    const { gl } = this
    const at = (name: string) => program.at(`${name}[${index}]`)
    // Missing components become 0, so short lists are allowed.
    const vec4 = (name: string, [x = 0, y = 0, z = 0, w = 0]: readonly number[]) =>
      gl.uniform4f(at(name), x, y, z, w)
    const vec3 = (name: string, [x = 0, y = 0, z = 0]: readonly number[]) => gl.uniform3f(at(name), x, y, z)
    // Uniforms keep their values between draws, so a layer without an overlay must write the
    // defaults, or it would show the one last set at its index.
    const overlay = fx.overlay ?? DEFAULT_LAYER_FX.overlay
    vec4('u_rect', fx.rect)
    gl.uniform1f(at('u_rectR'), fx.rectR)
    vec4('u_box', fx.box)
    gl.uniform1f(at('u_rot'), fx.rot)
    vec4('u_color', fx.color)
    // Two pairs share one vector: blur in x and y, rgb in z and w.
    vec4('u_blur', [fx.blur[0] ?? 0, fx.blur[1] ?? 0, fx.rgb[0] ?? 0, fx.rgb[1] ?? 0])
    gl.uniform1i(at('u_ovKind'), overlay.kind)
    vec3('u_ovC1', overlay.c1)
    vec3('u_ovC2', overlay.c2)
    vec3('u_ovC3', overlay.c3)
    vec4('u_ovP', overlay.p)
    vec4('u_ovQ', overlay.q)
    vec4('u_ovO', overlay.o)
    vec4('u_tint', overlay.tint)
  }

  removeLayer(id: string): void {
    deleteTarget(this.gl, this.layers.get(id) ?? null)
    this.layers.delete(id)
  }

  /**
   * Frees the targets and the program; the quad belongs to the caller and stays.
   */
  dispose(): void {
    for (const id of [...this.layers.keys()]) this.removeLayer(id)
    this.compositeProgram?.dispose()
    this.compositeProgram = null
  }

  /**
   * Reports a failure to the console and returns null instead of throwing, so drawing is skipped.
   * Link errors are told from shader errors only by the word "link" in the message.
   */
  compileProgram(fragmentSource: string): Program | null {
    try {
      return buildProgram(this.gl, BASE_VERTEX_SHADER, fragmentSource)
    } catch (error) {
      const message = messageOf(error)
      console.error(`[CompositorEngine] ${/link/.test(message) ? 'Link' : 'Fragment shader'} error:`, message)
      return null
    }
  }
}
