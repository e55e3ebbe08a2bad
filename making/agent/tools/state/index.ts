import { isNumber } from '@/common/basics'
import { clipEnd, type EditorState, listedMedia, type MediaItem, type TimelineClip } from '@/common/project'
import type { AgentTool, ToolInput } from '../../types'
import { finder, isText, trackNamed } from '../input'
import { recordedOf, wordsIn } from './clip'
import { type Chosen, fitState } from './fit'

/** The clips and media that a call asks for; all without filters. */
function choose(state: EditorState, { query, track_id: wanted, from, to }: ToolInput): Chosen {
  const trackId = wanted && trackNamed(state, wanted).id
  const isSearch = isText(query) && query.trim() !== ''
  const holds = finder(query)
  const names = new Map(state.media.map(({ id, name }) => [id, name]))
  const isMeant = (clip: TimelineClip) =>
    (!isNumber(from) || clipEnd(clip) > from) &&
    (!isNumber(to) || clip.start < to) &&
    holds(clip.id, clip.title, clip.name, ...wordsIn(state, clip), names.get(clip.mediaId ?? ''))
  const clips = state.tracks
    .filter(({ id }) => !trackId || id === trackId)
    .flatMap((track) => track.clips.filter(isMeant))
  const used = new Set(clips.flatMap((clip) => [clip.mediaId, recordedOf(state, clip)?.mediaId]))
  const isFiltered = isSearch || trackId || isNumber(from) || isNumber(to)
  const isMedium = ({ id, name }: MediaItem) => !isFiltered || used.has(id) || (isSearch && holds(id, name))
  return { clips, media: listedMedia(state.media).filter(isMedium) }
}

export const listState: AgentTool = {
  name: 'list_state',
  description:
    'Read the open project: tracks with their clips, media, markers, playhead and selection. Shows the ids that all other tools take. Times are seconds. Long projects come in brief: then find the clip with query, track_id, or from and to.',
  input: {
    query: { type: 'string', description: 'Words of a clip title, its text or its medium.' },
    track_id: { type: 'string' },
    from: { type: 'number', description: 'Only clips after this time.' },
    to: { type: 'number', description: 'Only clips before this time.' },
  },
  run: (project, input) => fitState(project.state(), choose(project.state(), input)),
}
