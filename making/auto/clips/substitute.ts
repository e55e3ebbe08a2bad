import type { Picture } from '@/common/media'
import type { PlannedShot } from '@/making/script'
import type { ShotAsset } from '../records'
import { drawShotStill, memoryOf } from '../stills'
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
  for (const { picture, what } of sources) {
    const found = await picture()
    if (!found) continue
    const file = await work.deps.persist(found.dataUrl, 'image').catch(() => null)
    if (!file) continue
    const { duration: _, ...stored } = file
    work.warn(shot.id, `Clip ist ein Standbild — ${what}.`)
    return {
      ...stored,
      kind: 'image',
      durationS: shot.quantisedSeconds,
      engineId: work.engine.id,
      substituted: true,
    }
  }
  return null
}
