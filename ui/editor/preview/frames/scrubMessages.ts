export interface FileToScrub {
  address: string
  /** A light copy of ours: key frames every half second, and nothing stored out of order. */
  isCopy: boolean
  isCopyOfHd: boolean
}

export interface ScrubWant {
  layer: number
  /** Grows with each wish. */
  id: number
  /** Seconds in the file. */
  time: number
}

/** What the page asks of the worker that reads pictures for a dragged playhead. */
export type ScrubRequest =
  | { kind: 'open'; source: number; file: FileToScrub }
  | { kind: 'want'; source: number; want: ScrubWant }
  | { kind: 'forget'; source: number; layer: number }
  | { kind: 'close'; source: number }
  /** Memory of a picture that has been drawn, for the next one. */
  | { kind: 'spare'; pixels: Uint8ClampedArray<ArrayBuffer> }

/** As a canvas takes it. */
export interface SmallPicture {
  width: number
  height: number
  pixels: Uint8ClampedArray<ArrayBuffer>
}

export type ScrubAnswer =
  { source: number; want: ScrubWant; picture: SmallPicture } | { source: number; error: string }
