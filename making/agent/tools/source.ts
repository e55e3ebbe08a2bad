import { isNumber } from '@/common/basics'
import { isCaption } from '@/common/captions'
import { type EditorAction, isVoice, NEW_SOUND_TRACK, resolveSourceEdit } from '@/common/editing'
import { clipEnd, type EditorState, leadsFilm, SAME_TIME_S, type TimelineClip } from '@/common/project'
import { areTogether } from '../shapes/ground'
import type { AgentTool } from '../types'
import { named } from './along'
import { listed, mediumNamed, refuse, timeInFile, withWarnings } from './input'
import { isAround, takesAround } from './takes'

const CLOSE = 0.000001

type Placed = NonNullable<ReturnType<typeof resolveSourceEdit>>

/** The stretch of the medium that is meant. */
function sourceRange(length: number, start: number, to: number | null | undefined, notes: string[]) {
  const end = Math.min(to ?? length, length)
  if (start < 0) refuse('source_in must be >= 0')
  if (start >= length) refuse(`source_in ${start}s is at or past the end of the media (${length}s)`)
  if (to && to > length + CLOSE) notes.push(`source_out clamped to the media length ${length}s`)
  if (end <= start + CLOSE) refuse('source_out must be greater than source_in')
  return { start, end }
}

/** Takes away what is heard of the pictures that another one with a sound of its own replaces. */
function withoutOldSounds(
  { tracks, linkedPairs }: EditorState,
  { media, start, duration, targets }: Placed,
): EditorAction[] {
  if (media.type !== 'video' || media.hasAudio === false) return []
  const replaced = new Set(tracks.find(({ id }) => id === targets.video)?.clips.map(({ id }) => id))
  const pairs = linkedPairs.filter(({ videoClipId }) => replaced.has(videoClipId))
  const sounds = new Set(pairs.map(({ audioClipId }) => audioClipId))
  const isThere = (clip: TimelineClip) =>
    clip.start < start + duration - SAME_TIME_S && clipEnd(clip) > start + SAME_TIME_S
  const isNarrated = tracks.some((track) =>
    track.clips.some((clip) => !sounds.has(clip.id) && isVoice(clip, track) && isThere(clip)),
  )
  const words = isNarrated ? [] : tracks.filter(({ clips }) => clips.some(isCaption)).map(({ id }) => id)
  return tracks.flatMap(({ id, clips }) =>
    clips
      .filter((sound) => sounds.has(sound.id) && isThere(sound))
      .map((sound) => {
        const [inTime, outTime] = [Math.max(start, sound.start), Math.min(start + duration, clipEnd(sound))]
        return { type: 'LIFT_RANGE', payload: { inTime, outTime, trackIds: [id, ...words] } }
      }),
  )
}

export const insertFromSource: AgentTool = {
  name: 'insert_from_source',
  description:
    'Three-point edit from the media library (like the source monitor): load media_id, mark source_in..source_out (seconds in the MEDIA; default the whole item) and place that range on the patched target tracks at timeline_time (default the playhead). "insert" pushes later clips right, "overwrite" replaces what is there. If the timeline has In/Out points set, they decide where and how long the edit is.',
  input: {
    media_id: { type: 'string', description: 'Media id from list_state.media.' },
    source_in: {
      type: 'number',
      also: ['in_time', 'in_point'],
      description: 'Seconds into the media. Default 0.',
    },
    source_out: {
      type: 'number',
      also: ['out_time', 'out_point'],
      description: 'Seconds into the media. Default its end.',
    },
    timeline_time: {
      type: 'number',
      filmTime: 'put',
      description: 'Timeline seconds where the range lands. Default the playhead.',
    },
    mode: { type: 'string', enum: ['insert', 'overwrite'] },
  },
  required: ['media_id', 'mode'],
  changes: true,
  run(project, { media_id: wanted, source_in, source_out, timeline_time: time, mode }) {
    const state = project.state()
    const item = mediumNamed(state, wanted)
    const mediaId = item.id
    const notes: string[] = []
    const length = (item.type !== 'image' && item.duration) || Number.POSITIVE_INFINITY
    const from = timeInFile(item, source_in ?? 0)
    const to = isNumber(source_out) ? timeInFile(item, source_out, source_in ?? 0) : item.subclipOut
    const { start, end } = sourceRange(length, from, to, notes)
    if (time < 0) refuse('timeline_time must be a number >= 0 (seconds)')
    if (isNumber(state.timelineInPoint) || isNumber(state.timelineOutPoint))
      notes.push(
        'the timeline has In/Out points set — they decide where (and, with both set, how long) the edit is, not timeline_time',
      )
    const marks = { ...state.sourceMarks?.[mediaId], in: start, out: Number.isFinite(end) ? end : null }
    const marked: EditorState = {
      ...state,
      sourceMediaId: mediaId,
      sourceMarks: { ...state.sourceMarks, [mediaId]: marks },
    }
    const placed =
      resolveSourceEdit(marked, { mediaId, targetTime: time ?? state.playheadPosition }) ??
      refuse(
        'nothing can be placed: no unlocked target track for this media (a video track for pictures, a patched audio track for sound) or an empty range',
      )
    const { video, audio } = placed.targets
    const there = (item.type === 'audio' && state.tracks.find(({ id }) => id === audio)?.clips) || []
    const led = new Set(state.linkedPairs.map(({ audioClipId }) => audioClipId))
    const lost = there.filter((clip) => mode === 'overwrite' && led.has(clip.id) && areTogether(clip, placed))
    if (lost.length > 0)
      refuse(
        `that would delete the film's own sound there (${named(lost)}) — put music or a voice beside it with add_clip; to hear it alone, also set muted of those clips`,
      )
    const parted = there.filter((clip) => mode === 'insert' && isAround(clip, placed.start))
    if (parted.length > 0)
      refuse(
        `that would interrupt ${named(parted)} for as long as it lasts — let it sound at the same time with add_clip`,
      )
    const isOnNew = audio === NEW_SOUND_TRACK
    if (isOnNew) notes.push('no sound track has room there — a new one is made for it')
    const actions: EditorAction[] = [
      { type: 'SET_SOURCE_OUT', payload: { mediaId, time: null } },
      { type: 'SET_SOURCE_IN', payload: { mediaId, time: start } },
      { type: 'SET_SOURCE_OUT', payload: { mediaId, time: end } },
    ]
    if (mode === 'overwrite') actions.push(...withoutOldSounds(state, placed))
    const isInFilm = state.tracks.some((track) => leadsFilm(track) && track.id === video)
    const takes = mode === 'insert' && isInFilm ? takesAround(state, placed.start) : []
    if (takes.length > 0)
      notes.push(`${listed(takes)} above it went on there, and was cut to stay in time with the film`)
    for (const clipId of takes)
      actions.push({ type: 'SPLIT_CLIP', payload: { clipId, splitTime: placed.start } })
    actions.push({
      type: mode === 'insert' ? 'INSERT_FROM_SOURCE' : 'OVERWRITE_FROM_SOURCE',
      payload: { mediaId, targetTime: placed.start },
    })
    project.apply(actions)
    return {
      mode,
      media_id: mediaId,
      start: placed.start,
      duration: placed.duration,
      source_in: placed.srcIn,
      source_out: placed.srcOut,
      tracks: [video, isOnNew ? null : audio].filter(Boolean),
      ...withWarnings(notes),
    }
  },
}
