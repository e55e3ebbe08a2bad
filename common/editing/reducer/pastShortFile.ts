import {
  clipsById,
  type EditorState,
  footageOf,
  mediumOf,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { sourceRangeOf } from '@/common/speed'
import { runsForwards } from '@/common/timeline'
import { sameShownLater } from '../newSource'
import { mapAllClips, mapTracks } from '../ops/find'
import { definitionOf, type EditorAction } from './table'

/** Edits that may show more of what was filmed than the clip did. */
const REACHING = new Set<string>([
  ...['TRIM_CLIP', 'TRIM_CLIP_LEFT', 'TRIM_CLIP_FULL', 'RIPPLE_TRIM_CLIP', 'RIPPLE_TRIM_START'],
  ...['ROLL_EDIT', 'SLIP_CLIP', 'SLIDE_CLIP', 'EXTEND_EDIT'],
  ...['HEAL_THROUGH_EDIT', 'MERGE_CLIPS'],
])
const SOURCE_TIMES = ['newInPoint', 'newOutPoint', 'outPoint'] as const
const ROUNDING_S = 0.001

type Edit = (state: EditorState, action: EditorAction) => EditorState

/** The footage of a clip that plays a short file of it. */
function longFileOf(clip: TimelineClip, media: EditorState['media']) {
  const footage = runsForwards(clip) ? footageOf(clip, media) : null
  const isThere = footage && footage.medium.id !== clip.mediaId && footage.medium.status !== 'offline'
  return isThere ? footage : null
}

/** How much of what was filmed lies before and behind the file that a clip plays, in source seconds. */
export function beyondFile({ media }: Pick<EditorState, 'media'>, clip: TimelineClip) {
  const footage = longFileOf(clip, media)
  const length = mediumOf(clip, media)?.duration ?? 0
  if (!footage) return { before: 0, behind: 0 }
  const { medium, offset } = footage
  return { before: offset, behind: Math.max(0, (medium.duration ?? 0) - offset - length) }
}

/** The same edit with the source times of the file that the clip plays by then. */
function withTimesFrom(action: EditorAction, offsets: ReadonlyMap<string, number>): EditorAction {
  const payload = action.payload as Record<string, unknown>
  const offset = offsets.get(String(payload.clipId))
  const times = SOURCE_TIMES.flatMap((name) =>
    offset !== undefined && typeof payload[name] === 'number' ? [[name, payload[name] + offset]] : [],
  )
  return { ...action, payload: { ...payload, ...Object.fromEntries(times) } } as EditorAction
}

function playing(state: EditorState, clip: TimelineClip, mediaId: string | null | undefined, by: number) {
  const payload = sameShownLater(mediumOf({ mediaId }, state.media), clip, by)
  return definitionOf('REPLACE_CLIP_SOURCE')!.reduce(state, payload)
}

/**
 * Past the short working file that it plays, a clip plays the long recording again. All others keep their short ones,
 * as long as these show what is wanted.
 */
export function pastShortFile(state: EditorState, action: EditorAction, edit: Edit): EditorState {
  const next = edit(state, action)
  if (!REACHING.has(action.type)) return next
  const shorts = state.tracks.flatMap(({ clips }) =>
    clips.flatMap((clip) => {
      const footage = longFileOf(clip, state.media)
      return footage ? [{ clip, footage }] : []
    }),
  )
  if (shorts.length === 0) return next
  const long = shorts.reduce(
    (film, { clip, footage: { medium, offset } }) => playing(film, clip, medium.id, offset),
    state,
  )
  const offsets = new Map(shorts.map(({ clip, footage }) => [clip.id, footage.offset]))
  const wide = edit(long, withTimesFrom(action, offsets))
  const [before, after] = [clipsById(long.tracks), clipsById(wide.tracks)]
  const isPast = ({ clip, footage: { offset } }: (typeof shorts)[number]) => {
    const now = after.get(clip.id)
    if (!now || now === before.get(clip.id)) return false
    const { in: from, out: to } = sourceRangeOf(now)
    const length = mediumOf(clip, state.media)?.duration ?? 0
    return from < offset - ROUNDING_S || to > offset + length + ROUNDING_S
  }
  if (!shorts.some(isPast)) return next
  const same = new Map<TimelineClip | undefined, TimelineClip>()
  let film = wide
  for (const short of shorts) {
    const { clip, footage } = short
    const now = after.get(clip.id)
    if (now && now === before.get(clip.id)) same.set(now, clip)
    else if (now && !isPast(short)) film = playing(film, now, clip.mediaId, -footage.offset)
  }
  const restored = mapAllClips(film, (clip) => same.get(clip) ?? clip)
  const isSame = (track: TimelineTrack, old: TimelineTrack | undefined) =>
    old?.clips.length === track.clips.length && track.clips.every((clip, at) => clip === old.clips[at])
  return mapTracks(restored, (track) => {
    const old = state.tracks.find(({ id }) => id === track.id)
    return isSame(track, old) ? old! : track
  })
}
