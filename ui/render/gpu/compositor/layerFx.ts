type Vec2 = readonly [number, number]
type Vec3 = readonly [number, number, number]
type Vec4 = readonly [number, number, number, number]

/** Light that a transition lays over its layer. */
interface LayerOverlay {
  /** 0 none, 1 light leak, 2 film burn, 3 colour flash. */
  kind: number
  c1: Vec3
  c2: Vec3
  c3: Vec3
  /** Phase, opacity of the band, wash, direction (0 left, 1 right, 2 up, 3 down). */
  p: Vec4
  /** Opacity of the two burns, flash, radius of the burn. */
  q: Vec4
  /** Where the burn begins, and the centre of its second flare. */
  o: Vec4
  /** Colour and amount of the flicker. */
  tint: Vec4
}

/** What is done to one layer. Positions are shares of the output, from its upper left corner. */
export interface LayerFx {
  opacity: number
  /** Left, top, right and bottom of what can be seen. */
  rect: Vec4
  /** Radius of its corners in output pixels. */
  rectR: number
  /** Centre and size of the placed picture. */
  box: Vec4
  /** Radians, clockwise. */
  rot: number
  /** Brightness, saturation, sepia, contrast. */
  color: Vec4
  /** Deviations in shares of the picture. */
  blur: Vec2
  /** How far red and blue are apart. */
  rgb: Vec2
  overlay: LayerOverlay
}

const WHITE: Vec3 = [1, 1, 1]
const ZERO: Vec4 = [0, 0, 0, 0]

export const DEFAULT_LAYER_FX: Readonly<LayerFx> = Object.freeze<LayerFx>({
  opacity: 1,
  rect: [0, 0, 1, 1],
  rectR: 0,
  box: [0.5, 0.5, 1, 1],
  rot: 0,
  color: [1, 1, 0, 1],
  blur: [0, 0],
  rgb: [0, 0],
  overlay: { kind: 0, c1: WHITE, c2: WHITE, c3: WHITE, p: ZERO, q: ZERO, o: ZERO, tint: ZERO },
})

/** Numbers of the modes that the program mixes by. */
export const COMPOSITOR_BLEND_INDEX: Readonly<Record<string, number>> = {
  normal: 0,
  multiply: 1,
  screen: 2,
  overlay: 3,
  add: 4,
  difference: 5,
  softLight: 6,
}

export interface CompositorLayer {
  trackId: string
  /** Its first row is the picture's upper one; colours are multiplied by alpha. */
  texture: WebGLTexture
  opacity: number
  blendMode: string
  visible: boolean
  order: number
  fx?: LayerFx | null
}
