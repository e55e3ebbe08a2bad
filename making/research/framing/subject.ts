import { clamp01 } from '@/common/basics'
import {
  area,
  asList,
  type Box,
  type BoxLike,
  between,
  fourDecimals,
  holdsMiddle,
  type NormalBox,
  overlap,
  readBox,
  union,
} from './boxes'

export type FaceInput = BoxLike | { bbox: BoxLike; score?: number; sharp?: number }

/** Which part of a picture it is about. */
export interface SubjectChoice {
  box: NormalBox
  /** The box is the head and shoulders of a chosen face. */
  head: boolean
  face?: NormalBox
  faces?: { box: NormalBox; sharp?: number; inside: boolean | null; chosen?: true }[]
  /** For whoever reads the log. */
  why?: string
  /** What a model took for the subject, when another box was chosen. */
  important?: NormalBox
  /** Should be in the picture too. */
  near?: NormalBox
}

interface Face {
  box: Box
  sharp?: number
}

function readFace(value: FaceInput): Face[] {
  const detected = value && typeof value === 'object' && 'bbox' in value ? value : null
  const bbox = detected ? detected.bbox : value
  const box = readBox(Array.isArray(bbox) ? bbox.slice(0, 4) : bbox)
  const sharp = typeof detected?.sharp === 'number' ? detected.sharp : undefined
  return box ? [{ box, sharp }] : []
}

function headOf(face: Box): Box {
  const { x, y, w, h } = face
  const centre = x + w / 2
  const [left, top, right, bottom] = [centre - 0.8 * w, y - 0.6 * h, centre + 0.8 * w, y + 2.2 * h].map(
    clamp01,
  )
  return between(left!, top!, right!, bottom!) ?? face
}

/** Large, sharp faces weigh most, and those that lie in the area. */
function heaviest(faces: readonly Face[], all: readonly Face[], within: Box | null): Face {
  const sharpest = Math.max(0, ...all.map(({ sharp = 0 }) => sharp))
  const weight = ({ box, sharp }: Face) => {
    const inside = within ? area(overlap(box, within) ?? { x: 0, y: 0, w: 0, h: 0 }) / area(box) : 1
    return area(box) * inside * (sharpest > 0 && sharp !== undefined ? Math.max(0, sharp) / sharpest : 1)
  }
  return faces.reduce((best, face) => (weight(face) > weight(best) ? face : best))
}

/** Chooses the face or the box that a picture is about; null when nothing is known of it. */
export function chooseSubjectBox({
  faces: given = [],
  visionBox = null,
  graphic = false,
  keep = null,
}: {
  faces?: readonly FaceInput[]
  visionBox?: BoxLike
  /** A chart, a poster: every face on it counts. */
  graphic?: boolean
  keep?: BoxLike
}): SubjectChoice | null {
  const faces = given.flatMap(readFace)
  const seen = readBox(visionBox)
  if (graphic && (faces.length > 1 || (faces.length === 1 && !seen)))
    return { box: asList(faces.map(({ box }) => headOf(box)).reduce(union)), head: false }
  if (graphic || faces.length === 0) return seen ? { box: asList(seen), head: false } : null

  const kept = readBox(keep)
  const within = kept ?? seen
  const place = kept ? 'keep' : 'subject'
  const inside = within ? faces.filter(({ box }) => holdsMiddle(within, box)) : faces
  const important = seen ? asList(seen) : undefined
  const report = (chosen?: Face) =>
    faces.map((face) => ({
      box: fourDecimals(face.box),
      sharp: face.sharp,
      inside: within ? inside.includes(face) : null,
      chosen: face === chosen ? (true as const) : undefined,
    }))

  if (inside.length === 0) {
    const { x, y, w, h } = heaviest(faces, faces, null).box
    return {
      box: asList(within!),
      head: false,
      faces: report(),
      important,
      near: [x - 0.1 * w, y - 0.35 * h, 1.2 * w, 1.5 * h],
      why: `no face inside the ${place} box: centred on that box`,
    }
  }
  const chosen = heaviest(inside, faces, within)
  const how = inside.length > 1 ? `largest × sharpest of ${inside.length} inside` : 'the only one inside'
  return {
    box: asList(headOf(chosen.box)),
    head: true,
    face: asList(chosen.box),
    faces: report(chosen),
    important,
    why: `face ${faces.indexOf(chosen) + 1} of ${faces.length}: ${within ? `inside the ${place} box, ${how}` : 'largest × sharpest'}`,
  }
}
