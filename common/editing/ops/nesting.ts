import { byId, generateId } from '@/common/basics'
import {
  type ClipFieldName,
  type Composition,
  clipEnd,
  clipFieldsWhere,
  clipPropertiesOf,
  type EditorState,
  findClip,
  holdsSounds,
  initialClipProps,
  type TimelineClip,
  type TimelineTrack,
  wholeSource,
} from '@/common/project'
import { giversOf, leaderIdsOf, nestedComposition, readClipsOf, showsComposition } from '@/common/timeline'
import { overlaps } from './ripple'

/** Whether a clip plays the open composition, or one that shows it: there it would show nothing. */
export function wouldShowItself(
  { compositions, activeCompositionId }: EditorState,
  clip: Pick<TimelineClip, 'type' | 'compositionId'>,
): boolean {
  const inner = nestedComposition(clip, compositions)
  return (
    inner !== undefined &&
    (inner.id === activeCompositionId || showsComposition(inner, activeCompositionId, compositions))
  )
}

/** Whether a clip that stays lies between those that become one: it would be buried below them. */
export function wouldBury(track: TimelineTrack, moved: ReadonlySet<string>): boolean {
  const own = track.clips.filter(({ id }) => moved.has(id))
  const start = Math.min(...own.map((clip) => clip.start))
  const end = Math.max(...own.map(clipEnd))
  return track.clips.some((clip) => !moved.has(clip.id) && overlaps(clip, start, end - start))
}

/** Whether a picture that stays lies between layers that become one: those above it would go behind it. */
export function wouldPassBehind(
  tracks: readonly TimelineTrack[],
  home: TimelineTrack,
  moved: ReadonlySet<string>,
): boolean {
  const pictures = tracks.slice(0, tracks.indexOf(home)).filter((track) => !holdsSounds(track))
  return pictures.some((track, index) => {
    const below = pictures.slice(index + 1).flatMap(({ clips }) => clips.filter(({ id }) => !moved.has(id)))
    const above = track.clips.filter(({ id }) => moved.has(id))
    return above.some(({ start, duration }) => below.some((clip) => overlaps(clip, start, duration)))
  })
}

/** What ties pictures to clips elsewhere and to those below; what is in a composition can't reach these. */
const TIES: ClipFieldName[][] = [clipFieldsWhere('ties', 'leader'), clipFieldsWhere('ties', 'matte')]
const GROUND = clipFieldsWhere('ties', 'ground')
const UNMOVED: Readonly<Record<string, unknown>> = initialClipProps(clipPropertiesOf('place'))

/** Of layers that become a composition, what has to be done with that as a whole, and no more with its clips. */
export function tiesOf(
  layers: readonly (readonly TimelineClip[])[],
): Record<'whole' | 'inside', Partial<TimelineClip>> {
  const clips = layers.flat()
  const [first] = clips
  const ids = new Set<unknown>(clips.map(({ id }) => id))
  const isShared = (key: ClipFieldName) =>
    clips.every((clip) => JSON.stringify(clip[key]) === JSON.stringify(first![key]))
  const outer = TIES.filter((tie) => {
    const names = clipFieldsWhere('names', 'clips').filter((name) => tie.includes(name))
    const named = names.flatMap((name) => first?.[name]).filter((id) => typeof id === 'string')
    return named.length > 0 && tie.every(isShared) && !named.some((id) => ids.has(id))
  })
  const ground = GROUND.filter((key) => layers.length === 1 && first?.[key] && isShared(key))
  const keys = [...outer.flat(), ...ground]
  return {
    whole: Object.fromEntries(keys.map((key) => [key, first![key]])),
    inside: Object.fromEntries(keys.map((key) => [key, undefined])),
  }
}

/** Whether a clip leads its followers anywhere. */
export const isMoved = ({ props, keyframes }: TimelineClip): boolean =>
  Boolean(props?.responsive) ||
  clipPropertiesOf('place').some(
    (name) => (props?.[name] ?? UNMOVED[name]) !== UNMOVED[name] || keyframes?.[name]?.length,
  )

/** A clip beside these that goes by the place or a setting of one of them, which something else is to stand for. */
export function ledOutside({ tracks }: Pick<EditorState, 'tracks'>, clips: readonly TimelineClip[]) {
  const givers = byId(clips)
  for (const taker of tracks.flatMap((track) => track.clips)) {
    if (givers.has(taker.id)) continue
    const leader = leaderIdsOf(taker).find((id) => givers.has(id) && isMoved(givers.get(id)!))
    const giver = givers.get(
      leader ??
        readClipsOf(taker)
          .flat()
          .find((id) => givers.has(id)) ??
        '',
    )
    if (giver) return { taker, giver }
  }
  return undefined
}

/**
 * Of clips that become a composition, one that has something from a clip that stays, or leads one: neither reaches the
 * other then.
 */
export function giverOutside(state: Pick<EditorState, 'tracks'>, clips: readonly TimelineClip[]) {
  const ids = new Set(clips.map(({ id }) => id))
  const { inside } = tiesOf([clips])
  for (const taker of clips)
    for (const id of giversOf({ ...taker, ...inside }).flat()) {
      const giver = ids.has(id) ? undefined : findClip(state.tracks, id)?.clip
      if (giver) return { taker, giver }
    }
  return ledOutside(state, clips)
}

/** A picture that leaves its composition, with the ties that this one had for it. */
export function withTiesOf(whole: TimelineClip, clip: TimelineClip): TimelineClip {
  const lacking = [...TIES, ...GROUND.map((name) => [name])].filter(
    (tie) => tie.some((name) => whole[name]) && !tie.some((name) => clip[name]),
  )
  const ties = lacking.flat().map((key) => [key, whole[key]])
  return clip.type === 'audio' || ties.length === 0 ? clip : { ...clip, ...Object.fromEntries(ties) }
}

/** A clip that plays a composition from its beginning. */
export const sceneClip = ({ id, name }: Pick<Composition, 'id' | 'name'>, start: number, duration: number) =>
  ({
    id: generateId('precomp'),
    type: 'precomp',
    title: name,
    compositionId: id,
    start,
    ...wholeSource(duration),
    props: { opacity: 100, scale: 100, volume: 100 },
    keyframes: {},
  }) satisfies TimelineClip

/** A composition of the given tracks, and the clip that plays it from `start` on. */
export const compositionClip = (
  { canvasSettings, fps }: EditorState,
  { start, ...content }: Pick<Composition, 'id' | 'name' | 'tracks' | 'duration'> & { start: number },
): { composition: Composition; clip: TimelineClip } => ({
  composition: {
    ...content,
    resolution: { width: canvasSettings.width, height: canvasSettings.height },
    frameRate: fps,
    backgroundColor: 'transparent',
  },
  clip: sceneClip(content, start, content.duration),
})
