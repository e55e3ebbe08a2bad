import {
  type Change,
  type CollabOperation,
  changeBetween,
  collide,
  disputedClip,
  disputedInPlace,
  inPlace,
  type keptVersion,
  type SharedContent,
  sharedChange,
  sharedContent,
  withEdit,
  withoutFields,
} from '@/common/collaboration'
import { isSameSize, type Size } from '@/common/geometry'
import { canvasOf, createEditorState, MAIN_COMPOSITION_ID, withOpen } from '@/common/project'
import { inFormat } from '@/ui/editor/kit'
import { withoutFolder } from './folder'

/** An own edit that others have not seen yet. */
export interface PendingEdit {
  operation: CollabOperation
  /** With the paths of this computer. */
  change: Change
  /** What it was made on. */
  before: SharedContent
  /** Somebody else's edit came first: the user will be asked. */
  isDisputed?: boolean
}

/** Where people work, too, though there are no clips. */
const BESIDE_FILM: ReadonlySet<string> = new Set(['graphicDocument', 'projectNotes'])
const besideFilm = (change: Change) => withoutFields(change, (field) => !BESIDE_FILM.has(field)) ?? {}

export const withEdits = (content: SharedContent, edits: readonly Pick<PendingEdit, 'change'>[]) =>
  edits.reduce((all, { change }) => withEdit(all, change), content)

/** Edits of what others have changed while there was no connection: nobody can be asked about each. */
export function disputedEdits(
  edits: readonly PendingEdit[],
  known: SharedContent,
  common: SharedContent,
  folder: string,
): PendingEdit[] {
  // Their format has only laid the clips anew.
  const change = sharedChange(contentInFormat(known, canvasOf(common)), common, folder)
  const theirs = change && withoutFields(change, (field) => field === 'canvasSettings')
  const left: PendingEdit[] = []
  if (!theirs) return left
  for (const edit of edits) {
    const { change } = edit
    const isDisputed = disputedInPlace(change, theirs) || collide(besideFilm(change), besideFilm(theirs))
    // What was made of something that isn't there goes with it.
    if (isDisputed || left.some((former) => disputedClip(former.change, change))) left.push(edit)
  }
  return left
}

function contentInFormat(content: SharedContent, size: Size): SharedContent {
  if (isSameSize(canvasOf(content), size)) return content
  const state = { ...createEditorState(), ...content, activeCompositionId: '' }
  return sharedContent(inFormat(withOpen(state, MAIN_COMPOSITION_ID), size))
}

/** Makes edits what they are on top of what others have done meanwhile. */
export function putInPlace(
  edits: readonly PendingEdit[],
  common: SharedContent,
  folder: string,
  placed: typeof keptVersion = inPlace,
) {
  let content = common
  for (const edit of edits) {
    // The film, or the edit, can have another format than it was made in.
    const size = canvasOf(withEdit(content, edit.change))
    const [before, now] = [edit.before, content].map((version) => contentInFormat(version, size))
    const isLaid = before !== edit.before || now !== content
    const own = isLaid && contentInFormat(withEdit(edit.before, edit.change), size)
    const change = (own && changeBetween(before, own)) || edit.change
    const inFilm = placed(change, before!, now!) ?? change
    edit.change = (isLaid && changeBetween(content, withEdit(now!, inFilm))) || inFilm
    edit.before = content
    edit.isDisputed = false
    edit.operation = { ...edit.operation, payload: withoutFolder(edit.change, folder) }
    content = withEdit(content, edit.change)
  }
}
