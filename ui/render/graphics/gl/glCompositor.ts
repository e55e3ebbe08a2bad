/*
 * Puts a frame together from layer pictures on a WebGL2 canvas: `begin`, then `layer` for each
 * from the bottom up, then `finish`. A normal layer without a matte is mixed straight into the
 * frame so far. Any other is drawn into a target of its own, its matte into another, and a shader
 * made for the mode combines them with the frame. Colours are multiplied by their alpha
 * throughout, and textures of kept pictures stay on the card as long as each frame uses them.
 */
import { getOrMake } from '@/common/basics'
import type { BlendMode, FrameLayer, Mat3, MatteMode } from '@/common/graphics'
import {
  buildProgram,
  createTarget,
  createTexture,
  deleteTarget,
  GLError,
  type Program,
  type RenderTarget,
} from '@/ui/render/gpu'
import type { DrawCanvas } from '../canvas'
import { CANVAS_BLEND_OPS } from '../compose/blend'
import { isInverted } from '../compose/place'
import type { LayerRaster } from '../layer'
import { blendFragment, COPY_FRAGMENT, FULL_VERTEX, PLACE_FRAGMENT, PLACE_VERTEX } from './shaders'

/**
 * The blend shader relies on this numbering: below 3 it reads alpha, from 3 on luminance, and 2
 * and 4 are turned round. 0 stands for no matte.
 */
const MATTE_CODES: Readonly<Record<MatteMode, number>> = {
  alpha: 1,
  alphaInverted: 2,
  luma: 3,
  lumaInverted: 4,
}

interface Targets {
  width: number
  height: number
  /** The frame so far, and where the next state of it goes. */
  below: RenderTarget
  /**
   * A shader must not read the texture it draws into, so the frame needs two targets that change
   * places.
   */
  next: RenderTarget
  /**
   * This and the matte have the size of the frame, so the blend shader can read all of them at the
   * same pixel.
   */
  layer: RenderTarget
  matte: RenderTarget
}

export interface PlacedRaster {
  raster: LayerRaster
  /**
   * Takes units of the layer to pixels of the frame, stored row by row.
   */
  world: Mat3
}

interface LayerMatte {
  mode: MatteMode
  /**
   * Multiplied into the matte's picture before its alpha or luminance is read.
   */
  opacity: number
  /** Called once the layer itself is on the card: both may come from the same canvas. */
  draw(): PlacedRaster | null
}

/** Lays drawn layers over each other on the graphics card. One serves all views, since browsers keep few contexts. */
export class GlCompositor {
  readonly canvas = new OffscreenCanvas(1, 1)
  private readonly gl: WebGL2RenderingContext
  private readonly place: Program
  private readonly copy: Program
  /** Built when a mode is first used: each takes a while. */
  private readonly blends = new Map<BlendMode, Program>()
  /**
   * Keyed by the raster object, not by its pixels: one that is drawn on again while counted as
   * kept would still show its old upload.
   */
  private readonly textures = new Map<LayerRaster, WebGLTexture>()
  /**
   * Filled between `begin` and `finish`, which deletes the textures of rasters not in here.
   */
  private readonly used = new Set<LayerRaster>()
  private readonly scratch: WebGLTexture
  private targets: Targets | null = null

  constructor() {
    const gl = this.canvas.getContext('webgl2', { premultipliedAlpha: true, antialias: false, depth: false })
    if (!gl) throw new Error('WebGL2 not supported')
    this.gl = gl
    this.place = buildProgram(gl, PLACE_VERTEX, PLACE_FRAGMENT)
    this.copy = buildProgram(gl, FULL_VERTEX, COPY_FRAGMENT)
    this.scratch = createTexture(gl)
    // The four corners of a unit square, drawn as a strip, stay bound for good. Both vertex
    // shaders take them from attribute 0, so no draw has to set them up again.
    gl.bindVertexArray(gl.createVertexArray())
    gl.bindBuffer(gl.ARRAY_BUFFER, gl.createBuffer())
    gl.bufferData(gl.ARRAY_BUFFER, new Float32Array([0, 0, 1, 0, 0, 1, 1, 1]), gl.STATIC_DRAW)
    gl.enableVertexAttribArray(0)
    gl.vertexAttribPointer(0, 2, gl.FLOAT, false, 0, 0)
    gl.disable(gl.DEPTH_TEST)
  }

  get isLost(): boolean {
    // Calls on a lost context do nothing rather than throw, so this has to be asked for.
    return this.gl.isContextLost()
  }

  begin(width: number, height: number) {
    const { gl } = this
    // The first frame comes in here too, as no targets have no width. Should making one throw,
    // `targets` stays null and the next frame tries again.
    if (this.targets?.width !== width || this.targets.height !== height) {
      this.deleteTargets()
      this.canvas.width = width
      this.canvas.height = height
      const make = () => this.createTarget(width, height)
      this.targets = { width, height, below: make(), next: make(), layer: make(), matte: make() }
    }
    // Canvas pixels are multiplied by alpha on upload, as the mixing and the shaders expect, and
    // keep their top row first, as the placing shader expects.
    gl.pixelStorei(gl.UNPACK_PREMULTIPLY_ALPHA_WEBGL, true)
    gl.pixelStorei(gl.UNPACK_FLIP_Y_WEBGL, false)
    gl.viewport(0, 0, width, height)
    // The others need no clearing here: layer and matte are cleared before each use, and `next` is
    // overwritten whole.
    this.clear(this.targets.below)
    this.used.clear()
  }

  private createTarget(width: number, height: number): RenderTarget {
    const { gl } = this
    const target = createTarget(gl, width, height)
    gl.bindFramebuffer(gl.FRAMEBUFFER, target.fb)
    const status = gl.checkFramebufferStatus(gl.FRAMEBUFFER)
    if (status === gl.FRAMEBUFFER_COMPLETE) return target
    // Nobody else holds the target yet, so it must go before the error leaves.
    deleteTarget(gl, target)
    throw new GLError(`framebuffer incomplete (${status}) at ${width}x${height}`)
  }

  private clear({ fb }: RenderTarget) {
    const { gl } = this
    gl.bindFramebuffer(gl.FRAMEBUFFER, fb)
    gl.clearColor(0, 0, 0, 0)
    gl.clear(gl.COLOR_BUFFER_BIT)
  }

  /** Kept rasters go to the card once; the others come anew each time. */
  private bindPicture(raster: LayerRaster, isKept: boolean) {
    const { gl } = this
    const known = isKept ? this.textures.get(raster) : undefined
    // Marked even when already uploaded, or `finish` would delete a texture still in use.
    if (isKept) this.used.add(raster)
    if (known) return gl.bindTexture(gl.TEXTURE_2D, known)
    const texture = isKept ? createTexture(gl) : this.scratch
    gl.bindTexture(gl.TEXTURE_2D, texture)
    // This sets the size of the texture anew as well, so the one scratch texture can take pictures
    // of any size in turn.
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA8, gl.RGBA, gl.UNSIGNED_BYTE, raster.canvas)
    if (isKept) this.textures.set(raster, texture)
  }

  private draw({ raster, world }: PlacedRaster, alpha: number, isKept: boolean) {
    const { gl, place } = this
    const { bounds, canvas, s } = raster
    // The upload binds to whichever unit is active, and `uPicture` reads unit 0.
    gl.activeTexture(gl.TEXTURE0)
    this.bindPicture(raster, isKept)
    place.activate()
    place.int('uPicture', 0)
    place.float('uAlpha', alpha)
    // The size comes from the canvas, not from `bounds`, since canvases have whole pixels: 11
    // pixels at `s` 2 cover 5.5 units, even where the bounds say 5.3. Taking the bounds would
    // squeeze the picture.
    gl.uniform4f(place.at('uBounds'), bounds.x, bounds.y, canvas.width / s, canvas.height / s)
    gl.uniform2f(place.at('uSize'), this.targets!.width, this.targets!.height)
    const [a, b, c, d, e, f] = world
    // GLSL takes matrices column by column, so the rows of `world` are turned into columns and the
    // last row 0, 0, 1 is added.
    place.mat3('uWorld', [a, d, 0, b, e, 0, c, f, 1])
    gl.drawArrays(gl.TRIANGLE_STRIP, 0, 4)
  }

  layer(
    placed: PlacedRaster,
    { blendMode, opacity }: Pick<FrameLayer, 'blendMode' | 'opacity'>,
    matte: LayerMatte | null,
    isKept: (raster: LayerRaster) => boolean,
  ) {
    const { gl } = this
    const targets = this.targets!
    if (blendMode === 'normal' && !matte) {
      // The card's own mixing is this very mode.
      gl.bindFramebuffer(gl.FRAMEBUFFER, targets.below.fb)
      gl.enable(gl.BLEND)
      gl.blendFunc(gl.ONE, gl.ONE_MINUS_SRC_ALPHA)
      this.draw(placed, opacity, isKept(placed.raster))
      // Left on, it would mix the output of the blend shader with the old contents of its target.
      gl.disable(gl.BLEND)
      return
    }
    this.clear(targets.layer)
    // Drawn at full strength, because the blend shader applies the opacity later, after matte and
    // rounding.
    this.draw(placed, 1, isKept(placed.raster))
    const cover = matte?.draw()
    // An empty matte hides the layer, or lets all of it through.
    if (matte && !cover && !isInverted(matte.mode)) return
    if (matte && cover) {
      this.clear(targets.matte)
      this.draw(cover, matte.opacity, isKept(cover.raster))
    }
    // An inverted matte with nothing in it arrives as 0, so the shader ignores the matte target,
    // which may still hold that of an earlier layer.
    this.blend(blendMode, opacity, matte && cover ? MATTE_CODES[matte.mode] : 0)
  }

  private blend(mode: BlendMode, opacity: number, matteMode: number) {
    const { gl } = this
    const targets = this.targets!
    const program = getOrMake(this.blends, mode, () => buildProgram(gl, FULL_VERTEX, blendFragment(mode)))
    program.activate()
    gl.bindFramebuffer(gl.FRAMEBUFFER, targets.next.fb)
    program.texture('uBelow', 0, targets.below.texture)
    program.texture('uLayer', 1, targets.layer.texture)
    program.texture('uMatte', 2, targets.matte.texture)
    program.int('uMatteMode', matteMode)
    program.float('uOpacity', opacity)
    // Modes without an entry in `CANVAS_BLEND_OPS` have both inputs rounded first to what a canvas
    // can keep.
    program.int('uRounds', !CANVAS_BLEND_OPS[mode])
    gl.uniform2i(program.at('uFrame'), targets.width, targets.height)
    gl.drawArrays(gl.TRIANGLE_STRIP, 0, 4)
    // The result becomes the frame so far, and the old frame becomes the place for the next
    // result.
    this.targets = { ...targets, below: targets.next, next: targets.below }
  }

  /** The finished frame, on a canvas that the next frame draws over. */
  finish(background: readonly number[]): DrawCanvas {
    const { gl, copy } = this
    // No framebuffer means the canvas itself.
    gl.bindFramebuffer(gl.FRAMEBUFFER, null)
    copy.activate()
    copy.texture('uPicture', 0, this.targets!.below.texture)
    const [r = 0, g = 0, b = 0, a = 0] = background
    gl.uniform4f(copy.at('uBackground'), r, g, b, a)
    gl.drawArrays(gl.TRIANGLE_STRIP, 0, 4)
    // Runs after the last draw, so a raster used by several layers is safe from deletion between
    // them. Deleting from a Map while walking through it is allowed.
    for (const [raster, texture] of this.textures) {
      if (this.used.has(raster)) continue
      gl.deleteTexture(texture)
      this.textures.delete(raster)
    }
    return this.canvas
  }

  private deleteTargets() {
    if (!this.targets) return
    const { below, next, layer, matte } = this.targets
    for (const target of [below, next, layer, matte]) deleteTarget(this.gl, target)
    this.targets = null
  }
}
