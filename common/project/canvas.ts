export interface CanvasSettings {
  aspectRatio: string
  width: number
  height: number
  backgroundColor: string
  backgroundImage: string | null
  backgroundBlur: number
  fps?: number
}

/** A colour that fills the whole canvas behind the clips. */
export interface BackgroundLayer {
  id: string
  name: string
  color: string
  width: number
  height: number
  visible?: boolean
  opacity?: number
  blendMode?: string
}
