/*
 * Gives a shot its first picture just before its clip is made, when the clip before it may already
 * exist to lead into it. `isDue` combines the run's state with the shots tried here. `draw` first
 * has a picture drawn, then falls back to the last picture of the clip before, then to a still of
 * the same scene. What it gets is stored through `keepStill`, and a stored path is what takes a
 * shot out of `stillsToDraw`.
 */
import type { Picture } from '@/common/media'
import type { PlannedShot } from '@/making/script'
import { failureInWords } from '@/making/world/services'
import type { AutoVideoManifest, StartPicture } from '../records'
import { createShelf } from '../sheets/shelf'
import { drawStartFrameFromPrevious } from '../stills/attempts'
import { drawingFacts, keepStill } from '../stills/keep'
import { drawnStill, frameOfShot } from './pictures'
import type { ClipWork, LateStills } from './work'

/** Shots whose first picture comes with their clip; of a clip that is made again it is there. */
export const stillsToDraw = ({ waitingStills = [], references }: AutoVideoManifest): string[] =>
  waitingStills.filter((id) => !references.stills[id]?.path)

export function createLateStills(
  work: Pick<ClipWork, 'deps' | 'ctl' | 'planned' | 'stills' | 'tell'>,
): LateStills {
  const { deps, ctl, planned, stills, tell } = work
  const shelf = createShelf(deps, ctl)
  // Filled before the drawing starts, so a shot that ends up with no picture isn't due again for
  // this object. The set isn't part of the run's state: a new object tries once more.
  const tried = new Set<string>()

  // Null for the first shot and at a change of scene, so no picture is carried from one scene into
  // another.
  const beforeOf = ({ id, sceneId }: PlannedShot) => {
    const before = planned[planned.findIndex((shot) => shot.id === id) - 1]
    return before?.sceneId === sceneId ? before : null
  }

  const keep = (shotId: string, picture: Picture, facts: StartPicture) =>
    keepStill(shotId, picture, facts, { ctl, shelf })

  /** When none can be drawn, the last picture of the clip before begins the next one, else one of the same scene. */
  async function drawPicture(shot: PlannedShot) {
    tried.add(shot.id)
    const before = ctl.state().assets.shots[beforeOf(shot)?.id ?? '']
    const lastFrame = before ? await frameOfShot(before, 'last', work) : null
    tell({
      phase: 'video',
      status: 'waiting',
      shotId: shot.id,
      message: 'Startbild wird aus dem letzten Bild des vorigen Clips gezeichnet…',
    })
    const warn = (message: string) =>
      tell({ phase: 'warning', message: `Startbild für ${shot.id}${message}` })
    try {
      const drawn = stills && (await drawStartFrameFromPrevious(shot, lastFrame, stills))
      if (drawn) {
        const { fromPreviousClip, fromRoom } = drawn
        await keep(shot.id, drawn.picture, { ...drawingFacts(drawn, stills), fromPreviousClip, fromRoom })
        if (fromPreviousClip)
          await ctl.keep(({ stillsFromPrevious = 0 }) => ({ stillsFromPrevious: stillsFromPrevious + 1 }))
        return
      }
    } catch (error) {
      ctl.throwIfStopped()
      warn(` konnte nicht gezeichnet werden: ${failureInWords(error)}`)
    }
    if (lastFrame) {
      await keep(shot.id, lastFrame, { fromPreviousClip: true, standIn: `clip:${beforeOf(shot)?.id}` })
      return warn(': das letzte Bild des vorigen Clips wird verwendet.')
    }
    // Goes in planned order, so the earliest shot of the scene whose still can be loaded lends it.
    // If there is none, the shot stays without a picture.
    for (const { id, sceneId } of planned) {
      const still = sceneId === shot.sceneId && (await drawnStill(id, work))
      if (!still) continue
      await keep(shot.id, still, { standIn: `still:${id}` })
      return warn(': das Eröffnungsbild der Szene wird verwendet.')
    }
  }

  return {
    beforeOf,
    isDue: ({ id }) => !tried.has(id) && stillsToDraw(ctl.state()).includes(id),
    draw: drawPicture,
  }
}
