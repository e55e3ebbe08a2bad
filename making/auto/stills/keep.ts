/*
 * Stores the picture that a clip begins with and what is known about how it came to be. The file
 * goes to the shelf first; its path then joins the facts in the manifest under
 * `references.stills`.
 */
import type { Picture } from '@/common/media'
import type { StartPicture } from '../records'
import type { DrawnStill } from './draw'
import type { StillWork } from './work'

type Ctl = Pick<StillWork, 'ctl'>

/**
 * Merges into what the manifest already holds for the shot, so fields that `change` doesn't name
 * survive, and so do the records of other shots.
 */
export const keepStillRecord = (shotId: string, change: StartPicture, { ctl }: Ctl): Promise<void> =>
  ctl.keep(({ references }) => ({
    references: {
      ...references,
      stills: { ...references.stills, [shotId]: { ...references.stills[shotId], ...change } },
    },
  }))

export async function keepStill(
  shotId: string,
  picture: Picture,
  facts: StartPicture,
  work: Pick<StillWork, 'ctl' | 'shelf'>,
): Promise<void> {
  const path = await work.shelf.save(`shot__${shotId}`, picture)
  if (path) await keepStillRecord(shotId, { ...facts, path }, work)
}

export const drawingFacts = (
  { prompt, references }: DrawnStill,
  { painter }: Pick<StillWork, 'painter'>,
) => ({
  prompt,
  references,
  engineId: painter.engine.id,
})
