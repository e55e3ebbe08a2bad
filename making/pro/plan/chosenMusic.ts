import { clipsOfPart, nothingIn, readPlan } from '@/common/plan'
import type { EditorState, TimelineClip } from '@/common/project'
import type { Agreed } from './agree'
import { lowered, type Prepared } from './build'

/** A new cut that is to have no music takes that of an earlier run away with its cut. */
function withoutMusic(film: EditorState, text: string): string {
  if (!readPlan(text).some(({ kind }) => kind === 'clear track')) return text
  const isOfRun = ({ runId, planName }: TimelineClip) => (runId ?? planName) !== undefined
  const music = clipsOfPart(film, 'music')
  const emptied = film.tracks.filter(
    ({ clips }) => clips.every(isOfRun) && clips.some((clip) => music.includes(clip)),
  )
  return [...emptied.map(({ name }) => `clear track: [${name}]`), text].join('\n')
}

/**
 * Music that the user has chosen is in the film, also where its plan has none, removes the old one, or leaves that of
 * another run.
 */
export function withChosenMusic(
  film: EditorState,
  plan: Omit<Prepared, keyof Agreed>,
  word: string | null | undefined,
): string {
  const { text, runId } = plan
  if (word === '') return withoutMusic(film, text)
  if (
    !word ||
    readPlan(text).some((line) => line.kind === 'Musik' && !nothingIn({ ...line, kind: line.kind }))
  )
    return text
  const cut = lowered(film, { ...plan, mayReplace: [], mayShorten: [], withoutUnread: true }).state
  const isThere = clipsOfPart(cut, 'music').some(
    (clip) => clip.runId === runId || (clip.runId ?? clip.planName) === undefined,
  )
  return isThere ? text : `${text}\nMusik [Music 1]: Music at 0 — "${word.replaceAll('"', '')}"`
}
