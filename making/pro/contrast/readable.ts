/*
 * Goes through the text clips of one run, has the ground behind each sampled and judged, and turns
 * what is missing into an edit with a note in German. The state isn't changed; the caller gets the
 * edits. Texts share one cache of frames, so a frame behind several is read once.
 */
import { mayFail, oneLine } from '@/common/basics'
import { actionWith, type EditorAction } from '@/common/editing'
import type { EditorState, TimelineClip } from '@/common/project'
import { textOf } from '@/common/text'
import { readableLook } from './look'
import { type PixelReader, realPixelReader } from './pixels'
import { type FrameCache, samplesBehind } from './samples'

/**
 * Has no entry for 'clear', which returns before a note is made.
 */
const LOOK_NOTES = {
  outline: 'Kontur und Schatten',
  box: 'Kontur, Schatten und Textbox',
  stated: 'die gemessene Kontur bzw. der Schatten verstärkt',
}

const written = (clip: TimelineClip) => oneLine(textOf(clip))

interface Wish {
  state: EditorState
  /** Whose texts may change: the user's own keep the look that they gave them. */
  runId: string
  readPixels?: PixelReader
  signal?: AbortSignal
}

/** Strengthens the look of a run's texts that their ground nearly swallows. */
export async function readableTextActions({
  state,
  runId,
  readPixels = realPixelReader(),
  signal,
}: Wish): Promise<{ actions: EditorAction[]; notes: string[] }> {
  const frames: FrameCache = new Map()
  const actions: EditorAction[] = []
  const notes: string[] = []
  const texts = state.tracks
    .flatMap(({ clips }) => clips)
    .filter(({ type, props, ...clip }) => type === 'text' && clip.runId === runId && !props?.bgBoxEnabled)
  // One after another, so that neighbouring texts can use frames read just before.
  for (const text of texts) {
    // Stands outside mayFail, so an abort rejects the whole call.
    signal?.throwIfAborted()
    if (text.props?.lookMeasured === true) continue
    await mayFail(`[textContrast] could not read what is behind ${text.id}:`, async () => {
      const { level, props } = readableLook(
        text.props ?? {},
        await samplesBehind(text, state, readPixels, frames),
      )
      if (level === 'clear') return
      actions.push(actionWith('UPDATE_CLIP_PROPS', { clipId: text.id, props }))
      notes.push(
        `Text „${written(text)}“: ${LOOK_NOTES[level]}, der Hintergrund war zu nah an der Schriftfarbe`,
      )
    })
  }
  return { actions, notes }
}
