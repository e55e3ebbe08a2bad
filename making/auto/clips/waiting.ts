import { messageOf } from '@/common/basics'
import type { PlannedShot } from '@/making/script'
import type { Picture } from '../deps'
import { saveReferenceImage } from '../manifest'
import { scheduleStartFrames } from '../waves'
import { drawnStill, frameOf } from './pictures'
import type { ClipWork } from './work'

/** Makes clips whose first pictures wait for the clips before them, all scenes side by side. */
export async function runInWaves(
  chains: readonly (readonly PlannedShot[])[],
  runChain: (chain: readonly PlannedShot[]) => Promise<void>,
  work: ClipWork,
): Promise<void> {
  const { deps, ctl, planned, tell } = work
  const tried = new Set<string>()
  const { waitingStills = [] } = ctl.state()
  tell({
    phase: 'warning',
    level: 'info',
    message: `${waitingStills.length} ${waitingStills.length === 1 ? 'Startbild wird' : 'Startbilder werden'} erst direkt vor ihrem Clip gezeichnet — aus dem letzten Bild des Clips davor, damit niemand an seinen Anfangsplatz zurückspringt. Alle Szenen laufen dabei nebeneinander in Runden, damit die Modelle nicht bei jedem Schnitt wechseln.`,
  })

  const beforeOf = ({ id, sceneId }: PlannedShot) => {
    const before = planned[planned.findIndex((shot) => shot.id === id) - 1]
    return before?.sceneId === sceneId ? before : null
  }

  async function keepStill(shotId: string, picture: Picture, fromPreviousClip: boolean) {
    const { runId } = ctl.state()
    const saved = await saveReferenceImage(deps.fs, deps.projectPath, runId, `shot__${shotId}`, picture)
    if (saved)
      await ctl.keep(({ references, stillsFromPrevious = 0 }) => ({
        references: {
          ...references,
          stills: { ...references.stills, [shotId]: { ...saved, fromPreviousClip } },
        },
        stillsFromPrevious: stillsFromPrevious + (fromPreviousClip ? 1 : 0),
      }))
  }

  /** When none can be drawn, the last picture of the clip before begins the next one, else one of the same scene. */
  async function drawPicture(shot: PlannedShot) {
    tried.add(shot.id)
    const before = ctl.state().assets.shots[beforeOf(shot)?.id ?? '']
    const lastFrame = before ? await frameOf(before, 'last', work) : null
    tell({
      phase: 'video',
      status: 'waiting',
      shotId: shot.id,
      message: 'Startbild wird aus dem letzten Bild des vorigen Clips gezeichnet…',
    })
    const warn = (message: string) =>
      tell({ phase: 'warning', message: `Startbild für ${shot.id}${message}` })
    try {
      const drawn = await deps.drawStartFrame?.(shot.id, lastFrame, ctl.state())
      if (drawn) return await keepStill(shot.id, drawn, lastFrame !== null)
    } catch (error) {
      ctl.throwIfStopped()
      warn(` konnte nicht gezeichnet werden: ${messageOf(error)}`)
    }
    if (lastFrame) {
      await keepStill(shot.id, lastFrame, true)
      return warn(': das letzte Bild des vorigen Clips wird verwendet.')
    }
    for (const { id, sceneId } of planned) {
      const still = sceneId === shot.sceneId && (await drawnStill(id, work))
      if (!still) continue
      await keepStill(shot.id, still, false)
      return warn(': das Eröffnungsbild der Szene wird verwendet.')
    }
  }

  const stillWaves = await scheduleStartFrames(chains, {
    waitsForPicture: ({ id }) =>
      waitingStills.includes(id) && !tried.has(id) && !ctl.state().references.stills[id],
    beforeOf,
    drawPicture,
    runChain,
    throwIfStopped: ctl.throwIfStopped,
  })
  await ctl.keep({ stillWaves })
}
