import { clipAudioOf } from '@/common/audio'
import { pick } from '@/common/basics'
import { isSameShape, isSameSize } from '@/common/geometry'
import {
  canvasOf,
  clipEnd,
  clipFieldsWhere,
  type EditorState,
  inTimeOrder,
  mediumOf,
  SEAM_S,
  type TimelineClip,
} from '@/common/project'
import { leadingIds } from '@/common/timeline'
import { copyEffects } from '../effects/instances'
import { effectsFor } from '../effects/takers'
import { isMoved } from './nesting'
import { knownLooks, type Look, lookOf, withLook } from './ownLooks'
import { isSameLook } from './sameLook'
import { canLeave, changed, isPlaced, numberOf, placedIn } from './spreadPlace'

/** How a nested composition is played: nothing that its clips could lack. */
const OF_WHOLE = [
  'compositionId',
  'preserveFrameRate',
  'collapseTransformations',
  'continuouslyRasterize',
  'frameBlending',
] as const
const BARE = [...clipFieldsWhere('of', 'place', 'source', 'between', 'note', 'start', 'end'), ...OF_WHOLE]
const SPREAD = ['posX', 'posY', 'scale', 'rotation', 'opacity', 'volume'] as const

const isBehind = (clip: TimelineClip, before?: TimelineClip) =>
  !before || clip.start > clipEnd(before) - SEAM_S

/** Whether pictures lie over each other: each half transparent for itself, one would show the next. */
function isLayered(clips: readonly TimelineClip[]): boolean {
  const pictures = inTimeOrder(clips.filter(({ type }) => type !== 'audio'))
  return !pictures.every((clip, i) => isBehind(clip, pictures[i - 1]))
}

/** Whether the clips of a composition can look and sound, each for itself, as they do in a clip of it. */
export function canSpread(whole: TimelineClip, clips: readonly TimelineClip[], film: EditorState): boolean {
  const { volume, muted, ...audio } = clipAudioOf(whole)
  const props = { ...whole.props }
  for (const name of SPREAD) delete props[name]
  const rest = { ...whole, props, audio, effectInstances: undefined }
  return (
    isSameLook(rest, pick(whole, BARE) as TimelineClip) &&
    clips.every((clip) => canLeave(clip, whole, film)) &&
    !(numberOf(whole, 'opacity') < 100 && isLayered(clips)) &&
    // What follows it would go by a clip that lies elsewhere.
    !(leadingIds(film.tracks).has(whole.id) && clips.some(isMoved))
  )
}

/** How a clip was seen in other formats, in which its composition had a place of its own, too. */
function looksWithin(whole: TimelineClip, clip: TimelineClip, film: EditorState, isLed: boolean): Look[] {
  const others = knownLooks(clip).filter(({ frame }) => !isSameShape(frame, canvasOf(film)))
  return others.flatMap((look) => {
    const { frame } = look
    const around = knownLooks(whole).find((one) => isSameSize(one.frame, frame))
    const outer = around ? withLook(whole, around) : whole
    if (!isPlaced(outer)) return look
    const there = { ...film, canvasSettings: { ...film.canvasSettings, ...frame } }
    const placed = placedIn(outer, withLook(clip, look), there, isLed)
    return around ? lookOf(placed, mediumOf(clip, film.media), frame) : []
  })
}

/** A clip as it was seen and heard in a clip of its composition. */
export function spreadOver(
  whole: TimelineClip,
  clip: TimelineClip,
  film: EditorState,
  isLed: boolean,
): TimelineClip {
  const { volume = 100, muted } = clipAudioOf(whole)
  const own = clipAudioOf(clip)
  const quieter = (level = 100) => (level * volume) / 100
  const heard = {
    ...(volume === 100 ? clip : changed(clip, 'volume', quieter)),
    ...(whole.disabled && { disabled: true }),
    ...(whole.guideLayer && { guideLayer: true }),
    ...((volume !== 100 || muted) && {
      audio: { ...own, volume: quieter(own.volume), muted: muted || own.muted },
    }),
  }
  if (clip.type === 'audio') return heard
  const opacity = numberOf(whole, 'opacity') / 100
  const seen = opacity === 1 ? heard : changed(heard, 'opacity', (value) => value * opacity)
  const looks = looksWithin(whole, clip, film, isLed)
  const there = isPlaced(whole) ? placedIn(whole, seen, film, isLed) : seen
  const placed = looks.length ? { ...there, props: { ...there.props, narrowed: { looks } } } : there
  const effects = copyEffects(effectsFor(clip, whole.effectInstances))
  return effects.length
    ? { ...placed, effectInstances: [...(placed.effectInstances ?? []), ...effects] }
    : placed
}
