import { allClips, isCutOut } from '@/common/editing'
import { isOnItsSide } from '@/common/geometry'
import { seenFit, transformToClipRect } from '@/common/layout'
import {
  canvasOf,
  clipsById,
  type EditorState,
  leadsFilm,
  mediumOf,
  type TimelineClip,
} from '@/common/project'
import { titleHeight, titleWidth } from '@/common/titles'
import { areTogether } from '../shapes/ground'
import { placeOf } from '../shapes/keyframes'
import { wideTexts } from './wideTexts'

const MOVING = ['posX', 'posY', 'scale'] as const

/** So much of a side may lie outside without being seen. */
const UNNOTICED = 0.01
/** So far from the middle, in shares of a side, can words stand whose size nobody knows. */
const FOR_WORDS = 0.45

/** Where a picture lies, in percent of the frame, with what was cut away on purpose. */
function rectOf(state: EditorState, clip: TimelineClip, time = 0) {
  const props = { ...clip.props, cropTop: 0, cropRight: 0, cropBottom: 0, cropLeft: 0 }
  return transformToClipRect(
    { ...clip, props },
    mediumOf(clip, state.media),
    canvasOf(state),
    clip.start + time,
  )
}

/** Whether a picture that reaches from edge to edge leaves bars at two sides; who put one somewhere else wants it there. */
export function isBetweenBars(state: EditorState, clip: TimelineClip): boolean {
  const { clipRect, splitLayout = 'none', bgBlur } = clip.props ?? {}
  if (clipRect || splitLayout !== 'none' || (bgBlur as { enabled?: boolean } | undefined)?.enabled)
    return false
  const sizes = clip.keyframes?.scale ?? []
  return (sizes.length > 0 ? sizes : [{ time: 0 }]).some(({ time }) => {
    const { x, y, w, h } = rectOf(state, clip, time)
    const reaches = (from: number, length: number) => from < 1 && from + length > 99
    const isWide = reaches(x, w)
    return isWide !== reaches(y, h) && Math.abs((isWide ? y + h / 2 : x + w / 2) - 50) < 1
  })
}

/** How far from the middle something can stand and is still seen whole. */
function roomFor(state: EditorState, clip: TimelineClip): { x: number; y: number } | null {
  const { width, height } = canvasOf(state)
  if (clip.type === 'text') {
    const room = (side: number, taken: number) =>
      taken ? Math.max(0, Math.round((side - taken) / 2)) : side * FOR_WORDS
    return { x: room(width, titleWidth(clip)), y: room(height, titleHeight(clip)) }
  }
  const { w, h } = rectOf(state, clip)
  // What is as large as the frame is cut by it on purpose.
  return w < 100 && h < 100
    ? { x: Math.round((width * (100 - w)) / 200), y: Math.round((height * (100 - h)) / 200) }
    : null
}

/** Words that grow or move don't break at the sides by themselves, and lose letters there. */
function tooWide(state: EditorState, clip: TimelineClip): string | null {
  const { keyframes = {}, props = {} } = clip
  // What comes in from a side is meant to lie outside at first.
  if (clip.type !== 'text' || keyframes.posX?.length) return null
  const sizes = (keyframes.scale ?? []).map(({ value }) => Number(value) || 0)
  const scale = sizes.length > 0 ? Math.max(...sizes) : (props.scale ?? 100)
  const { width } = canvasOf(state)
  const taken = titleWidth({ ...clip, props: { ...props, scale } })
  return taken > width * (1 + UNNOTICED)
    ? `the words of clip ${clip.id} grow wider than the picture and may lose letters on both sides: keep scale up to ${Math.floor((scale * width) / taken)}, or break them into shorter lines with \\n`
    : null
}

/** A film or photo that filled the frame lies across it once it was turned upright: most of it is cut off, or it is small. */
function acrossFrame(state: EditorState, clip: TimelineClip): string | null {
  const { scale = 100, rotation = 0 } = clip.props ?? {}
  if (clip.type === 'text' || !isOnItsSide(rotation)) return null
  const { w, h } = rectOf(state, clip)
  const side = Math.max(w, h)
  const upright = rectOf(state, { ...clip, props: { ...clip.props, rotation: 0 } })
  const all = 100 * (1 - UNNOTICED)
  const isAcross = Math.max(upright.w, upright.h) >= all && Math.min(w, h) < all
  return isAcross && Math.abs(side - 100) > 100 * UNNOTICED
    ? `clip ${clip.id} lies across the frame now: scale ${Math.round((100 * scale) / side)} shows all of it as large as there is room for`
    : null
}

/** What was whole or filled the frame does so on its side, too, by a size of its own: whoever enlarges it has to know that. */
function fittedTurned(before: EditorState, after: EditorState): string[] {
  const known = clipsById(before.tracks)
  return allClips(after.tracks).flatMap((clip) => {
    const old = known.get(clip.id)
    const [was, is] = [old?.props ?? {}, clip.props ?? {}]
    const isTurned = old && old !== clip && (was.rotation ?? 0) !== (is.rotation ?? 0)
    const fit =
      isTurned &&
      (was.scale ?? 100) !== (is.scale ?? 100) &&
      seenFit(clip, mediumOf(clip, after.media), canvasOf(after))
    return fit
      ? [
          `clip ${clip.id} ${fit === 'cover' ? 'fills the frame' : 'is seen whole'} as it is turned: its scale is ${is.scale} now`,
        ]
      : []
  })
}

/** A photo or film of another shape that is shown over the film leaves strips of that at its sides. */
function besideFilm(state: EditorState, clip: TimelineClip): string | null {
  const film = state.tracks.find(leadsFilm)?.clips ?? []
  if (clip.type === 'text' || isCutOut(clip) || !film.some((one) => areTogether(one, clip))) return null
  if (!isBetweenBars(state, clip)) return null
  const { w, h } = rectOf(state, clip)
  const covering = Math.ceil((100 * (clip.props?.scale ?? 100)) / Math.min(w, h))
  return `the film is seen at two sides of clip ${clip.id}: blurredBackground true fills them, scale ${covering} covers them`
}

/** Whoever counts a shape's place in a frame of another size may draw it where nobody sees it. */
function unseenShape(state: EditorState, clip: TimelineClip): string | null {
  const { width, height } = canvasOf(state)
  const { x, y, w, h } = placeOf(clip, { width, height })
  const isSeen = x < width && y < height && x + w > 0 && y + h > 0
  return isSeen || clip.parentClipId || Object.values(clip.keyframes ?? {}).some((keys) => keys.length > 0)
    ? null
    : `shape ${clip.id} lies outside of the picture, which is ${width} x ${height} pixels: update_shape moves it`
}

/** Logos, small pictures and titles that stand outside of the frame, or reach out of it. */
function outside(state: EditorState): Map<string, string> {
  const { width, height } = canvasOf(state)
  const found = new Map<string, string>()
  const film = state.tracks.findIndex(leadsFilm)
  const over = new Set(state.tracks.slice(0, Math.max(0, film)).flatMap(({ clips }) => clips))
  for (const clip of allClips(state.tracks)) {
    const { type, captionData, parentClipId, keyframes, props = {} } = clip
    const { posX = 0, posY = 0, responsive } = props
    const unseen = type === 'shape' && unseenShape(state, clip)
    if (unseen) found.set(clip.id, unseen)
    // What others lead or hold stands elsewhere.
    if (!['text', 'image', 'video'].includes(type) || captionData || parentClipId || responsive) continue
    if (MOVING.some((name) => keyframes?.[name]?.length)) {
      const warning = tooWide(state, clip)
      if (warning) found.set(clip.id, warning)
      continue
    }
    const shape = acrossFrame(state, clip) ?? (over.has(clip) ? besideFilm(state, clip) : null)
    if (shape) found.set(clip.id, shape)
    if (shape || (!posX && !posY)) continue
    const room = roomFor(state, clip)
    const isOut = (place: number, most: number, side: number) => Math.abs(place) > most + side * UNNOTICED
    if (room && (isOut(posX, room.x, width) || isOut(posY, room.y, height)))
      found.set(
        clip.id,
        `clip ${clip.id} reaches out of the picture: posX from -${room.x} to ${room.x} and posY from -${room.y} to ${room.y} keep it inside`,
      )
  }
  return found
}

const news = (known: ReadonlyMap<string, string>, now: ReadonlyMap<string, string>) =>
  [...now].flatMap(([id, warning]) => (known.has(id) ? [] : [warning]))

/** Told of what has come to stand outside of the picture. */
export function outsideWarnings(before: EditorState, after: EditorState): string[] {
  if (before.graphicDocument !== after.graphicDocument) return news(wideTexts(before), wideTexts(after))
  if (before.tracks === after.tracks && before.canvasSettings === after.canvasSettings) return []
  return [...fittedTurned(before, after), ...news(outside(before), outside(after))]
}
