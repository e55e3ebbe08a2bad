/** A source's picture as one frame of a film shows it: upright, and mixed only with what lies under it. */
export interface PlacedPicture {
  /** Names one use of a clip; its pictures follow each other. */
  use: string
  /** Of the source. */
  address: string
  /** Source seconds, in the middle of the picture. */
  time: number
  /** Left, top, width and height on the canvas, in pixels. */
  box: readonly [x: number, y: number, width: number, height: number]
  /** From 0 to 1. */
  opacity: number
}

/** What a frame is made of when its page has nothing to draw but placed pictures and what stands still above them. */
export interface FrameRecipe {
  /** From the back to the front. */
  pictures: PlacedPicture[]
  /** Equal names look alike; null where nothing lies above the pictures. */
  still: string | null
}

/** What stands still is photographed on both, which tells how much shines through it. */
export type StillGround = 'black' | 'white'
