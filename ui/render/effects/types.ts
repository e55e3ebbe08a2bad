import type { KeptLut } from '@/common/colour'
import type { CatalogId, ParamsOf } from '@/common/effects'
import type { BezierMask, Point, TimelineClip } from '@/common/project'
import type { GlEffectInputs } from '@/ui/render/gpu'

/** Rows from the top, four bytes a pixel, colours not multiplied by alpha. */
export interface Pixels {
  readonly width: number
  readonly height: number
  readonly data: Uint8ClampedArray<ArrayBuffer>
}

/** Another clip by its id, or by those of its pieces. */
export type ClipNames = string | readonly string[]

/** Everything about the drawn moment that an effect may need. All times are seconds. */
export interface EffectFrame {
  /** Since the clip's start, or since an effect's own after a cut; moving effects draw from this alone. */
  time: number
  /** On the timeline. */
  currentTime: number
  /** In the file that the clip shows. */
  clipSourceTime: number
  clipDuration: number
  /** The project's frames a second. */
  fps: number
  /**
   * Pixels of the picture that is drawn for each pixel of the film. Parameters in pixels have it already;
   * distances that an effect brings itself must be multiplied by it.
   */
  scale: number
  /** How many times as many pixels the film has as one in HD, for which effects know their own distances. */
  finer?: number
  linearLight?: boolean
  /** The project's imported colour tables by their ids. */
  lutTables?: Readonly<Record<string, KeptLut>>
  clip?: TimelineClip
  /** There is more of it beside the picture, whose edges are only those of the frame. */
  isCutOff?: boolean
  /** Of a picture that fills the frame, the part that lies in it, in shares of the picture. */
  inFrame?: GlEffectInputs['inFrame']
  bezierMasks?: readonly BezierMask[]
  /** The sound's byte spectrum at this moment. */
  frequencyData?: Uint8Array
  /** The clip's picture before its effects, some frames ago, 0 being the present one; null where the clip had none yet. */
  earlierFrame?(framesAgo: number): Pixels | null
  /** The picture of another clip, as wide and high as this one. */
  getLayerFrame?(clip: ClipNames): Pixels | null
  /** How far away each pixel is, in the red channel from near to far; null for a clip that is flat. */
  getDepthMap?(): Pixels | null
  /** Where a place on a clip that the page draws is seen; both are pixels of the film, from the middle. */
  placeOnClip?(place: Point): Point
}

/** Draws the effect of this id. */
export type EffectOf<Id extends CatalogId> = (image: Pixels, params: ParamsOf<Id>) => Pixels

/** Likewise with what it needs of the moment. */
export type EffectIn<Id extends CatalogId, Needed extends keyof EffectFrame = keyof EffectFrame> = (
  image: Pixels,
  params: ParamsOf<Id>,
  frame: Pick<EffectFrame, Needed>,
) => Pixels

export interface CpuFrame extends EffectFrame {
  /** In [0, 1), from the start for each drawing of an instance: its film looks like its preview. */
  random(): number
}

/**
 * Draws an effect on the CPU. It may change the pixels that it gets and answers pictures of the same size. Its
 * parameters are those of the effect's catalogue definition, complete and of the declared kinds.
 */
// Declared as a method, so that each effect can name the parameters that it reads.
export type CpuEffect<Params = object> = {
  draw(image: Pixels, params: Params, frame: CpuFrame): Pixels
}['draw']

/** The CPU effects of one family by the `renderFn` of their catalogue definitions. */
export type CpuEffects = Record<string, CpuEffect>
