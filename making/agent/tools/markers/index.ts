import { collectMarkerRows, MARKER_CATEGORY_LABELS } from '@/common/markers'
import type { EditorState, Marker } from '@/common/project'
import type { AgentTool } from '../../types'
import { finder, isGiven, listed, refuse, withWarnings } from '../input'
import { STATE_CHARACTERS, thatFit } from '../state/fit'
import { COLOR_NAMES, resolveMarkerColor } from './colors'

const CATEGORIES = Object.keys(MARKER_CATEGORY_LABELS).filter((id) => id !== 'clip')
const FIELDS = {
  time: { type: 'number', filmTime: 'put' },
  name: { type: 'string', also: ['label', 'title', 'text'] },
  comment: { type: 'string', also: ['notes', 'note', 'description'] },
} as const
const NO_TIME = 'time must be a number >= 0 (timeline seconds)'

const markerNamed = (state: EditorState, markerId: string) =>
  collectMarkerRows(state).find(({ id, key }) => markerId === key || markerId === id) ??
  refuse(`marker ${markerId} not found — call list_markers for the ids`)

const addMarker: AgentTool = {
  name: 'add_marker',
  description:
    'Add a sequence marker at a timeline time (seconds). Its id is not known until it exists — call list_markers to see it; update_marker with category chapter makes it a chapter.',
  input: {
    ...FIELDS,
    color: { type: 'string', description: `Hex like #FF4D4D, or one of ${COLOR_NAMES}. Default gold.` },
  },
  required: ['time'],
  changes: true,
  run(project, { time, name, comment, color: wanted }) {
    if (time < 0) refuse(NO_TIME)
    const color = resolveMarkerColor(wanted)
    const [label, notes] = [String(name ?? ''), String(comment ?? '')]
    project.apply([{ type: 'ADD_MARKER', payload: { time, label, notes, color } }])
    return { time, name: label, comment: notes, color }
  },
}

const listMarkers: AgentTool = {
  name: 'list_markers',
  description:
    'List the sequence markers and clip markers (absolute timeline seconds, name, comment, colour), sorted by time. Of very many the first ones come: then find others with query, or from and to.',
  input: {
    query: { type: 'string', description: 'Words of a name or comment.' },
    from: { type: 'number', description: 'Only markers from this time on.' },
    to: { type: 'number', description: 'Only markers up to this time.' },
  },
  run(project, { query, from, to }) {
    const holds = finder(query)
    const rows = collectMarkerRows(project.state()).filter(
      ({ id, in: time, name, comment }) =>
        time >= (from ?? 0) && time <= (to ?? Number.POSITIVE_INFINITY) && holds(id, name, comment),
    )
    const markers = rows.map((row) => ({
      // Those of a copied clip have the same ids as its own.
      id: row.kind === 'clip' ? row.key : row.id,
      kind: row.kind,
      ...(row.clipId && { clip_id: row.clipId }),
      time: row.in,
      ...(row.duration && { duration: row.duration }),
      name: row.name,
      ...(row.comment && { comment: row.comment }),
      color: row.color,
      category: row.category,
    }))
    const shown = thatFit(markers, (marker) => marker, STATE_CHARACTERS)
    return {
      count: markers.length,
      markers: [...shown],
      ...(shown.size < markers.length && {
        note: `these are the first ${shown.size} of ${markers.length} — call it again with query, or from and to, for others`,
      }),
    }
  },
}

const updateMarker: AgentTool = {
  name: 'update_marker',
  description: `Change a marker (ids from list_markers). Sequence markers take time (timeline seconds), name, comment, color (hex) and category (${listed(CATEGORIES)}); clip markers only name and color.`,
  input: {
    marker_id: { type: 'string' },
    ...FIELDS,
    color: { type: 'string' },
    category: { type: 'string', enum: CATEGORIES },
  },
  required: ['marker_id'],
  changes: true,
  run(project, { marker_id: markerId, time, name, comment, color: wanted, category }) {
    const row = markerNamed(project.state(), markerId)
    const color = isGiven(wanted) ? resolveMarkerColor(wanted) : undefined
    const label = isGiven(name) ? String(name) : undefined
    if (row.kind === 'clip') {
      const left = Object.entries({ time, comment, category }).filter(([, value]) => isGiven(value))
      const notes = left.map(([key]) => `${key} is not stored on a clip marker — ignored`)
      if (label === undefined && !color) refuse('a clip marker only takes name and color')
      const changes = { ...(label !== undefined && { label }), ...(color && { color }) }
      project.apply([
        { type: 'UPDATE_CLIP_MARKER', payload: { clipId: row.clipId!, markerId: row.id, ...changes } },
      ])
      return { marker_id: markerId, kind: 'clip', name: label, color, ...withWarnings(notes) }
    }
    const updates: Partial<Marker> = {}
    if (isGiven(time)) updates.time = time < 0 ? refuse(NO_TIME) : time
    if (label !== undefined) updates.label = label
    if (isGiven(comment)) updates.notes = String(comment)
    if (color) updates.color = color
    if (isGiven(category)) Object.assign(updates, { category, isChapter: category === 'chapter' })
    if (Object.keys(updates).length === 0)
      refuse('nothing to change — give time, name, comment, color or category')
    project.apply([{ type: 'UPDATE_MARKER', payload: { markerId, updates } }])
    return { marker_id: markerId, kind: 'sequence', ...updates }
  },
}

const removeMarker: AgentTool = {
  name: 'remove_marker',
  description: 'Delete a sequence or clip marker (ids from list_markers).',
  input: { marker_id: { type: 'string' } },
  required: ['marker_id'],
  changes: true,
  run(project, { marker_id: markerId }) {
    const { id, kind, clipId, in: time, name } = markerNamed(project.state(), markerId)
    project.apply([
      kind === 'clip'
        ? { type: 'REMOVE_CLIP_MARKER', payload: { clipId: clipId!, markerId: id } }
        : { type: 'REMOVE_MARKER', payload: { markerId } },
    ])
    return { marker_id: markerId, kind, time, name }
  },
}

export const markerTools: readonly AgentTool[] = [addMarker, listMarkers, updateMarker, removeMarker]
