import { thousandths } from '@/common/basics'
import { isCaption } from '@/common/captions'
import { editTime, FLASH_S, heldClips } from '@/common/editing'
import {
  CUT_TOLERANCE_S,
  clipEnd,
  type EditorState,
  leadsFilm,
  showsMedium,
  type TimelineClip,
} from '@/common/project'
import type { AgentTool } from '../types'
import { named } from './along'
import { refuse, trackNamed, withWarnings } from './input'
import { filmLength } from './tail'

/** Tracks that are to play on as if nothing was cut; the sounds of films go with their pictures. */
function tracksToKeep(state: EditorState, ids: readonly string[] = []): ReadonlySet<string> {
  const linked = new Set(state.linkedPairs.map(({ audioClipId }) => audioClipId))
  const tracks = ids.map((id) => trackNamed(state, id))
  const led = tracks.find(({ clips }) => clips.some(({ id }) => linked.has(id)))
  if (led) refuse(`track ${led.id} holds sounds of the films, which are cut with their pictures`)
  return new Set(tracks.map(({ id }) => id))
}

/** Told of music that goes on giving way where somebody spoke before the cut. */
function drawnNotes({ tracks }: EditorState, kept: ReadonlySet<string>, cut: number): string[] {
  const drawn = tracks.filter(
    ({ id, clips }) =>
      kept.has(id) && clips.some((clip) => clipEnd(clip) > cut && clip.keyframes?.volume?.length),
  )
  return drawn.map(
    ({ id }) =>
      `the volume of track ${id} is drawn for the times before this cut: if it gives way to speech, call apply_ducking again after the last cut`,
  )
}

/** Told of a film's first or last words that were cut with its beginning or end. */
function edgeNotes(state: EditorState, cut: readonly TimelineClip[], from: number, to: number): string[] {
  const end = filmLength(state) - CUT_TOLERANCE_S
  const isAtEdge = (clip: TimelineClip) =>
    Math.max(from, clip.start) < CUT_TOLERANCE_S || Math.min(to, clipEnd(clip)) > end
  const words = cut.filter((clip) => clip.type === 'text' && !isCaption(clip) && isAtEdge(clip))
  return words.map(
    ({ id, start, duration }) =>
      `${id} stood there from ${start}s for ${duration}s and was cut, too — if it is the film's title or its closing words, give it back its length with trim_clip or add_clip`,
  )
}

/** Told of names and pictures of which so little is left that they only flash up. */
const flashNotes = (cut: readonly TimelineClip[], from: number, to: number): string[] =>
  cut.flatMap((clip) => {
    const [before, behind] = [from - clip.start, clipEnd(clip) - to].map((rest) => Math.max(0, rest))
    const isName = clip.type === 'text' && !isCaption(clip)
    // A name is read across the cut.
    const rests = isName ? [before! + behind!] : showsMedium(clip) ? [before!, behind!] : []
    return rests
      .map(thousandths)
      .filter((rest) => rest > 0 && rest < (isName ? 1 : FLASH_S))
      .map(
        (rest) =>
          `only ${rest}s are left of ${clip.id} beside the cut, a flash: delete_clip or trim_clip that rest`,
      )
  })

const rangeTool = (type: 'LIFT_RANGE' | 'EXTRACT_RANGE', description: string): AgentTool => ({
  name: type.toLowerCase(),
  description,
  input: {
    in_time: { type: 'number', filmTime: 'from' },
    out_time: { type: 'number', filmTime: 'to' },
    keep_track_ids: {
      type: 'array',
      items: { type: 'string' },
      description: 'Tracks that stay whole, such as background music, which else jumps at the cut.',
    },
  },
  required: ['in_time', 'out_time'],
  changes: true,
  run(project, { in_time: from, out_time: to, keep_track_ids: kept }) {
    if (from < 0) refuse('in_time must be >= 0')
    const closesGap = type === 'EXTRACT_RANGE'
    const state = project.state()
    const [inTime, outTime] = [editTime(state, from), editTime(state, to)]
    if (outTime <= inTime) refuse('out_time must be greater than in_time')
    const keep = tracksToKeep(state, kept ?? [])
    const meant = state.tracks.filter(({ id }) => !keep.has(id))
    const held = heldClips(state.tracks)
    const touched = meant.flatMap(({ clips }) => clips.filter((clip) => clipEnd(clip) > inTime))
    const isWithin = (clip: TimelineClip) => clip.start < outTime
    const left = touched.filter((clip) => held.has(clip.id) && (closesGap || isWithin(clip)))
    const stuck = closesGap && meant.find(leadsFilm)?.clips.find((clip) => left.includes(clip))
    if (stuck)
      refuse(`clip ${stuck.id} of the film is locked and stays, not its captions: the user unlocks it first`)
    const cut = touched.filter((clip) => !held.has(clip.id) && isWithin(clip))
    if (cut.length === 0) refuse(`no clip on an unlocked track lies between ${inTime}s and ${outTime}s`)
    const trackIds = keep.size > 0 ? meant.map(({ id }) => id) : undefined
    project.apply([{ type, payload: { inTime, outTime, ...(trackIds && { trackIds }) } }])
    return {
      in_time: inTime,
      out_time: outTime,
      ...(closesGap && { closed_gap: outTime - inTime }),
      ...(left.length > 0 && {
        note: `locked, so they stay as and where they are: ${named(left)}`,
      }),
      ...withWarnings([
        ...(closesGap ? drawnNotes(state, keep, inTime) : []),
        ...edgeNotes(state, cut, inTime, outTime),
        ...flashNotes(cut, inTime, outTime),
      ]),
    }
  },
})

export const rangeTools: readonly AgentTool[] = [
  rangeTool(
    'LIFT_RANGE',
    'Remove everything between two timeline times (seconds) on all unlocked tracks; the gap stays.',
  ),
  rangeTool(
    'EXTRACT_RANGE',
    'Remove everything between two timeline times (seconds) on all unlocked tracks and close the gap. What lies behind moves forward, so of several ranges begin with the last.',
  ),
]
