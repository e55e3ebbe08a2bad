import { isRecord, tenths } from '@/common/basics'
import { createEditorHistory } from '@/common/editing'
import { anyEdit, run } from '@/common/editing/anyEdit/testing'
import { type EditorState, seenProps, wholeCompositions } from '@/common/project'
import { takeFormat } from '../format'
import { anyFilm, chance } from './film'

const WIDE = { width: 1920, height: 1080 }
const UPRIGHT = { width: 1080, height: 1920 }

/** New clips have ids of their own, and a list without keyframes says nothing. */
function plain(name: string, value: unknown) {
  if (typeof value === 'number') return tenths(value)
  if (/_\d{13}_/.test(String(value)) && typeof value === 'string') return undefined
  if (Array.isArray(value) && !value.length) return undefined
  if (!isRecord(value)) return value
  const shown = name === 'props' ? seenProps(value) : value
  return Object.fromEntries(Object.entries(shown).sort(([one], [other]) => (one < other ? -1 : 1)))
}

/** All that there is to see in a film and to work with. */
const workOf = (state: EditorState) =>
  wholeCompositions(state).flatMap(({ tracks }) =>
    tracks.flatMap(({ clips }) => clips.map((clip) => JSON.stringify(clip, plain))),
  )

/** What an edit does otherwise once somebody has looked at its film in another format. */
export function otherEditIn(seed: number): string | null {
  const by = chance(seed)
  const made = anyFilm(by)
  const film = run(made, ...anyEdit(made, by, by.one(['PRECOMPOSE_CLIPS', 'SPLIT_CLIP'])))
  const { apply, getState } = createEditorHistory(film)
  for (const size of [UPRIGHT, WIDE]) takeFormat({ apply, getState }, size)
  const actions = anyEdit(film, by, by.one([undefined, 'FLATTEN_COMPOSITION', 'HEAL_THROUGH_EDIT']))
  const [before, after] = [film, getState()].map((state) => workOf(run(state, ...actions))) as [
    string[],
    string[],
  ]
  const other = before.findIndex((clip, i) => clip !== after[i])
  return other < 0 && before.length === after.length
    ? null
    : `${JSON.stringify(actions).slice(0, 300)}\n${before[other]}\n${after[other]}`
}
