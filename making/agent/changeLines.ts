import { clipText, isNumber, isRecord, lookUp } from '@/common/basics'
import {
  clipsInWords,
  type EditorAction,
  editorActions,
  historyActionLabel,
  innermost,
  lostAlong,
  syncedReducer,
} from '@/common/editing'
import { asGraphicDocument, findProperty, layerIn } from '@/common/graphics'
import { collectMarkerRows, type MarkerRow } from '@/common/markers'
import { clipsOfFilm, type EditorState, type TimelineClip, tracksOfFilm } from '@/common/project'
import { textOf } from '@/common/text'
import { LINES, type Names } from './lines/table'
import { moment } from './lines/values'

const nameOf = (clip: TimelineClip) => clip.title || clip.name || textOf(clip)

/** What a change names, as people knew it before; what the change makes itself is known behind it. */
function namesOf(before: EditorState, after: EditorState): Names {
  const films = [before, after]
  const quoted = (name: string | undefined, otherwise: string) => (name ? `„${name}“` : otherwise)
  const clipIn = (film: EditorState, id: unknown) =>
    clipsOfFilm(film).find((clip) => String(clip.id) === String(id))
  const saved = (id: unknown) => clipIn(before, id) ?? clipIn(after, id)
  return {
    clip(id) {
      const clip = saved(id)
      if (!clip || !nameOf(clip)) return 'einem Clip'
      // Pieces of one recording are called alike.
      const isAlike = (other: TimelineClip) => nameOf(other) === nameOf(clip) && other.start !== clip.start
      const hasAlike = clipIn(before, id) && clipsOfFilm(before).some(isAlike)
      return `„${nameOf(clip)}“${hasAlike ? ` (ab ${moment(clip.start)})` : ''}`
    },
    saved,
    made: (id) => clipIn(after, id),
    track: (id) => {
      const track = films.flatMap(tracksOfFilm).find((one) => one.id === id)
      return quoted(track?.name, 'einer Spur').replace(/^„/, 'Spur „')
    },
    medium: (id) => {
      const name = quoted(
        films.flatMap(({ media }) => media).find((one) => one.id === id)?.name,
        'Ein Medium',
      )
      const { in: from, out: to } = before.sourceMarks?.[String(id)] ?? {}
      return isNumber(from) && isNumber(to) ? `${name} (${moment(from)} bis ${moment(to)})` : name
    },
  }
}

const layersMeant = ({ params }: Record<string, unknown>, { graphicDocument }: EditorState) => {
  const { compId, layerId, layerIds = [layerId] } = isRecord(params) ? params : {}
  const ids: unknown[] = Array.isArray(layerIds) ? layerIds : []
  return ids.flatMap((id) => layerIn(asGraphicDocument(graphicDocument), compId, String(id)) ?? [])
}

const WORDS_SHOWN = 40

/** What is written, or which marker or layer is meant. */
function itsWords(payload: Record<string, unknown>, before: EditorState, after: EditorState): string {
  const { id, params, markerId, clipId } = payload
  // Copied clips have markers of the same ids.
  const isMeant = (row: MarkerRow) => row.id === markerId && (clipId ?? row.clipId) === row.clipId
  const marker = markerId ? collectMarkerRows(before).find(isMeant) : undefined
  if (marker) return `: ${marker.name && `„${marker.name}“ `}bei ${moment(marker.in)}`
  // Its label names both.
  if (id === 'prop.set' || !isRecord(params)) return ''
  const words = clipText(isRecord(params.text) ? params.text.content : '', WORDS_SHOWN)
  if (words) return ` „${words}“`
  const layers = [before, after].map((film) => layersMeant(payload, film)).find(({ length }) => length > 0)
  const property = layers?.[0] && findProperty(layers[0], String(params.path))?.name
  const names = layers?.map(({ name }) => `„${name}“`) ?? []
  return names.length > 0 ? `: ${[...names, property].filter(Boolean).join(', ')}` : ''
}

/** One line for each change, with the names that people know; it is empty for one that belongs to its neighbour. */
export function changeLabels(made: readonly EditorAction[], film: EditorState): string[] {
  let after = film
  const labels = made.map((change) => {
    const before = after
    after = syncedReducer(before, change)
    const action = innermost(change)
    const payload = isRecord(action.payload) ? action.payload : { value: action.payload }
    const names = namesOf(before, after)
    // What a layer gets at once belongs to its making.
    const isOfNew = layersMeant(payload, before).length > layersMeant(payload, film).length
    const said = isOfNew
      ? ''
      : (lookUp(LINES, action.type)?.(payload, names) ?? historyActionLabel(action, after, before))
    const along = lostAlong(before, after, [change])
    const lost = along.length > 0 && `(löscht auch ${clipsInWords(along)})`
    return [said && said + itsWords(payload, before, after), lost].filter(Boolean).join(' ')
  })
  const isSaid = (index: number) =>
    labels[index]!.startsWith('Untertitel: ') && labels[index] === labels[index - 1]
  return labels.map((label, index) => (isSaid(index) ? '' : label))
}

const PLACE = / \(ab [\d:.,]+(?: s)?\)/g

/** The same without repetitions: "Keyframe (3×)". Facts that nobody would take back have no line. */
export function describeChanges(actions: readonly EditorAction[], film: EditorState): string[] {
  const labels = changeLabels(actions, film)
  const lines = labels.filter(
    (label, at) => label && editorActions[innermost(actions[at]!).type]?.undo !== 'none',
  )
  const runs: { line: string; count: number }[] = []
  for (const line of lines) {
    const last = runs.at(-1)
    if (last?.line.replace(PLACE, '') === line.replace(PLACE, '')) last.count++
    else runs.push({ line, count: 1 })
  }
  return runs.map(({ line, count }) => (count > 1 ? `${line.replace(PLACE, '')} (${count}×)` : line))
}
