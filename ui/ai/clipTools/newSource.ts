/*
 * Fits the actions that a tool prepared for a clip to the clip as it is when the work is done.
 * applyNewSource finds the composition that holds the clip now, lets forClipsOfNow compare the
 * state from the beginning with the present one, applies what still fits and then throws the
 * reason for what did not. Comparison works on source windows: the shift of a clip's beginning in
 * the old file is carried over to the new one.
 */
import { compositionWith, type EditorAction, heldClips, piecesOf } from '@/common/editing'
import { canvasOf, type EditorState, mediumOf, playsSame, type TimelineClip } from '@/common/project'
import { clipWindow } from '@/common/timeline'
import { geometryKey } from '@/making/upscale'
import type { TaskContext } from './job'

const LEFT = {
  changed: 'Der Clip wurde inzwischen geändert und bleibt, wie er ist. Das neue Video liegt bei den Medien.',
  gone: 'Der Clip wurde inzwischen gelöscht. Das neue Video liegt bei den Medien.',
  locked:
    'Der Clip ist inzwischen gesperrt und bleibt, wie er ist. Das neue Video liegt bei den Medien: Entsperre den Clip und starte noch einmal, dann bekommt er es gleich.',
} as const

/** Seconds that a file may be shorter than what it was made of. */
const ROUNDING_S = 0.05

type Swap = Extract<EditorAction, { type: 'REPLACE_CLIP_SOURCE' }>

const clipIdOf = (action: EditorAction) => (action.payload as { clipId?: string } | undefined)?.clipId
/**
 * Points an action at a piece, since the pieces of a cut clip may carry other ids than the clip
 * the work was ordered for.
 */
const forClip = (action: EditorAction, { id }: TimelineClip) =>
  ({ ...action, payload: { ...(action.payload as object), clipId: id } }) as EditorAction

/** How far a clip's beginning has moved in its source since the work began; null when it plays something else. */
function shiftOf(media: EditorState['media'], was: TimelineClip, is: TimelineClip, swap: Swap['payload']) {
  const [before, now] = [clipWindow(was), clipWindow(is)]
  if (!before || !now || !playsSame(media, was, is)) return null
  const { newInPoint = 0, newSourceDuration = Infinity } = swap
  // For a clip that began at second 20 and begins at 23 by now, a new file used from 0 has to
  // start at 3. With 7 s left to play it must reach 10.
  const from = newInPoint + now.start - before.start
  // Without a known source duration the upper limit is infinite, so just the beginning can be out
  // of range.
  const isCovered = from >= -ROUNDING_S && from + now.end - now.start <= newSourceDuration + ROUNDING_S
  return isCovered ? now.start - before.start : null
}

const shownPart = (state: EditorState, clip: TimelineClip) =>
  geometryKey(clip, mediumOf(clip, state.media), canvasOf(state))

/**
 * Gives clips a new source as they are now, since they may have been changed meanwhile; what no longer fits is left
 * out.
 */
export function forClipsOfNow(actions: readonly EditorAction[], before: EditorState, now: EditorState) {
  // A wanted change of `props` means that the new file comes with a framing of its own, which is
  // right only while the clip is still framed as before.
  const isPlaced = actions.some(({ type, payload }) => type === 'UPDATE_CLIP_PROPS' && 'props' in payload)
  // Keyed by clip id, so a clip that several actions name is reported once.
  const dropped = new Map<string, keyof typeof LEFT>()
  const held = heldClips(now.tracks)
  const swapped = (action: Swap, was: TimelineClip | undefined, is: TimelineClip): EditorAction[] => {
    const swap = { ...action.payload, clipId: is.id }
    if (held.has(is.id)) {
      dropped.set(is.id, 'locked')
      return []
    }
    const shift = was ? shiftOf(now.media, was, is, swap) : null
    // Each clip is measured in its own state, so a changed canvas counts as well as a changed
    // clip.
    const isMoved = isPlaced && was && shownPart(before, was) !== shownPart(now, is)
    if (shift === null || isMoved) {
      dropped.set(is.id, 'changed')
      return []
    }
    if (is === was) return [action]
    // The tolerance lets the beginning fall slightly below 0, for example to -0.03, which is no
    // valid in point.
    const newInPoint = Math.max(0, (swap.newInPoint ?? 0) + shift)
    const { start, end } = clipWindow(is)!
    return [{ ...action, payload: { ...swap, newInPoint, newOutPoint: newInPoint + end - start } }]
  }
  const changed = actions.flatMap((action): EditorAction[] => {
    const id = clipIdOf(action)
    if (!id) return [action]
    const pieces = piecesOf(now.tracks, id)
    if (pieces.length === 0) dropped.set(id, 'gone')
    const was = piecesOf(before.tracks, id)[0]
    return action.type === 'REPLACE_CLIP_SOURCE'
      ? pieces.flatMap((piece) => swapped(action, was, piece))
      : pieces.map((piece) => forClip(action, piece))
  })
  // Filtering comes last because a refusal also has to remove actions for the same clip that stood
  // earlier in the list.
  return {
    actions: changed.filter((action) => !dropped.has(clipIdOf(action) ?? '')),
    left: [...dropped.values()],
  }
}

/** Takes a new file into the project, and gives it to the clips that it was made for. */
export function applyNewSource(
  { project, signal, throwIfCancelled }: TaskContext,
  before: EditorState,
  wanted: readonly EditorAction[],
  label: string,
): void {
  // Has to run before throwIfCancelled, which would leave the file behind. The removal isn't
  // awaited and its failure is ignored.
  if (signal.aborted)
    for (const action of wanted)
      if (action.type === 'ADD_MEDIA')
        void globalThis.desktopApi?.assetAPI.remove(project.path, action.payload.id, true).catch(() => {})
  throwIfCancelled()
  const clipId = wanted.map(clipIdOf).find(Boolean)
  const place = clipId ? compositionWith(project, clipId) : project
  const { actions, left } = forClipsOfNow(wanted, before, place.state())
  // Applied before the reason is thrown, so the new medium is in the project even when its clip
  // was refused.
  place.apply(actions, { label })
  if (left[0]) throw new Error(LEFT[left[0]])
}
