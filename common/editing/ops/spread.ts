import { clipAudioOf } from '@/common/audio'
import { numberOr } from '@/common/basics'
import {
  CLIP_PROPERTIES,
  type ClipPropertyName,
  clipFieldsWhere,
  pickFields,
  type TimelineClip,
} from '@/common/project'
import { copyEffects } from '../effects/instances'
import { effectsFor } from '../effects/takers'
import { isSameLook } from './sameLook'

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

const numberOf = ({ props }: TimelineClip, name: ClipPropertyName) =>
  numberOr(props?.[name], CLIP_PROPERTIES[name].initial)

const isMoving = ({ keyframes }: TimelineClip) => Boolean(keyframes?.posX?.length || keyframes?.posY?.length)

/** Whether the clips of a composition can look and sound, each for itself, as they do in a clip of it. */
export function canSpread(whole: TimelineClip, clips: readonly TimelineClip[]): boolean {
  const { volume, muted, ...audio } = clipAudioOf(whole)
  const props = { ...whole.props }
  for (const name of SPREAD) delete props[name]
  const rest = { ...whole, props, audio, effectInstances: undefined }
  return (
    isSameLook(rest, pickFields(whole, BARE) as TimelineClip) &&
    !(numberOf(whole, 'rotation') && clips.some(isMoving))
  )
}

function changed(
  clip: TimelineClip,
  name: ClipPropertyName,
  change: (value: number) => number,
): TimelineClip {
  const list = clip.keyframes?.[name]
  const moved = list?.map((keyframe) => ({ ...keyframe, value: change(numberOr(keyframe.value)) }))
  return {
    ...clip,
    props: { ...clip.props, [name]: change(numberOf(clip, name)) },
    ...(list?.length && { keyframes: { ...clip.keyframes, [name]: moved! } }),
  }
}

/** Where the clip lies once the frame around it has a place of its own. */
function placedIn(whole: TimelineClip, clip: TimelineClip): TimelineClip {
  const [x, y, scale, turn] = (['posX', 'posY', 'scale', 'rotation'] as const).map((name) =>
    numberOf(whole, name),
  )
  const [size, angle] = [scale! / 100, (turn! * Math.PI) / 180]
  const [cos, sin] = [size * Math.cos(angle), size * Math.sin(angle)]
  const [ownX, ownY] = [numberOf(clip, 'posX'), numberOf(clip, 'posY')]
  const sized = changed(
    changed(clip, 'scale', (own) => own * size),
    'rotation',
    (own) => own + turn!,
  )
  const across = changed(sized, 'posX', (own) => x! + own * cos - (turn ? ownY * sin : 0))
  return changed(across, 'posY', (own) => y! + own * cos + (turn ? ownX * sin : 0))
}

/** A clip as it was seen and heard in a clip of its composition. */
export function spreadOver(whole: TimelineClip, clip: TimelineClip, isLed: boolean): TimelineClip {
  const { volume = 100, muted } = clipAudioOf(whole)
  const own = clipAudioOf(clip)
  const quieter = (level = 100) => (level * volume) / 100
  const heard = {
    ...(volume === 100 ? clip : changed(clip, 'volume', quieter)),
    ...(whole.disabled && { disabled: true }),
    ...((volume !== 100 || muted) && {
      audio: { ...own, volume: quieter(own.volume), muted: muted || own.muted },
    }),
  }
  if (clip.type === 'audio') return heard
  const opacity = numberOf(whole, 'opacity') / 100
  const seen = opacity === 1 ? heard : changed(heard, 'opacity', (value) => value * opacity)
  const isPlaced = (['posX', 'posY', 'rotation'] as const).some((name) => numberOf(whole, name))
  const placed = !isLed && (isPlaced || numberOf(whole, 'scale') !== 100) ? placedIn(whole, seen) : seen
  const effects = copyEffects(effectsFor(clip, whole.effectInstances))
  return effects.length
    ? { ...placed, effectInstances: [...(placed.effectInstances ?? []), ...effects] }
    : placed
}
