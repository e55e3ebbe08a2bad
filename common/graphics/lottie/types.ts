/** The JSON of the animation format, as far as it is used here. What comes from outside may lack anything. */

export interface LottieKeyframe {
  /** Frames. */
  t: number
  s?: unknown
  /** Older files say where a stretch ends instead of where the next one starts. */
  e?: unknown
  i?: LottieHandle
  o?: LottieHandle
  /** Holds the value until the next keyframe. */
  h?: number
  /** Handles of a bent way. */
  to?: number[]
  ti?: number[]
}

export interface LottieHandle {
  x: number | number[]
  y: number | number[]
}

export interface LottieValue {
  /** 1 with keyframes. */
  a?: number
  k?: unknown
}

export interface LottiePath {
  c?: boolean
  v: number[][]
  i: number[][]
  o: number[][]
}

export type LottieShape = Record<string, unknown> & {
  ty?: string
  nm?: string
  hd?: boolean
  it?: LottieShape[]
}

export type LottieTransform = Record<string, LottieValue | undefined>

export interface LottieMask {
  nm?: string
  mode?: string
  inv?: boolean
  /** Whether it is closed, in the oldest files. */
  cl?: boolean
  pt?: LottieValue
  o?: LottieValue
  x?: LottieValue
  f?: LottieValue
}

export interface LottieTextStyle {
  t?: string
  s?: number
  f?: string
  fc?: number[]
  sc?: number[]
  sw?: number
  of?: boolean
  j?: number
  tr?: number
  lh?: number
  ls?: number
  ca?: number
  sz?: number[]
  ps?: number[]
}

export interface LottieLayer {
  ty?: number
  ind?: number
  nm?: string
  parent?: number
  ip?: number
  op?: number
  st?: number
  sr?: number
  bm?: number
  hd?: boolean
  ks?: LottieTransform
  /** Cut by the layer above, or by the one named by `tp`. */
  tt?: number
  tp?: number
  /** Only cuts others. */
  td?: number
  masksProperties?: LottieMask[]
  refId?: string
  w?: number
  h?: number
  tm?: LottieValue
  sw?: number
  sh?: number
  sc?: string
  shapes?: LottieShape[]
  t?: { d?: { k?: { s?: LottieTextStyle; t?: number }[] }; a?: unknown[]; p?: object; m?: object }
  ef?: unknown[]
  sy?: unknown[]
  ddd?: number
  /** Turns along its way. */
  ao?: number
}

export interface LottieAsset {
  id?: string
  nm?: string
  layers?: LottieLayer[]
  w?: number
  h?: number
  /** Of a picture: its folder and name, or the whole of it as a data address. */
  u?: string
  p?: string
  e?: number
}

export interface LottieFont {
  fName?: string
  fFamily?: string
  fStyle?: string
  fWeight?: string
  /** In hundredths of the size. */
  ascent?: number
}

export interface LottieAnimation {
  v?: string
  fr?: number
  ip?: number
  op?: number
  w?: number
  h?: number
  nm?: string
  ddd?: number
  assets?: LottieAsset[]
  layers?: LottieLayer[]
  fonts?: { list?: LottieFont[] }
}
