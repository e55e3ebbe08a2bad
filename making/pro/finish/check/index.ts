import { succeeds } from '@/common/async'
import type { EditorAction } from '@/common/editing'
import { canvasOf, type EditorState } from '@/common/project'
import { askResultCheck, gatewayBase } from '@/making/pro/gateway'
import { frameOf } from '@/making/world/frames'
import { type Corrections, correctionsOf, type ResultAnswer } from './corrections'
import { captionNow, framesToCheck } from './frames'

export { correctionsOf } from './corrections'
export { framesToCheck } from './frames'

export interface ResultCheckOutcome extends Corrections {
  ok: boolean
  /** Whether anybody has looked. */
  checked: boolean
  /** The same edits for the film as it is by now: looking takes minutes, in which the user may work on. */
  actionsFor(now: EditorState): EditorAction[]
  /** What was looked at. */
  kinds?: ReadonlySet<string>
  answer?: ResultAnswer
}

const UNCHECKED: ResultCheckOutcome = {
  ok: true,
  actions: [],
  actionsFor: () => [],
  notes: [],
  faults: 0,
  checked: false,
}

interface Film {
  /** As it was rendered. */
  state: EditorState
  videoPath: string
  requestId: string
  signal?: AbortSignal
}

async function readFrames(videoPath: string, state: EditorState, signal?: AbortSignal) {
  const { pictures, captions, subtitleClips } = framesToCheck(state)
  const samples = [
    ...pictures.map(({ t, clip }) => ({ kind: 'picture', t, clip })),
    ...captions.map(({ t }) => ({ kind: 'caption', t, clip: null })),
  ]
  const frames: ((typeof samples)[number] & { image: string })[] = []
  for (const sample of samples) {
    signal?.throwIfAborted()
    const frame = await frameOf(videoPath, { atS: sample.t }).catch(() => null)
    if (frame) frames.push({ ...sample, image: frame.dataUrl })
  }
  return { frames, subtitleClips }
}

/** Has a finished film looked at: who is in its pictures, and whether its captions look like the reference's. */
export async function checkFinishedEdit(film: Film): Promise<ResultCheckOutcome> {
  const { state, videoPath, requestId, signal } = film
  if (!(await succeeds(gatewayBase()))) return UNCHECKED
  const { frames, subtitleClips } = await readFrames(videoPath, state, signal)
  if (frames.length === 0) return UNCHECKED
  const { width, height } = canvasOf(state)
  const body = {
    canvas_w: width,
    canvas_h: height,
    frames,
    caption_now: captionNow(subtitleClips, height),
  }
  const answer = await askResultCheck<ResultAnswer>(requestId, body, { signal })
  // A reference may have no captions to measure by.
  const isMeasured = answer.captions?.checked === true
  const kinds = new Set(frames.map(({ kind }) => kind).filter((kind) => kind !== 'caption' || isMeasured))
  return {
    ...correctionsOf(answer, state, subtitleClips),
    actionsFor: (now) => correctionsOf(answer, now, framesToCheck(now).subtitleClips).actions,
    ok: Boolean(answer.ok),
    checked: true,
    kinds,
    answer,
  }
}
