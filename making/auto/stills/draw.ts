import type { ReferenceImage } from '@/making/generation'
import { lookFrameForShot, type PlannedShot } from '@/making/script'
import { failureInWords } from '@/making/world/services'
import { loadReferenceImage } from '../manifest'
import { buildStillPrompt } from '../prompts/still'
import { SEED_STEP } from '../sheets/views'
import { referencesFor } from './references'
import { sheetsOf } from './seen'
import { chainedFrom, type StillWork } from './work'

interface StillOptions {
  memory?: readonly ReferenceImage[]
  /** The picture that the clip ends on; the first of the memory is the one it begins with. */
  closing?: boolean
  /** It goes on from the shot before without a cut. */
  chained?: boolean
  attempt?: number
  /** What the attempt before got wrong. */
  fix?: string
  withoutPlace?: boolean
}

/** Pictures of the reference film, by how near the camera is. */
async function styleFrames({ deps, ctl }: StillWork) {
  const looks = ctl.state().references.film?.looks ?? []
  const frames = await Promise.all(
    looks.map(async ({ path, role, t }) => {
      const picture = await loadReferenceImage(deps.fs, path)
      return picture && { ...picture, frame: role, t }
    }),
  )
  return frames.filter((frame) => frame !== null)
}

/**
 * Draws the picture that a shot begins with, or the one it ends on, and tells how many pictures went along; null when
 * none came.
 */
export async function drawShotStill(shot: PlannedShot, work: StillWork, options: StillOptions = {}) {
  const { ctl, painter, engine, ratioId } = work
  const { memory = [], closing = false, chained = false, attempt = 0, fix = '', withoutPlace } = options
  ctl.throwIfStopped()
  const frames = await styleFrames(work)
  const looks = frames.map(({ t, frame }) => ({ t, role: frame })) as Parameters<typeof lookFrameForShot>[0]
  const fitting = lookFrameForShot(looks, shot.framing)
  const references = referencesFor(
    {
      memory,
      isClosing: closing,
      pack: await sheetsOf(shot, work, { withoutPlace, closing }),
      styleFrames: frames,
      lookFrame: frames.find(({ t }) => t === fitting?.t) ?? null,
    },
    painter.engine,
  )
  const { prompt, negative, seed } = buildStillPrompt(shot, ctl.state().storyboard!, {
    engine,
    chained,
    closing,
    previousShot: chainedFrom(shot, work),
    references: references.map(({ role }) => ({ role: role ?? undefined })),
    isStill: true,
    userNote: ctl.state().reworkNotes?.[shot.id],
  })
  const order = fix ? `${prompt}\nFIX (the previous attempt got this wrong): ${fix}` : prompt
  try {
    const picture = await painter.draw({
      prompt: order,
      negative,
      references,
      seed: (seed + attempt * SEED_STEP) >>> 0,
      aspectRatio: ratioId,
    })
    if (!picture) painter.warn(`Startbild für ${shot.id} konnte nicht gelesen werden.`)
    return picture && { picture, prompt: order, references: references.length }
  } catch (error) {
    ctl.throwIfStopped()
    painter.warn(`Startbild für ${shot.id} fehlgeschlagen: ${failureInWords(error)}`)
    return null
  }
}

export type DrawnStill = NonNullable<Awaited<ReturnType<typeof drawShotStill>>>
