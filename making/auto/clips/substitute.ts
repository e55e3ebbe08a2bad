/*
 * Finds a still picture to stand where a clip could not be made. For one shot, stillInstead tries
 * its sources in order and hands the asset back to its caller, while fillGaps goes through the
 * planned shots and keeps what it finds itself. Both end in standIn, which stores the picture,
 * warns the user and marks the asset as substituted.
 */
import type { Picture } from '@/common/media'
import type { PlannedShot } from '@/making/script'
import type { ShotAsset } from '../records'
import { drawShotStill } from '../stills/draw'
import { memoryOf } from '../stills/seen'
import { drawnStill, frameOfShot } from './pictures'
import type { ClipWork } from './work'

/** Other attempts have had the numbers before. */
const ATTEMPT = 3

async function drawInstead(shot: PlannedShot, { stills }: ClipWork): Promise<Picture | null> {
  if (!stills) return null
  const drawn = await drawShotStill(shot, stills, { memory: await memoryOf(shot, stills), attempt: ATTEMPT })
  return drawn && !(await stills.check.isBlank(drawn.picture)) ? drawn.picture : null
}

/** A picture in place of a clip that could not be made; null when there is none to take. */
export async function stillInstead(
  shot: PlannedShot,
  previous: ShotAsset | null,
  work: ClipWork,
): Promise<ShotAsset | null> {
  const sources = [
    { picture: () => drawnStill(shot.id, work), what: 'das bereits erzeugte Startbild wurde eingesetzt' },
    {
      picture: () => drawInstead(shot, work),
      what: 'mit dem Bildmodell des Laufs und seinen Referenzen gezeichnet',
    },
    {
      picture: async () => previous && frameOfShot(previous, 'last', work),
      what: 'das letzte Bild des vorigen Clips wurde eingefroren',
    },
  ]
  // The sources are functions, so a later one is called only when those before it gave no picture
  // or one that could not be saved.
  for (const { picture, what } of sources) {
    const asset = await standIn(shot, await picture(), what, work)
    if (asset) return asset
  }
  return null
}

async function standIn(
  shot: PlannedShot,
  picture: Picture | null,
  what: string,
  { deps, engine, warn }: ClipWork,
): Promise<ShotAsset | null> {
  const file = picture && (await deps.persist(picture.dataUrl, 'image').catch(() => null))
  if (!file) return null
  const { duration: _, ...stored } = file
  warn(shot.id, `Clip ist ein Standbild — ${what}.`)
  // The mark makes keepAsset leave the shot's clip order in place, where a real clip would remove
  // it.
  return {
    ...stored,
    kind: 'image',
    durationS: shot.quantisedSeconds,
    engineId: engine.id,
    substituted: true,
  }
}

/** Clips that failed before there was any picture: the nearest clip gives one, and everything stays in its place. */
export async function fillGaps(work: ClipWork): Promise<void> {
  const { planned, ctl, keepAsset } = work
  const shots = () => ctl.state().assets.shots
  for (const [at, shot] of planned.entries()) {
    if (shots()[shot.id]) continue
    const near = planned
      .map(({ id }, index) => ({ clip: shots()[id], index }))
      .filter(({ clip }) => clip?.kind === 'video')
      .sort((a, b) => Math.abs(a.index - at) - Math.abs(b.index - at))[0]
    const picture = near && (await frameOfShot(near.clip!, near.index < at ? 'last' : 'first', work))
    const asset = picture && (await standIn(shot, picture, 'aus dem Clip daneben', work))
    if (asset) await keepAsset(shot.id, asset)
  }
}
