import { type RunStateFs, reusableAssets } from '../manifest'
import type { AutoVideoManifest, StoredFile } from '../records'

/** The step that makes each kind of file. */
const MAKERS = { lines: 'speech', sfx: 'sounds', shots: 'clips' } as const

/** A run as it can go on: files that are gone by now, and clips that a still stood in for, are made again. */
export async function withoutLostFiles(
  fs: RunStateFs | null,
  run: AutoVideoManifest,
): Promise<AutoVideoManifest> {
  const { steps } = run
  // Its film stands in the project.
  if (!fs || steps?.done.includes('commit')) return run
  const assets = await reusableAssets(fs, run)
  const countOf = (files: object) => Object.keys(files).length
  const lost = (['lines', 'sfx', 'shots'] as const).filter(
    (kind) => countOf(assets[kind]) < countOf(run.assets[kind]),
  )
  if (lost.length === 0) return run
  // Who agreed to pay for a file did not agree to pay for it twice.
  const isGone = lost.some((kind) =>
    Object.entries<StoredFile & { substituted?: boolean }>(run.assets[kind]).some(
      ([id, { substituted }]) => !substituted && !(id in assets[kind]),
    ),
  )
  const again = new Set<string>([...lost.map((kind) => MAKERS[kind]), 'finish'])
  return {
    ...run,
    assets,
    ...(isGone && { costApproved: false }),
    ...(steps && {
      steps: {
        done: steps.done.filter((id) => !again.has(id)),
        approvedUsd: isGone ? 0 : steps.approvedUsd,
      },
    }),
  }
}
