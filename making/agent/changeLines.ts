import { clipText, inRuns, isNumber, isRecord, keptFor, listIn, lookUp, recordIn } from '@/common/basics'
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

/** Captions of a long film change by the thousand. */
const clipsIn = keptFor((film: EditorState) => clipsOfFilm(film))

const nameOf = (clip: TimelineClip) => clip.title || clip.name || textOf(clip)

/** What a change names, as people knew it before; what it makes itself is known behind it, and what others add by the end. */
function namesOf(before: EditorState, after: EditorState, end: EditorState): Names {
  const clipIn = (film: EditorState, id: unknown) => clipsIn(film).find((clip) => clip.id === id)
  const made = (id: unknown) => clipIn(after, id) ?? (clipIn(before, id) ? undefined : clipIn(end, id))
  const saved = (id: unknown) => clipIn(before, id) ?? made(id)
  type Named = readonly { id: string; name: string }[]
  const called = (id: unknown, listOf: (film: EditorState) => Named, otherwise: string) => {
    const found = [before, after, end].flatMap(listOf).find((one) => one.id === id)
    return found?.name ? `„${found.name}“` : otherwise
  }
  return {
    clip(id) {
      const clip = saved(id)
      if (!clip || !nameOf(clip)) return 'einem Clip'
      // Pieces of one recording are called alike.
      const isAlike = (other: TimelineClip) => nameOf(other) === nameOf(clip) && other.start !== clip.start
      const hasAlike = clipIn(before, id) && clipsIn(before).some(isAlike)
      return `„${nameOf(clip)}“${hasAlike ? ` (ab ${moment(clip.start)})` : ''}`
    },
    saved,
    made,
    track: (id) => called(id, tracksOfFilm, 'einer Spur').replace(/^„/, 'Spur „'),
    bin: (id) => called(id, ({ mediaBins }) => mediaBins, 'für alles'),
    medium(id) {
      const { in: from, out: to } = before.sourceMarks?.[String(id)] ?? {}
      const piece = isNumber(from) && isNumber(to) ? ` (${moment(from)} bis ${moment(to)})` : ''
      return called(id, ({ media }) => media, 'Ein Medium') + piece
    },
  }
}

const layersMeant = ({ params }: Record<string, unknown>, { graphicDocument }: EditorState) => {
  const { compId, layerId, layerIds = [layerId] } = recordIn(params)
  const ids = listIn(layerIds)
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

function clipsMeant({ clipIds, clipId1, clipId2 }: Record<string, unknown>, { clip }: Names): string {
  const ids = Array.isArray(clipIds) ? clipIds : [clipId1, clipId2].filter(Boolean)
  return ids.length > 0 ? `: ${ids.map(clip).join(', ')}` : ''
}

/** Nobody would take it back, such as what is selected. */
const isFact = ({ type }: EditorAction) => editorActions[type]?.undo === 'none'

/** One line for each change, with the names that people know; it is empty for one that belongs to its neighbour. */
export function changeLabels(made: readonly EditorAction[], film: EditorState, end = film): string[] {
  let after = film
  const whose: string[] = []
  const labels = made.map((change) => {
    const before = after
    after = syncedReducer(before, change)
    const action = innermost(change)
    const payload = isRecord(action.payload) ? action.payload : { value: action.payload }
    const names = namesOf(before, after, end)
    whose.push(names.clip(payload.clipId))
    // What a layer gets at once belongs to its making, and a new medium to the clips that play it.
    const isOfNew =
      layersMeant(payload, before).length > layersMeant(payload, film).length ||
      (action.type === 'ADD_MEDIA' && clipsIn(end).some(({ mediaId }) => mediaId === payload.id))
    const isHidden = isOfNew || (isFact(action) && !Object.hasOwn(LINES, action.type))
    const usual = () => historyActionLabel(action, after, before) + clipsMeant(payload, names)
    const said = isHidden ? '' : (lookUp(LINES, action.type)?.(payload, names) ?? usual())
    const along = lostAlong(before, after, [change])
    const lost = along.length > 0 && `(löscht auch ${clipsInWords(along)})`
    return [said && said + itsWords(payload, before, after), lost].filter(Boolean).join(' ')
  })
  // What all captions get is told once, and of one alone with its words.
  return labels.map((label, at) => {
    if (!label.startsWith('Untertitel: ')) return label
    if (label === labels[at - 1]) return ''
    return label === labels[at + 1] ? label : label.replace(':', ` ${whose[at]}:`)
  })
}

const withoutPlace = (line: string) => line.replace(/ \(ab [\d:.,]+(?: s)?\)/g, '')

/** The same without repetitions, "Keyframe (3×)", and without mere facts. */
export function describeChanges(actions: readonly EditorAction[], film: EditorState, end = film): string[] {
  const labels = changeLabels(actions, film, end)
  const lines = labels.filter((label, at) => label && !isFact(innermost(actions[at]!)))
  const runs = inRuns(lines, ([first = ''], line) => withoutPlace(first) === withoutPlace(line))
  return runs.map(([line = '', ...same]) =>
    same.length > 0 ? `${withoutPlace(line)} (${same.length + 1}×)` : line,
  )
}
