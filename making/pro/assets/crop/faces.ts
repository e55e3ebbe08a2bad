/*
 * Asks the desktop host for faces in pictures and at three moments of each clip, then folds the
 * frames of one item into a single frame. One detected frame is the base, and boxes near its faces
 * in the other frames widen them. Pixels come in from the detector, shares of the frame go out. An
 * error that the host reports is only logged, and whatever results came with it are still read.
 */
import { filePathOf } from '@/common/media'
import { desktop, type OpenRecord } from '@/host/bridge'
import type { FaceFrame, OutsideMedia } from '../types'
import { shownStretch } from './clip'

/** Where in a clip's shown stretch faces are looked for. */
const FACE_TIMES_AT = [0.1, 0.5, 0.9]

type Box = [x: number, y: number, w: number, h: number]

/** As the detector tells it, in pixels. */
interface DetectedFrame {
  w: number
  h: number
  faces?: { bbox?: number[]; score?: number }[]
}

const readFaces = ({ faces = [] }: DetectedFrame): { bbox: Box; score?: number }[] =>
  faces.flatMap(({ bbox = [], score }) =>
    bbox.length >= 4 ? [{ bbox: bbox.slice(0, 4) as Box, score }] : [],
  )

const middle = ([x, y, w, h]: Box) => [x + w / 2, y + h / 2] as const

function distance(one: Box, other: Box) {
  const [[ax, ay], [bx, by]] = [middle(one), middle(other)]
  return Math.hypot(ax - bx, ay - by)
}

function union([ax, ay, aw, ah]: Box, [bx, by, bw, bh]: Box): Box {
  const [x, y] = [Math.min(ax, bx), Math.min(ay, by)]
  return [x, y, Math.max(ax + aw, bx + bw) - x, Math.max(ay + ah, by + bh) - y]
}

/** One frame for several of a clip: each face with the room that it takes while it moves. */
export function facesOverThePart(frames: readonly DetectedFrame[]): FaceFrame | null {
  // A frame without a face list doesn't count, but one with an empty list does. So null means that
  // no frame was usable, and an empty `faces` that the usable ones showed none.
  const counted = frames.filter(({ faces }) => Array.isArray(faces))
  const middleOne = counted[Math.floor(counted.length / 2)]
  if (!middleOne) return null
  const base =
    middleOne.faces!.length > 0 ? middleOne : (counted.find(({ faces }) => faces!.length > 0) ?? middleOne)
  const others = counted.filter((frame) => frame !== base).map(readFaces)
  const { w, h } = base
  const faces = readFaces(base).map(({ bbox, score }) => {
    // Nearness is measured from the base box and not from the grown one, so the order of the
    // frames doesn't change which boxes join.
    const same = others.flatMap((all) => {
      const nearest = all.toSorted((a, b) => distance(a.bbox, bbox) - distance(b.bbox, bbox))[0]
      return nearest && distance(nearest.bbox, bbox) <= Math.max(bbox[2], bbox[3]) ? [nearest.bbox] : []
    })
    const [x, y, width, height] = same.reduce(union, bbox)
    return { bbox: [x / w, y / h, width / w, height / h], score }
  })
  return { w, h, faces }
}

/** Finds the faces of all pictures and clips with one request; null for those that have none. */
export async function faceBoxes(
  items: readonly { media: OutsideMedia; seconds?: number }[],
): Promise<(FaceFrame | null)[]> {
  // The id is the position in `items`, so an answer finds its item even when others were skipped
  // for want of a file path.
  const asked = items.flatMap(({ media, seconds }, at): OpenRecord[] => {
    const path = filePathOf(media.path ?? media.url)
    if (!path) return []
    if (media.type === 'image') return [{ id: String(at), image: path }]
    const { startS, length } = shownStretch(media, seconds)
    // A stretch of 4 s from second 10 is looked at at 10.4, 12 and 13.6.
    const times = FACE_TIMES_AT.map((share) => Number((startS + length * share).toFixed(3)))
    return [{ id: String(at), video: path, times }]
  })
  if (asked.length === 0) return []
  const { results, error } = await desktop().vdm2.faceBoxes({ items: asked })
  if (error) console.warn('[proOutsideClips] face boxes:', error)
  return items.map((_, at) => facesOverThePart((results[String(at)] as DetectedFrame[] | undefined) ?? []))
}
