import { isNothing, partOf, readPlan } from '@/common/plan'
import type { EditorState } from '@/common/project'
import type { Agreed } from './agree'
import { lowered, type Prepared } from './build'

interface Chosen {
  word: string | null | undefined
  runId: string
}

/**
 * Music that the user has chosen is in the film, also where its plan has none, takes away that of the cut before, or
 * leaves that of another run.
 */
export function withChosenMusic(
  film: EditorState,
  plan: Omit<Prepared, keyof Agreed>,
  { word, runId }: Chosen,
): string {
  const { text } = plan
  if (
    !word ||
    readPlan(text).some((line) => line.kind === 'Musik' && !isNothing({ ...line, kind: line.kind }))
  )
    return text
  const { tracks, media } = lowered(film, {
    ...plan,
    mayReplace: false,
    mayShorten: false,
    withoutUnread: true,
  }).state
  const isThere = tracks.some((track) =>
    track.clips.some((clip) => {
      const medium = media.find(({ id }) => id === clip.mediaId)
      return [undefined, runId].includes(clip.runId) && partOf(clip, track, medium) === 'music'
    }),
  )
  return isThere ? text : `${text}\nMusik [Music 1]: Music at 0 — "${word.replaceAll('"', '')}"`
}
