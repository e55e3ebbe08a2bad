import { isRecord } from '@/common/basics'
import { isCaption } from '@/common/captions'
import type { EditorAction } from '@/common/editing'
import type { EditorState, TimelineClip } from '@/common/project'
import { textOf } from '@/common/text'
import type { Names } from './table'

/** Halves of a cut clip are called like the whole. */
const WHOLE = /_[ab]$/

const nameOf = (clip: Partial<TimelineClip>) => clip.title || clip.name || textOf(clip)

/** Names of what the project has and of what the changes add themselves. */
export function namesOf(
  state: Pick<EditorState, 'tracks'> & Partial<EditorState>,
  actions: readonly EditorAction[],
): Names {
  const clips = new Map<string, TimelineClip>()
  const captions = new Set(state.tracks.flatMap((track) => track.clips.filter(isCaption).map(({ id }) => id)))
  const tracks = new Map(state.tracks.map(({ id, name }) => [id, name]))
  const media = new Map(state.media?.map(({ id, name }) => [id, name]))
  const know = (clip: TimelineClip) => void clips.set(String(clip.id), clip)
  // What was there before the changes comes first, and is called as people knew it.
  for (const clip of state.tracks.flatMap((track) => track.clips)) if (!clips.has(String(clip.id))) know(clip)
  for (const { payload } of actions) {
    if (!isRecord(payload)) continue
    if (isRecord(payload.clip)) know(payload.clip as unknown as TimelineClip)
    if (isRecord(payload.track)) tracks.set(String(payload.track.id), String(payload.track.name))
  }
  const saved = (id: string): TimelineClip | undefined =>
    clips.get(id) ?? (WHOLE.test(id) ? saved(id.replace(WHOLE, '')) : undefined)
  const quoted = (name: string | undefined, otherwise: string) => (name ? `„${name}“` : otherwise)
  return {
    clip: (id) => quoted(nameOf(saved(String(id)) ?? {}), 'einem Clip'),
    saved: (id) => saved(String(id)),
    isCaption: (id) => captions.has(String(id)),
    track: (id) => quoted(tracks.get(String(id)), 'einer Spur').replace(/^„/, 'Spur „'),
    medium: (id) => quoted(media.get(String(id)), 'Ein Medium'),
  }
}
