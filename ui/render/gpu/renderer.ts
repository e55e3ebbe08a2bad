import { mayFail } from '@/common/basics'
import type { EffectParams } from '@/common/effects'
import type { EffectInstance } from '@/common/project'
import type { Program } from './program'
import { FRAGMENT_HEAD, PASSTHROUGH_SHADER, Programs } from './programs'
import { getGlEffectDefinition } from './registry'
import { Samplers } from './samplers'
import { BLENDED } from './shaders/glsl'
import {
  createQuad,
  createTarget,
  createTexture,
  deleteTarget,
  fillTexture,
  type Geometry,
  type RenderTarget,
} from './targets'
import type { GlEffectInputs, GlEffectUniform, TextureSource } from './types'
import { uniformValue } from './uniformValues'

type Canvas = HTMLCanvasElement | OffscreenCanvas

type GlInstance = Pick<EffectInstance, 'effectId'> &
  Partial<Pick<EffectInstance, 'enabled' | 'order' | 'params' | 'keyframes' | 'maskIds' | 'headStart'>>

const MASKED_SHADER = `${FRAGMENT_HEAD}
uniform sampler2D u_before;
uniform sampler2D u_coverage;
${BLENDED}
void main() {
  float weight = texture(u_coverage, v_texCoord).a;
  fragColor = blended(texture(u_before, v_texCoord), texture(u_texture, v_texCoord), weight);
}`

const CONTEXT = {
  alpha: true,
  premultipliedAlpha: false,
  preserveDrawingBuffer: true,
  antialias: false,
  depth: true,
  powerPreference: 'high-performance',
} satisfies WebGLContextAttributes

const runsInOrder = <Instance extends GlInstance>(instances: readonly Instance[]) =>
  instances.filter(({ enabled }) => enabled).sort((a, b) => (a.order ?? 0) - (b.order ?? 0))

/**
 * Runs effects over a picture on the GPU. Two targets take turns: a pass reads the one and draws the other.
 *
 * A plain pass turns the order of the rows; whoever works with single passes counts them. Effect stacks draw with
 * an upright quad instead, so that an effect finds the picture's top at the same side wherever it stands.
 */
export class GLRenderer {
  readonly gl: WebGL2RenderingContext
  /** Without a graphics card, reading a result back costs less than showing it on the canvas. */
  readonly isSoftware: boolean
  width = 0
  height = 0
  /** Milliseconds that the last stack took. */
  frameTime = 0
  /** Enabled effects of the last stack. */
  effectCount = 0

  private readonly programs: Programs
  private readonly passthrough: Program | null
  private readonly quad: Geometry
  private readonly uprightQuad: Geometry
  private read: RenderTarget | null = null
  private write: RenderTarget | null = null
  private before: RenderTarget | null = null
  private readonly videoTexture: WebGLTexture
  private videoSize = ''
  private readonly samplers: Samplers
  /** Read by the next pass instead of the read target, which spares a copy. */
  private source: WebGLTexture | null = null
  private isUpright = false
  private hasTopRowFirst = false

  constructor(readonly canvas: Canvas) {
    const gl = canvas.getContext('webgl2', CONTEXT) as WebGL2RenderingContext | null
    if (!gl) throw new Error('WebGL2 not supported')
    this.gl = gl
    const info = gl.getExtension('WEBGL_debug_renderer_info')
    const name = gl.getParameter(info?.UNMASKED_RENDERER_WEBGL ?? gl.RENDERER)
    this.isSoftware = /swiftshader|llvmpipe|software/i.test(String(name))
    this.quad = createQuad(gl, false)
    this.uprightQuad = createQuad(gl, true)
    this.programs = new Programs(gl)
    this.passthrough = this.programs.getOrCompile('__passthrough', PASSTHROUGH_SHADER)
    this.videoTexture = createTexture(gl)
    this.samplers = new Samplers(gl)
    console.log('[GLRenderer] Initialized WebGL2 context')
  }

  getGL = () => this.gl
  getContext = () => this.gl
  getCanvas = () => this.canvas
  getQuadVAO = () => this.quad.vao
  getSize = () => ({ width: this.width, height: this.height })

  setSize(width: number, height: number) {
    if (width === this.width && height === this.height) return
    const { gl, canvas } = this
    this.width = width
    this.height = height
    canvas.width = width
    canvas.height = height
    gl.viewport(0, 0, width, height)
    for (const target of [this.read, this.write, this.before]) deleteTarget(gl, target)
    this.read = createTarget(gl, width, height)
    this.write = createTarget(gl, width, height)
    this.before = createTarget(gl, width, height)
    console.debug('[GLRenderer] Set size:', width, 'x', height)
  }

  uploadVideoFrame(video: HTMLVideoElement | null | undefined) {
    if (!video || video.readyState < video.HAVE_CURRENT_DATA) return
    this.uploadSized('Video', video, video.videoWidth, video.videoHeight)
  }

  uploadImage(image: HTMLImageElement | null | undefined) {
    if (!image?.complete || !image.naturalWidth) return
    this.uploadSized('Image', image, image.naturalWidth, image.naturalHeight)
  }

  uploadFromCanvas(canvas: Canvas) {
    this.uploadSized('Canvas', canvas, canvas.width, canvas.height)
  }

  /** Leaves the renderer's size as it is, and errors to the caller. */
  uploadImageBitmap(bitmap: ImageBitmap) {
    fillTexture(this.gl, this.videoTexture, bitmap)
    this.videoSize = `${bitmap.width}x${bitmap.height}`
  }

  /** Any picture whose size is known; the renderer takes its size. */
  uploadPicture(source: TextureSource, width: number, height: number) {
    const { gl } = this
    const size = `${width}x${height}`
    if (size === this.videoSize && !('data' in source)) {
      gl.bindTexture(gl.TEXTURE_2D, this.videoTexture)
      gl.texSubImage2D(gl.TEXTURE_2D, 0, 0, 0, gl.RGBA, gl.UNSIGNED_BYTE, source)
      gl.bindTexture(gl.TEXTURE_2D, null)
    } else fillTexture(gl, this.videoTexture, source)
    this.videoSize = size
    this.setSize(width, height)
  }

  private uploadSized(kind: string, source: TexImageSource, width: number, height: number) {
    mayFail(`[GLRenderer] ${kind} texture upload failed:`, () => this.uploadPicture(source, width, height))
  }

  /** A texture of the caller's own, to be freed with `deleteLayerTexture`. */
  uploadLayerTexture(source: TextureSource): WebGLTexture | null {
    const texture = createTexture(this.gl)
    if (texture) fillTexture(this.gl, texture, source)
    return texture
  }

  deleteLayerTexture(texture: WebGLTexture | null) {
    this.gl.deleteTexture(texture)
  }

  /** The picture behind a sampler of every following pass; null for none. */
  setPicture(sampler: string, source: TextureSource | null | undefined) {
    this.samplers.set(sampler, source)
  }

  /**
   * Runs the enabled effects over the uploaded picture and shows the result on the canvas. Answers the ids of
   * those that could not be drawn.
   */
  renderEffectStack(instances: readonly GlInstance[], time = 0, inputs: GlEffectInputs = {}): string[] {
    const started = performance.now()
    const undrawn = this.runEffectStack(instances, time, inputs)
    this.present()
    this.frameTime = performance.now() - started
    return undrawn
  }

  /** The same without the canvas, for results that are read back. */
  runEffectStack(instances: readonly GlInstance[], time = 0, inputs: GlEffectInputs = {}): string[] {
    if (!this.read || !this.videoSize) return []
    const enabled = runsInOrder(instances)
    this.effectCount = enabled.length
    this.isUpright = true
    this.source = this.videoTexture
    const undrawn = enabled.filter((instance) => !this.applyMasked(instance, time, inputs))
    this.isUpright = false
    this.hasTopRowFirst = true
    return undrawn.map(({ effectId }) => effectId)
  }

  private applyMasked(instance: GlInstance, time: number, inputs: GlEffectInputs): boolean {
    const coverage = instance.maskIds?.length ? inputs.coverageOf?.(instance.maskIds) : null
    if (!coverage) return this.applyEffect(instance, time, inputs)
    const before = this.keepPicture()
    if (!this.applyEffect(instance, time, inputs)) return false
    const program = this.getOrCompileProgram('__masked', MASKED_SHADER)
    if (!program) return true
    this.setPicture('u_coverage', coverage)
    this.renderPass(program, { u_before: before })
    return true
  }

  /** The picture to work on, out of reach of one effect's passes. */
  private keepPicture(): WebGLTexture {
    if (this.source) return this.source
    this.copyTextureToFramebuffer(this.read!.texture, this.before!.fb)
    return this.before!.texture
  }

  /** Draws the last result to the canvas. */
  present() {
    if (!this.read) return
    const { gl } = this
    gl.bindFramebuffer(gl.FRAMEBUFFER, null)
    gl.viewport(0, 0, this.width, this.height)
    this.isUpright = !this.hasTopRowFirst
    this.renderTexture(this.source ?? this.read.texture)
    this.isUpright = false
  }

  renderSingleEffect(effectId: string, params: Record<string, unknown>) {
    this.renderEffectStack([{ effectId, params, enabled: true }])
  }

  /** Plain passes over a texture of the caller, whose rows turn with each. The result lasts until the next pass. */
  renderEffectStackFromTexture(
    texture: WebGLTexture,
    instances: readonly GlInstance[],
    time = 0,
  ): WebGLTexture | null {
    if (!this.read) return null
    const enabled = runsInOrder(instances)
    if (!enabled.length) return texture
    this.source = null
    this.hasTopRowFirst = false
    this.copyTextureToFramebuffer(texture, this.read.fb)
    for (const instance of enabled) this.applyEffect(instance, time)
    return this.read.texture
  }

  /** One effect's passes over the last result; false when it has no shader that works. */
  applyEffect(instance: GlInstance, time: number, inputs: GlEffectInputs = {}): boolean {
    const { effectId } = instance
    const definition = getGlEffectDefinition(effectId)
    if (!definition) {
      console.warn('[GLRenderer] Unknown effect:', effectId)
      return false
    }
    const program = this.getOrCompileProgram(effectId, definition.fragmentShader)
    if (!program) return false
    const { gl } = this
    program.activate()
    gl.uniform2f(program.at('u_resolution'), this.width, this.height)
    program.float('u_time', time + (instance.headStart ?? 0))
    program.float('u_scale', inputs.scale ?? 1)
    for (const name of ['inFrame', 'ownFrame'] as const) {
      const { x, y, width, height } = inputs[name] ?? { x: 0, y: 0, width: 1, height: 1 }
      gl.uniform4f(program.at(`u_${name}`), x, y, width, height)
    }
    for (const uniform of definition.uniforms) {
      const value = uniformValue(uniform, instance, time)
      if (value !== undefined) this.setUniform(program, uniform, value)
    }
    for (const { name, make } of definition.textures ?? [])
      this.setPicture(name, make((instance.params ?? {}) as EffectParams, inputs))

    const passes = definition.multiPass ? definition.passCount || 1 : 1
    const readsBefore = program.samplers.includes('u_before')
    const textures = readsBefore ? { u_before: this.keepPicture() } : undefined
    for (let pass = 0; pass < passes; pass++) {
      program.activate()
      if (passes > 1) program.int('u_direction', pass)
      this.renderPass(program, textures)
    }
    return true
  }

  private setUniform(program: Program, { name, type }: GlEffectUniform, value: number | number[]) {
    const { gl } = this
    const place = program.at(name)
    if (type === 'int') gl.uniform1i(place, Number(value))
    else if (typeof value === 'number') gl.uniform1f(place, value)
    else if (type === 'vec2') gl.uniform2fv(place, value)
    else if (type === 'vec3') gl.uniform3fv(place, value)
    else gl.uniform1fv(place, value)
  }

  /** Draws the read target through a program into the other one, which is then the one to read. */
  renderPass(program: Program, textures: Record<string, WebGLTexture> = {}) {
    const { gl, read, write } = this
    if (!read || !write) return
    program.activate()
    gl.bindFramebuffer(gl.FRAMEBUFFER, write.fb)
    gl.viewport(0, 0, this.width, this.height)
    this.samplers.bind(program, textures)
    this.drawQuad(program, this.source ?? read.texture)
    this.source = null
    this.read = write
    this.write = read
  }

  /** Passes inside keep the order of the rows. */
  keepingRows(draw: () => void) {
    const was = this.isUpright
    this.isUpright = true
    draw()
    this.isUpright = was
  }

  copyTextureToFramebuffer(texture: WebGLTexture, framebuffer: WebGLFramebuffer) {
    const { gl } = this
    gl.bindFramebuffer(gl.FRAMEBUFFER, framebuffer)
    gl.viewport(0, 0, this.width, this.height)
    this.renderTexture(texture)
  }

  /** Draws a texture into whatever is bound. */
  renderTexture(texture: WebGLTexture) {
    if (!this.passthrough) return
    this.passthrough.activate()
    this.drawQuad(this.passthrough, texture)
  }

  private drawQuad(program: Program, texture: WebGLTexture) {
    const { gl } = this
    program.texture('u_texture', 0, texture)
    gl.bindVertexArray((this.isUpright ? this.uprightQuad : this.quad).vao)
    gl.drawElements(gl.TRIANGLES, 6, gl.UNSIGNED_SHORT, 0)
  }

  getOrCompileProgram = (key: string, fragmentSource: string) =>
    this.programs.getOrCompile(key, fragmentSource)
  compileShader = (stage: GLenum, source: string) => this.programs.compileShader(stage, source)
  createProgram = (vertex: WebGLShader, fragment: WebGLShader) =>
    this.programs.createProgram(vertex, fragment)

  /**
   * The last result; after plain passes, upright when their number was right. A picture of the same size that is
   * no longer needed can be filled again.
   */
  renderToImageData(unneeded?: ImageData | null): ImageData | null {
    const { gl, read, width, height } = this
    if (!read || !width || !height) return null
    if (this.source) {
      this.isUpright = true
      this.copyTextureToFramebuffer(this.source, read.fb)
      this.isUpright = false
    }
    const fits = unneeded?.width === width && unneeded.height === height
    const image = fits ? unneeded : new ImageData(width, height)
    const rows = image.data
    gl.bindFramebuffer(gl.FRAMEBUFFER, read.fb)
    gl.readPixels(0, 0, width, height, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(rows.buffer))
    gl.bindFramebuffer(gl.FRAMEBUFFER, null)
    if (!this.hasTopRowFirst) turnRows(rows, width * 4)
    return image
  }

  renderToDataURL(type = 'image/jpeg', quality = 0.85): string {
    return this.canvas instanceof HTMLCanvasElement ? this.canvas.toDataURL(type, quality) : ''
  }

  dispose() {
    const { gl } = this
    for (const target of [this.read, this.write, this.before]) deleteTarget(gl, target)
    this.read = this.write = this.before = null
    this.samplers.dispose()
    gl.deleteTexture(this.videoTexture)
    this.quad.dispose()
    this.uprightQuad.dispose()
    this.programs.dispose()
    console.log('[GLRenderer] Disposed')
  }
}

function turnRows(rows: Uint8ClampedArray, stride: number) {
  const kept = new Uint8ClampedArray(stride)
  for (let top = 0, bottom = rows.length - stride; top < bottom; top += stride, bottom -= stride) {
    kept.set(rows.subarray(top, top + stride))
    rows.copyWithin(top, bottom, bottom + stride)
    rows.set(kept, bottom)
  }
}
