/** How much of a spoken line is silence, and whether its voice got stuck. */
export interface AudioVerdict {
  durationS: number
  silentShare: number
  leadingSilenceS: number
  trailingSilenceS: number
  /** Sounds held too long. */
  stuckRuns: { atS: number; forS: number }[]
  stuck: boolean
  empty: boolean
}

/** Differences are grey levels per pixel; the last ones are missing for fewer than two frames. */
export interface MotionScore {
  frames: number
  meanDiff: number
  medianDiff: number
  maxDiff: number
  /** 1 is the change into the second frame. */
  maxDiffAt: number
  firstToLast: number
  longestFrozen?: number
  frozenAt?: number
  frozenShare?: number
  /** The largest change into another picture, and not just into another light. */
  cutDiff?: number
  cutAt?: number
  /** From one pixel to the next: what moves in a soft or dark picture changes by as few levels. */
  detail?: number
}

export interface BoxPicture {
  start_s: number
  end_s: number
  moving: boolean
  /** JPEG as base64. */
  crop_b64?: string
}

/** The part of a video in which pictures follow each other over its speaker. */
export interface PictureBox {
  /** In pixels of the video. */
  rect: { x: number; y: number; w: number; h: number }
  frame: { w: number; h: number }
  pictures: BoxPicture[]
  /** How surely it is one, 0 to 1. */
  score: number
  /** Some of its sides are the frame's own. */
  split?: true
}
