/*
 * Builds the state that the director starts from. firstState makes it from the prompt, the files
 * and perhaps a saved style; probeState turns an existing state into one in which a chosen target
 * is next. Both mark work as done by filling `briefs` and setting `reference_done`.
 */
import type { UploadFile } from '@/making/analysis'
import type { directorSeed } from '@/making/chat/saved'
import type { ReadRequest } from '@/making/pro/gateway'
import type { DirectorState } from './types'

export type StyleSeed = ReturnType<typeof directorSeed>

/**
 * A function, so that videos don't share one list that a change to one would alter for the others.
 */
const defaultBriefs = () => [{ look: 'quick', wants: [], windows: [], brief: '' }]

const FIRST_TARGET_FOCUS = ['words', 'speakers', 'layout', 'subtitle_style']

export interface FirstState {
  prompt: string
  reference: UploadFile | null
  targets: readonly UploadFile[]
  durationOf(file: UploadFile): Promise<number>
  request?: ReadRequest | null
  /** A saved style stands in for the reference. */
  seed?: StyleSeed | null
}

export async function firstState(given: FirstState): Promise<DirectorState> {
  const { prompt, reference, targets, durationOf, request, seed } = given
  // A length that can't be read becomes 0 instead of failing the whole start.
  const known = async (file: UploadFile | null, otherwise: string) => ({
    filename: file?.name || otherwise,
    duration_s: file ? await durationOf(file).catch(() => 0) : 0,
  })
  return {
    prompt,
    ...(request?.read_by && request.read_by !== 'none' && { request }),
    reference: seed
      ? { filename: seed.name, duration_s: seed.duration_s, briefs: defaultBriefs() }
      : await known(reference, 'reference'),
    targets: await Promise.all(targets.map((file) => known(file, 'target'))),
    ...(seed && {
      decisions: {
        kind: 'other',
        target_focus: FIRST_TARGET_FOCUS,
        ...seed.decisions,
        reference_done: true,
      },
    }),
  }
}

/** As if the reference and the targets before this one were done: so the director tells its first look at it. */
export function probeState(state: DirectorState, index: number, wants: readonly string[]): DirectorState {
  // The deep copy keeps the caller's state untouched.
  const { queue: _, waves: __, ...rest } = structuredClone(state)
  const briefed = <Video extends { briefs?: unknown[] }>(video: Video) => ({
    ...video,
    briefs: video.briefs?.length ? video.briefs : defaultBriefs(),
  })
  return {
    ...rest,
    reference: briefed(rest.reference),
    decisions: { ...rest.decisions, reference_done: true, target_focus: [...wants] },
    targets: rest.targets.map((target, at) =>
      at < index ? briefed(target) : at === index ? { ...target, briefs: [] } : target,
    ),
  } as DirectorState
}
