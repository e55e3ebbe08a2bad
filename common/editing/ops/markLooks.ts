import { numberOr } from '@/common/basics'
import { isSameShape, isSameSize, type Size } from '@/common/geometry'
import type { TimelineClip } from '@/common/project'
import { picturesWith, restingPlace } from './marks'
import { knownLooks, type Look, lookOf, looksOf, remembering, type Seen, withLook } from './ownLooks'
import { type Film, placeIn } from './pictureBelow'
import { changed } from './spreadPlace'

/** How a mark lay in a frame of this shape, also if that had fewer pixels. */
function lookIn(clip: TimelineClip, looks: readonly Look[], frame: Size): Look | undefined {
  const look = looks.find((one) => isSameShape(one.frame, frame))
  if (!look || isSameSize(look.frame, frame)) return look
  const finer = frame.width / look.frame.width
  const fine = ['scale', 'posX', 'posY'].reduce(
    (next, name) => changed(next, name, (value) => value * finer),
    withLook(clip, look),
  )
  return { ...lookOf(fine, undefined, frame), sees: look.sees }
}

const sizeOf = ({ props, keyframes }: Look) =>
  Math.max(...(keyframes.scale?.map(({ value }) => numberOr(value)) ?? [numberOr(props.scale, 100)]))

/** How many times as large as now a mark was made in another frame; nothing where it wasn't seen there. */
export function ownGrowth(clip: TimelineClip, frame: Size): number | undefined {
  const look = lookIn(clip, knownLooks(clip), frame)
  const now = sizeOf(lookOf(clip, undefined, frame))
  return look && now ? sizeOf(look) / now : undefined
}

/** The places in the picture below a mark that lie at its middle and beside that. */
function seenBy(clip: TimelineClip, film: Film): Seen {
  const { x, y } = restingPlace(clip)
  const at = clip.start + clip.duration / 2
  const found = picturesWith(clip, film).map((one) => ({ one, place: placeIn(one, film, at, { x, y }) }))
  const { one, place } = found.find(({ place }) => place?.isOn) ?? {}
  const places = [x, x + film.frame.width / 10].flatMap((x) => Object.values(place?.back({ x, y }) ?? {}))
  return { mediaId: one?.mediaId, places }
}

/** Whether a mark points at another place of its picture; where that has gone or was replaced, there is none to go to. */
const isAside = (one: Seen, other: Seen) =>
  one.mediaId === other.mediaId && one.places.some((value, i) => Math.abs(value - other.places[i]!) > 0.001)

const wayOf = ({ props, keyframes }: Look) =>
  JSON.stringify([props.posX ?? 0, props.posY ?? 0, keyframes.posX, keyframes.posY])

/**
 * A mark that was led to its picture, with what it knows of other formats. Where nobody has moved it since it lies there as
 * it did, also if its picture was made larger in between.
 */
export function markInFormat(led: TimelineClip, own: TimelineClip, before: Film, after: Film): TimelineClip {
  const was = lookIn(own, knownLooks(own), before.frame)
  const isSameFrame = isSameSize(before.frame, after.frame)
  if (isSameFrame && !was) return led
  const here = { ...lookOf(own, undefined, before.frame), sees: seenBy(own, before) }
  // What it shows by now it shows in all formats; its name has room elsewhere in each.
  const isMoved = was && own.type !== 'text' && wayOf(was) !== wayOf(here)
  const looks = looksOf(own, here).map((look) =>
    isSameShape(look.frame, before.frame) ? here : isMoved ? { ...look, sees: null } : look,
  )
  const known = isSameFrame ? undefined : lookIn(own, looks, after.frame)
  const back = known && known.sees !== null ? withLook(led, known) : led
  const there = known?.sees && isAside(seenBy(back, after), known.sees) ? led : back
  return remembering(there, looks, lookOf(there, undefined, after.frame))
}
