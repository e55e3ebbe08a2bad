/*
 * Hands the chains of shots to a scheduler that draws late first pictures between the clips, after
 * telling the user how many are still to be drawn, and keeps the resulting waves in the run.
 */
import { counted } from '@/common/basics'
import type { PlannedShot } from '@/making/script'
import { scheduleStartFrames } from '../waves'
import { stillsToDraw } from './late'
import type { ClipWork } from './work'

/** Makes clips whose first pictures wait for the clips before them, all scenes side by side. */
export async function runInWaves(
  chains: readonly (readonly PlannedShot[])[],
  runChain: (chain: readonly PlannedShot[]) => Promise<void>,
  { ctl, stills, lateStills, tell }: ClipWork,
): Promise<void> {
  const count = stillsToDraw(ctl.state()).length
  tell({
    phase: 'warning',
    level: 'info',
    message: `${counted(count, 'Startbild wird', 'Startbilder werden')} erst direkt vor ihrem Clip gezeichnet — aus dem letzten Bild des Clips davor, damit niemand an seinen Anfangsplatz zurückspringt. Alle Szenen laufen dabei nebeneinander in Runden, damit die Modelle nicht bei jedem Schnitt wechseln.`,
  })

  const stillWaves = await scheduleStartFrames(chains, {
    waitsForPicture: lateStills.isDue,
    beforeOf: lateStills.beforeOf,
    drawPicture: lateStills.draw,
    runChain,
    throwIfStopped: ctl.throwIfStopped,
  })
  await ctl.keep({ stillWaves })
  // Closed only after the schedule has ended, since drawInstead asks the same check whether a
  // picture is blank.
  await stills?.check.close()
}
