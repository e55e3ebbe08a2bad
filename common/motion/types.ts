import type { Point } from '@/common/project'

/** How a picture has moved: pixels of the source, degrees, and a factor. */
export interface PictureMove {
  x: number
  y: number
  turn: number
  zoom: number
}

/** What the camera did in a stretch of a film, measured from its pictures. */
export interface CameraMotion {
  fps: number
  /** Source seconds of the first picture. */
  start: number
  width: number
  height: number
  /** How the contents of each picture have moved since the one before; nothing for the first. */
  moves: PictureMove[]
}

export interface TrackedPlace {
  /** Percent of the picture. */
  x: number
  y: number
  /** 0 to 1: how much the place still looks as it did. */
  confidence: number
}

export interface PointTrack {
  fps: number
  /** Source seconds of the first picture. */
  start: number
  places: TrackedPlace[]
}

/** Where the corners of a flat surface went, from picture to picture; percent of the picture. */
export interface PlaneTrack {
  fps: number
  /** Source seconds of the first picture. */
  start: number
  places: {
    corners: [Point, Point, Point, Point]
    /** 0 to 1: how much of the surface was found again. */
    confidence: number
  }[]
}

/** What to look at, at a time of the source; percent of the picture. */
export interface FocusPlace {
  time: number
  x: number
  y: number
}

/** Strokes over a thing and over what doesn't belong to it; percent of the picture. */
export interface PaintedThing {
  inside: Point[][]
  outside: Point[][]
  /** Half the width of the brush, in percent of the picture's width. */
  reach: number
}

/** The outline of a thing from picture to picture, always of as many points; percent of the picture. */
export interface ThingTrack {
  fps: number
  /** Source seconds of the first picture. */
  start: number
  places: {
    outline: Point[]
    /** 0 where it was not found again. */
    confidence: number
  }[]
}
