import { CONTENT_FIELDS, type EditorState, type StateField } from '@/common/project'
import { type Change, changed, collide } from './changes'

/** Marks and settings of one's own work, and the open tracks, which stand among the compositions too. */
const OWN: ReadonlySet<StateField> = new Set<StateField>([
  'tracks',
  'timelineInPoint',
  'timelineOutPoint',
  'workAreaIn',
  'workAreaOut',
  'workAreaEnabled',
  'sourceMarks',
  'captionExportMode',
  'backgroundExportQueue',
  'audioOutputRouting',
  'masterVolume',
])

const SHARED = CONTENT_FIELDS.filter((field) => !OWN.has(field))

export type SharedContent = Partial<EditorState>

/** What people who work on one project have in common. */
export const sharedContent = (state: EditorState): SharedContent =>
  Object.fromEntries(SHARED.map((field) => [field, state[field]]))

/** The state with changes of somebody else; only what is shared is taken from them. */
export function withRemoteChange(state: EditorState, change: Change): EditorState {
  const inside = Object.fromEntries(
    Object.entries(change.inside ?? {}).filter(([field]) => SHARED.includes(field as StateField)),
  )
  const next = changed(state, { inside })
  const active = next.compositions.find(({ id }) => id === next.activeCompositionId)
  return active && active.tracks !== next.tracks ? { ...next, tracks: active.tracks } : next
}

const REMOVED: Change = { to: null }

/** What happens to each clip. */
export function clipChanges(change: Change): Map<string, Change> {
  const clips = new Map<string, Change>()
  const lists = (parent: Change | undefined, field: string) =>
    Object.values(parent?.inside ?? {}).flatMap(({ inside }) => inside?.[field] ?? [])
  for (const tracks of lists(change.inside?.compositions, 'tracks'))
    for (const list of lists(tracks, 'clips')) {
      for (const id of list.removed ?? []) clips.set(id, REMOVED)
      // A clip that moves to another track leaves one and comes to the other.
      for (const [id, inner] of Object.entries(list.inside ?? {})) clips.set(id, inner)
    }
  return clips
}

/** The clip over which two edits disagree. */
export function disputedClip(one: Change, other: Change): string | undefined {
  const others = clipChanges(other)
  return [...clipChanges(one)].find(([id, change]) => {
    const theirs = others.get(id)
    return theirs && collide(change, theirs)
  })?.[0]
}
