import type { EditorState } from '@/common/project'
import type { Progress } from '@/making/runs'
import { factsOf, isAwaited, missingShots } from '../facts'
import { type RunStateFs, reusableAssets } from '../manifest'
import type { AutoVideoManifest, StoredFile } from '../records'
import { AUTO_STEPS } from '../steps'

/** A film that lacks clips: only these are made, and take the place of what stands for them. */
function withGaps(run: AutoVideoManifest, steps: Progress, film: EditorState): AutoVideoManifest {
  const { assets, standIns = {} } = run
  const made = Object.entries(assets.shots)
  if (!made.some(([, { substituted }]) => substituted)) return run
  const gaps = new Map(
    made.flatMap(([id, { substituted, mediaId }]) =>
      substituted && isAwaited(film, mediaId) ? [[id, mediaId]] : [],
    ),
  )
  const again = new Set(gaps.size > 0 ? ['clips', 'finish', 'complete'] : ['complete'])
  return {
    ...run,
    assets: { ...assets, shots: Object.fromEntries(made.filter(([id]) => !gaps.has(id))) },
    standIns: { ...Object.fromEntries(gaps), ...standIns },
    steps: { ...steps, done: steps.done.filter((id) => !again.has(id)) },
  }
}

/** Clips that are still to be made begin with a picture of their own, also where only another one's could be had. */
function withOwnPictures(run: AutoVideoManifest): AutoVideoManifest {
  const { references, waitingStills = [], steps } = run
  if (!steps?.done.includes('stills') || !factsOf(run).startFramesPerShot) return run
  const due = missingShots(run).flatMap(({ id }) => {
    const { path, standIn } = references.stills[id] ?? {}
    return standIn || !(path || waitingStills.includes(id)) ? [id] : []
  })
  if (due.length === 0) return run
  const stills = Object.fromEntries(Object.entries(references.stills).filter(([id]) => !due.includes(id)))
  return {
    ...run,
    references: { ...references, stills },
    steps: { ...steps, done: steps.done.filter((id) => id !== 'stills') },
  }
}

/** A run as it can go on: files that are gone by now, and what failed, are made again. */
export const withoutLostFiles = async (...given: Parameters<typeof withoutLostAssets>) =>
  withOwnPictures(await withoutLostAssets(...given))

async function withoutLostAssets(
  fs: RunStateFs | null,
  run: AutoVideoManifest,
  projectState: () => Promise<EditorState>,
): Promise<AutoVideoManifest> {
  const { steps } = run
  if (!fs) return run
  // Its film stands in the project.
  if (steps?.done.includes('commit')) return withGaps(run, steps, await projectState())
  const assets = await reusableAssets(fs, run)
  const countOf = (files: object) => Object.keys(files).length
  const makers = AUTO_STEPS.filter(
    ({ makes }) => makes && countOf(assets[makes]) < countOf(run.assets[makes]),
  )
  const lost = makers.map(({ makes }) => makes!)
  // Their step has ended all the same, and the film failed for want of them.
  const isShort = run.storyboard !== null && steps?.done.includes('clips') && missingShots(run).length > 0
  if (lost.length === 0 && !isShort) return run
  // Who agreed to pay for a file did not agree to pay for it twice.
  const isGone = lost.some((kind) =>
    Object.entries<StoredFile & { substituted?: boolean }>(run.assets[kind]).some(
      ([id, { substituted }]) => !substituted && !(id in assets[kind]),
    ),
  )
  const again = new Set<string>([
    ...makers.map(({ id }) => id),
    'finish',
    ...(isShort ? ['clips', 'music'] : []),
  ])
  return {
    ...run,
    assets,
    // It was as long as the film was then.
    ...(isShort && { music: undefined }),
    ...(isGone && { costApproved: false }),
    ...(steps && {
      steps: {
        done: steps.done.filter((id) => !again.has(id)),
        approvedUsd: isGone ? 0 : steps.approvedUsd,
      },
    }),
  }
}
