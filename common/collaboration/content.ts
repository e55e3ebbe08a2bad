import {
  COMPOSITION_FIELDS,
  CONTENT_FIELDS,
  type Composition,
  type EditorState,
  MAIN_COMPOSITION_ID,
  type StateField,
  wholeCompositions,
  withOpen,
} from '@/common/project'
import { type Change, changed, collide } from './changes'

/** Marks and settings of one's own work, and what belongs to the open composition: others may have another one open. */
const OWN: ReadonlySet<StateField> = new Set<StateField>([
  'tracks',
  ...COMPOSITION_FIELDS,
  'sourceMarks',
  'trackTargets',
  'captionExportMode',
  'backgroundExportQueue',
  'audioOutputRouting',
  'masterVolume',
])

const SHARED = CONTENT_FIELDS.filter((field) => !OWN.has(field))

export type SharedContent = Partial<EditorState>

/** In and Out points are one's own, in each of them. */
function sharedComposition(composition: Composition): Composition {
  const shared = { ...composition }
  for (const field of COMPOSITION_FIELDS) if (field !== 'markers') delete shared[field]
  return shared
}

/** What people who work on one project have in common, whatever each of them has open. */
export const sharedContent = (state: EditorState): SharedContent => ({
  ...Object.fromEntries(SHARED.map((field) => [field, state[field]])),
  compositions: wholeCompositions(state).map(sharedComposition),
})

/** The state with changes of somebody else; only what is shared is taken from them. */
export function withRemoteChange(state: EditorState, change: Change): EditorState {
  const inside = Object.fromEntries(
    Object.entries(change.inside ?? {}).filter(([field]) => SHARED.includes(field as StateField)),
  )
  if (!inside.compositions) return changed(state, { inside })
  const next = changed({ ...state, compositions: wholeCompositions(state) }, { inside })
  const active = next.compositions.find(({ id }) => id === next.activeCompositionId)
  if (active) return { ...next, tracks: active.tracks, markers: active.markers ?? [] }
  const isThere = (id: string) => next.compositions.some((composition) => composition.id === id)
  return {
    ...withOpen(next, MAIN_COMPOSITION_ID),
    openCompositionIds: next.openCompositionIds.filter(isThere),
    compositionStack: [],
  }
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
